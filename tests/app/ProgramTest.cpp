// The program as players start it: worlds are made, looked at, changed, left and found again.
#include <gtest/gtest.h>
#include <spawn.h>
#include <sys/wait.h>

#include <chrono>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <thread>

#include "app/CommandLine.h"
#include "benchmarks/FlightScene.h"
#include "engine/assets/Bitmap.h"
#include "engine/platform/Files.h"

namespace Qel::Quarvo {
namespace {

namespace fs = std::filesystem;

class ProgramTest : public testing::Test {
 protected:
  ProgramTest()
      : Folder(fs::path(testing::TempDir()) /
               ("quarvo_" + std::string(testing::UnitTest::GetInstance()->current_test_info()->name()))) {
    fs::remove_all(Folder);
    fs::create_directories(Folder);
  }

  // Small pictures on the virtual clock: nothing depends on how fast the machine is.
  pid_t Start(const std::string& options) const {
    std::istringstream words("quarvo --data-dir " + (Folder / "data").string() +
                             " --no-network --virtual-clock 0.05 --render-distance 9 --device high " + options);
    std::vector<std::string> arguments(std::istream_iterator<std::string>(words), {});
    std::vector<char*> pointers;
    for (std::string& argument : arguments) pointers.push_back(argument.data());
    pointers.push_back(nullptr);
    const fs::path program = fs::read_symlink("/proc/self/exe").parent_path() / "quarvo";
    pid_t process = 0;
    EXPECT_EQ(posix_spawn(&process, program.c_str(), nullptr, nullptr, pointers.data(), environ), 0);
    return process;
  }
  int Run(const std::string& options) const {
    int status = 0;
    waitpid(Start(options), &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  }
  // The mean colour of an upper and a lower part of the picture.
  struct View {
    Engine::Bitmap Picture;
    Engine::Color Above, Below;
  };
  View Look(const std::string& options) const {
    const std::string file = (Folder / "shot.png").string();
    EXPECT_EQ(Run(options + " --offscreen 320x180 --until-built --shot " + file), 0) << options;
    const auto bytes = Engine::Files::Read(file);
    const auto picture = bytes ? Engine::Bitmap::Decode(*bytes) : std::nullopt;
    if (!picture) throw std::runtime_error("There is no picture");
    auto mean = [&](int from) {
      Engine::Color sum(0, 0, 0);
      constexpr int ROWS = 40, COUNT = ROWS * 320 * 255;
      for (int y = from; y < from + ROWS; ++y)
        for (int x = 0; x < 320; ++x) {
          const Engine::Rgba8 c = picture->At(x, y);
          sum = {sum.R + float(c.R) / COUNT, sum.G + float(c.G) / COUNT, sum.B + float(c.B) / COUNT};
        }
      return sum;
    };
    return {*picture, mean(140), mean(0)};
  }
  std::string Write(const char* name, const char* text) const {
    std::ofstream(Folder / name) << text;
    return (Folder / name).string();
  }

  const fs::path Folder;
};

float Brightness(const Engine::Color& c) { return (c.R + c.G + c.B) / 3; }

TEST_F(ProgramTest, EveryKindOfWorldIsSeen) {
  const View day = Look("--new-world Plain --flat --seed 1 --time 6000");
  EXPECT_GT(day.Above.B, day.Above.R + 0.1f) << "blue sky";
  EXPECT_GT(day.Below.G, day.Below.B + 0.1f) << "green ground";
  const View night = Look("--enter Plain --time 18000");
  EXPECT_LT(Brightness(night.Above), Brightness(day.Above) / 3);
  EXPECT_LT(Brightness(night.Below), Brightness(day.Below) / 2);

  const View nether = Look("--new-world Deep --seed 42 --dimension nether");
  EXPECT_GT(nether.Below.R, nether.Below.B * 1.5f) << "red rock";
  const View cave = Look("--new-world Hills --seed 42 --time 6000 --pose 254,16,656,0,10");
  EXPECT_LT(Brightness(cave.Below), 0.1f) << "no light comes down there";
  const View hills = Look("--enter Hills --time 6000 --pose 208,90,672,0,10");
  EXPECT_GT(Brightness(hills.Below), 0.2f);
}

// A wall of gold in the dark, and a lamp before it.
constexpr const char* WALL = R"(# x y z id variant
254 15 660 41 0
255 15 660 41 0
253 16 660 41 0
254 16 660 41 0
255 16 660 41 0
254 17 660 41 0
256 16 658 89 0
)";

TEST_F(ProgramTest, WhatWasBuiltIsThereWithItsLight) {
  const std::string here = " --pose 254,16,656,0,0 --time 6000";
  const std::string stats = (Folder / "stats.json").string();
  const View dark = Look("--new-world Home --seed 42" + here);
  const View built = Look("--enter Home --edit " + Write("wall.txt", WALL) + " --stats " + stats + here);
  const View later = Look("--enter Home" + here);
  EXPECT_GT(Brightness(built.Below), Brightness(dark.Below) * 2) << "the lamp shines";
  int different = 0;
  for (int y = 0; y < 180; ++y)
    for (int x = 0; x < 320; ++x) {
      const Engine::Rgba8 a = built.Picture.At(x, y), b = later.Picture.At(x, y);
      different += std::abs(a.R - b.R) + std::abs(a.G - b.G) + std::abs(a.B - b.B) > 12;
    }
  EXPECT_LT(different, 320 * 180 / 100);

  const std::string figures = Engine::Files::ReadText(stats).value_or("");
  for (const char* name : {"enter_seconds", "range_seconds", "columns", "chunklets", "frame_ms_median", "frame_ms_p99",
                           "tick_ms_median", "memory_mb"}) {
    const size_t at = figures.find("\"" + std::string(name) + "\": ");
    ASSERT_NE(at, figures.npos) << name;
    EXPECT_GT(std::atof(figures.c_str() + at + std::string(name).size() + 4), 0) << name;
  }
}

TEST_F(ProgramTest, ACrashCostsAtMostTenSeconds) {
  const std::string wall = Write("wall.txt", WALL);
  const pid_t game = Start("--new-world Home --seed 42 --headless --pose 254,16,656,0,0 --edit " + wall);
  auto isSaved = [&] {  // the first save holds what was built before it
    for (const std::string& world : Engine::Files::List(Folder / "data", "$*"))
      if (fs::exists(Folder / "data" / world / "c.240.656.scs")) return true;
    return false;
  };
  for (int i = 0; i < 1200 && !isSaved(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(50));
  ASSERT_TRUE(isSaved());
  kill(game, SIGKILL);
  waitpid(game, nullptr, 0);
  EXPECT_GT(Look("--enter Home --pose 254,16,656,0,0").Below.R, 0.15f) << "the lamp shines on gold";
}

TEST_F(ProgramTest, MistakesEndItWithASentence) {
  EXPECT_EQ(Run("--headless --until-built --enter Nowhere"), 1);
  EXPECT_EQ(Run("--headless --until-built --new-world Home --edit " + Write("edits.txt", "1 2 stone\n")), 2);
  EXPECT_EQ(Run("--headless --until-built --new-world Home --edit " + Write("far.txt", "99999 60 0 1 0\n")), 1);
}

TEST_F(ProgramTest, FiveMinutesOfFlightLeaveNoHolesAndTakeNoMoreMemory) {
  CommandLine line;
  line.Application.VirtualStep = 0.05f;
  line.Application.UseNetwork = false;
  line.Application.DataFolder = (Folder / "data").string();
  EXPECT_EQ(RunFlight(line, {.Laps = 5, .Leg = 20, .Memory = 1.2}), 0);
}

}  // namespace
}  // namespace Qel::Quarvo
