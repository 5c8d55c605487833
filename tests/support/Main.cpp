#include <gtest/gtest.h>
#include <stdlib.h>

#include <algorithm>
#include <filesystem>
#include <mutex>
#include <vector>

#include "core/DebugQel.h"
#include "engine/base/Log.h"
#include "tests/support/ExpectedLog.h"

namespace Qel::Core::DebugQel {
[[gnu::weak]] void SetLevel(LogLevel level);  // null in the programs that test only the engine
}

namespace Qel::KitloCore::LocalNetwork {
[[gnu::weak]] void KeepToThisMachine(bool isKept);  // null in the same programs
}

namespace Qel::Testing {
namespace {

struct Announcement {
  const ExpectedLog* Owner;
  std::string Part;
  int Count = 0;
};

std::mutex lock;
std::vector<Announcement> announced;
std::vector<std::string> unexpected;

void Take(Engine::Log::Level level, std::string_view text) {
  if (level == Engine::Log::Level::Warning || level == Engine::Log::Level::Info) return;
  std::lock_guard guard(lock);
  for (Announcement& a : announced) {
    if (text.find(a.Part) == std::string_view::npos) continue;
    ++a.Count;
    return;
  }
  unexpected.push_back(std::string(Engine::Log::Name(level)) + ": " + std::string(text));
}

class LogCheck : public testing::EmptyTestEventListener {
  void OnTestEnd(const testing::TestInfo&) override {
    std::lock_guard guard(lock);
    for (const std::string& line : unexpected) ADD_FAILURE() << "Unexpected line in the log: " << line;
    unexpected.clear();
  }
};

// A folder for the files of this run: several runs, and games on this machine, keep out of each other's files.
class OwnFolder {
 public:
  OwnFolder() {
    if (!mkdtemp(_path.data())) return;
    for (const char* place : {"TMPDIR", "XDG_DATA_HOME"}) setenv(place, _path.c_str(), 1);
    setenv("HOME", _path.c_str(), 0);  // for a service or a container that has none
  }
  ~OwnFolder() {
    std::error_code ignored;
    std::filesystem::remove_all(_path, ignored);
  }

 private:
  std::string _path = std::filesystem::temp_directory_path() / "quarvo-tests-XXXXXX";
};

}  // namespace

ExpectedLog::ExpectedLog(std::string part) {
  std::lock_guard guard(lock);
  announced.push_back({this, std::move(part)});
}
ExpectedLog::~ExpectedLog() {
  EXPECT_GT(Count(), 0) << "An expected line did not come";
  std::lock_guard guard(lock);
  std::erase_if(announced, [this](const Announcement& a) { return a.Owner == this; });
}
int ExpectedLog::Count() const {
  std::lock_guard guard(lock);
  return std::find_if(announced.begin(), announced.end(), [this](auto& a) { return a.Owner == this; })->Count;
}

}  // namespace Qel::Testing

int main(int argc, char** argv) {
  using namespace Qel;
  testing::InitGoogleTest(&argc, argv);
  const Testing::OwnFolder folder;
  setenv("LC_ALL", "C", 1);  // the game speaks English, whatever the desktop does
  // The software renderer of Mesa draws in this thread then. Its own threads may use a fence that has just been freed,
  // which damages the heap (seen with 22.3.6).
  setenv("LP_NUM_THREADS", "0", 0);
  testing::UnitTest::GetInstance()->listeners().Append(new Testing::LogCheck);
  Engine::Log::OnAny.Add(Engine::Delegate<Engine::Log::Level, std::string_view>::Bind<Testing::Take>());
  Engine::Log::SetPrinting(false);
  if (Core::DebugQel::SetLevel) Core::DebugQel::SetLevel(Core::DebugQel::LogLevel::All);
  if (KitloCore::LocalNetwork::KeepToThisMachine) KitloCore::LocalNetwork::KeepToThisMachine(true);
  return RUN_ALL_TESTS();
}
