/*
 * Keeps log lines in memory and writes them out in batches, with a file for each world. Both forms
 * of LogUtility::Log go through Add, which names the file and subscribes to the end of the game
 * when that is still to be done; WriteToFile then hands the buffer to Append. The buffer is one
 * shared object without a lock, so calls must not overlap.
 */
#include "helpers/debug/LogUtility.h"

#include <algorithm>
#include <ctime>
#include <filesystem>

#include "core/DebugQel.h"
#include "core/TypeName.h"
#include "core/signals/Subscriptions.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

namespace {

constexpr size_t LARGEST_LOG = 1 << 20;  // bytes; the oldest lines go first

struct WorldLog {
  std::string File, Lines;
  int Count = 0;  // of lines about events
  Core::Subscriptions Subscriptions;

  void OnEjectedGame() {
    // Comes first, while File still names this world. Clearing the subscription below lets Add
    // subscribe anew for the next one.
    LogUtility::WriteToFile(true);
    Lines.clear();  // the next world has a log of its own
    File.clear();
    Subscriptions.Clear();
  }
} worldLog;

bool Append(const std::string& file, const std::string& lines) {
  const std::filesystem::path folder = Engine::Paths::Data() / "logs";
  std::string whole = Engine::Files::ReadText(folder / file).value_or("") + lines;
  // Cuts behind the first line end at or past the excess, so the file begins with a whole line:
  // 100 bytes too many and a line end at 130 remove 131 bytes. Without a line end, npos + 1 is 0
  // and nothing is cut.
  if (whole.size() > LARGEST_LOG) whole.erase(0, whole.find('\n', whole.size() - LARGEST_LOG) + 1);
  if (Engine::Files::CreateFolder(folder) && Engine::Files::WriteText(folder / file, whole)) return true;
  Core::DebugQel::LogWarning("The log " + file + " could not be written.");
  return false;
}

void Add(std::string_view what, std::string_view description) {
  IServiceLocator* services = IServiceLocator::Instance;
  if (worldLog.File.empty() && services && services->GameInjected())
    LogUtility::InitPath({}, std::to_string(services->GameData()->WorldData.WorldId));
  if (worldLog.Subscriptions.IsEmpty() && services)
    worldLog.Subscriptions.Add<&WorldLog::OnEjectedGame>(services->EjectedGame, &worldLog);
  const std::time_t now = std::time(nullptr);
  std::tm parts{};
  // Fourteen digits and the closing null take 15 bytes.
  char time[16];
  std::strftime(time, sizeof time, "%Y%m%d%H%M%S", gmtime_r(&now, &parts));
  worldLog.Lines.append(time).append(";").append(what).append(";").append(description).append(";;\n");
  if (worldLog.Lines.size() > LARGEST_LOG) worldLog.Lines.erase(0, worldLog.Lines.find('\n') + 1);
}

}  // namespace

void LogUtility::InitPath(std::string_view, std::string_view worldId) { worldLog.File = std::string(worldId) + ".log"; }

void LogUtility::Log(const std::exception& failure, std::string_view description) {
  // Only buffered and not counted; the line goes out with the next write.
  Add(Core::ShortTypeName(typeid(failure)), description);
}

void LogUtility::Log(std::string_view eventName, std::string_view description) {
  Add(eventName, description);
  WriteToFile();
}

void LogUtility::WriteToFile(bool forced) {
  if (!forced && ++worldLog.Count < STRINGS_TO_WRITE) return;
  if (!worldLog.Lines.empty() && !Append(worldLog.File.empty() ? "game.log" : worldLog.File, worldLog.Lines))
    return;  // the next line tries again
  worldLog.Lines.clear();
  worldLog.Count = 0;
}

void DebugLogUtility::Log(std::string_view text, LogColor color, bool writeToFile) {
  // Indexed by the value of LogColor, so the order here must match that enum.
  constexpr const char* NAMES[] = {"red", "green", "blue", "brown", "orange", "teal", "yellow", "black"};
  Core::DebugQel::Log("<color=" + std::string(NAMES[int(color)]) + ">" + std::string(text) + "</color>");
  if (writeToFile) Append("DebugLog.txt", std::string(text) + "\n");
}

}  // namespace Qel::Quarvo
