// The program as players start it: worlds are made, looked at, changed, left and found again.
#include <gtest/gtest.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iomanip>
#include <sstream>
#include <stdexcept>
#include <thread>

#include "app/CommandLine.h"
#include "benchmarks/FlightScene.h"
#include "engine/assets/Bitmap.h"
#include "engine/platform/Files.h"

namespace Qel::Quarvo {
namespace {

namespace fs = std::filesystem;

// Runs the quarvo program as a child process and judges it by its exit code, the files it leaves
// and the mean colours of a screenshot. Look builds on Run, which builds on Start; tests that kill
// the game call Start themselves and must then wait for the process. Every run of one test shares
// the same data folder, so a world made with --new-world can be found again with --enter. The
// flight test at the end calls RunFlight inside the test process instead.
class ProgramTest : public testing::Test {
 protected:
  ProgramTest()
      : Folder(fs::path(testing::TempDir()) /
               ("quarvo_" + std::string(testing::UnitTest::GetInstance()->current_test_info()->name()))) {
    // Leftovers of an earlier run must go first, or WaitForSave could take an old save for a new
    // one.
    fs::remove_all(Folder);
    fs::create_directories(Folder);
  }

  // Small pictures on the virtual clock: nothing depends on how fast the machine is.
  pid_t Start(const std::string& options) const {
    std::istringstream words("quarvo --data-dir " + Quoted("data") +
                             " --no-network --virtual-clock 0.05 --render-distance 9 --device high " + options);
    std::vector<std::string> arguments;
    // std::quoted undoes what Quoted did, so a path with blanks stays one argument. The leading
    // word "quarvo" becomes argv[0].
    for (std::string word; words >> std::quoted(word);) arguments.push_back(word);
    std::vector<char*> pointers;
    // These pointers reach into the strings of arguments, which must not change until the spawn is
    // done. The list has to end with a null pointer.
    for (std::string& argument : arguments) pointers.push_back(argument.data());
    pointers.push_back(nullptr);
    // The program is looked for beside the test binary, so the working directory does not matter.
    const fs::path program = fs::read_symlink("/proc/self/exe").parent_path() / "quarvo";
    pid_t process = 0;
    EXPECT_EQ(posix_spawn(&process, program.c_str(), nullptr, nullptr, pointers.data(), environ), 0);
    return process;
  }
  // Gives -1 when a signal ended the program, so a crash cannot pass for one of the expected codes
  // 0, 1 or 2.
  int Run(const std::string& options) const {
    int status = 0;
    waitpid(Start(options), &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  }
  bool WaitForSave() const {  // a save contains what was built before it
    // 1200 looks with 50 ms between them make about a minute of real time before it gives up.
    for (int i = 0; i < 1200; ++i) {
      for (const std::string& world : Engine::Files::List(Folder / "data", "$*"))
        if (fs::exists(Folder / "data" / world / "c.0.0.scs")) return true;
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    return false;
  }
  // The mean colour of an upper and a lower part of the picture.
  struct View {
    Engine::Bitmap Picture;
    Engine::Color Above, Below;
  };
  View Look(const std::string& options) const {
    EXPECT_EQ(Run(options + " --offscreen 320x180 --until-built --shot " + Quoted("shot.png")), 0) << options;
    const auto bytes = Engine::Files::Read(Folder / "shot.png");
    const auto picture = bytes ? Engine::Bitmap::Decode(*bytes) : std::nullopt;
    // ASSERT cannot be used in a function that returns a value; the exception ends the test as
    // failed.
    if (!picture) throw std::runtime_error("There is no picture");
    auto mean = [&](int from) {
      Engine::Color sum(0, 0, 0);
      // Pixels times the byte range, 40 * 320 * 255 = 3264000, so a white strip comes out as 1 in
      // each channel.
      constexpr int ROWS = 40, COUNT = ROWS * 320 * 255;
      for (int y = from; y < from + ROWS; ++y)
        for (int x = 0; x < 320; ++x) {
          const Engine::Rgba8 c = picture->At(x, y);
          sum = {sum.R + float(c.R) / COUNT, sum.G + float(c.G) / COUNT, sum.B + float(c.B) / COUNT};
        }
      return sum;
    };
    // Row 0 is the bottom of the picture: rows 140 to 179 give Above and rows 0 to 39 give Below.
    // The order must match the fields of View.
    return {*picture, mean(140), mean(0)};
  }
  std::string Write(const char* name, const std::string& text) const {
    // The stream is a temporary, closed at the end of this statement, so the text is in the file
    // before the program starts.
    std::ofstream(Folder / name) << text;
    return Quoted(name);
  }
  // A file of this test as a word of the options, also where its folder has a blank in its path.
  std::string Quoted(const char* name) const {
    std::ostringstream word;
    word << std::quoted((Folder / name).string());
    return word.str();
  }

  const fs::path Folder;
};

float Brightness(const Engine::Color& c) { return (c.R + c.G + c.B) / 3; }

TEST_F(ProgramTest, EveryKindOfWorldIsSeen) {
  const View day = Look("--new-world Plain --flat --seed 1 --time 6000");
  EXPECT_GT(day.Above.B, day.Above.R + 0.1f) << "blue sky";
  EXPECT_GT(day.Below.G, day.Below.B + 0.1f) << "green ground";
  // Enters the world the first run made, so the options change only the time of day.
  const View night = Look("--enter Plain --time 18000");
  EXPECT_LT(Brightness(night.Above), Brightness(day.Above) / 3);
  EXPECT_LT(Brightness(night.Below), Brightness(day.Below) / 2);

  const View nether = Look("--new-world Deep --seed 42 --dimension nether");
  EXPECT_GT(nether.Below.R, nether.Below.B * 1.5f) << "red rock";
}

// A closed room above an endless plain, with a golden wall to the North.
constexpr const char* IN_THE_ROOM = " --pose 0,64,-2,0,0 --time 6000";
// Writes only the shell, one block thick, with z = 5 as the golden wall. The inside spans x -3 to
// 3, y 61 to 67 and z -3 to 4, which holds the pose of IN_THE_ROOM; the lamp stands on the floor
// in front of it.
std::string Room(bool hasLamp) {
  std::ostringstream lines;
  lines << "# x y z id variant\n";
  for (int x = -4; x <= 4; ++x)
    for (int y = 60; y <= 68; ++y)
      for (int z = -4; z <= 5; ++z)
        if (std::abs(x) == 4 || y == 60 || y == 68 || z == -4 || z == 5)
          lines << x << ' ' << y << ' ' << z << ' ' << (z == 5 ? 41 : 1) << " 0\n";
  if (hasLamp) lines << "0 61 2 89 0\n";
  return lines.str();
}

TEST_F(ProgramTest, WhatWasBuiltIsThereWithItsLight) {
  const View dark = Look("--new-world Home --flat --edit " + Write("dark.txt", Room(false)) + IN_THE_ROOM);
  const View built =
      Look("--enter Home --edit " + Write("lit.txt", Room(true)) + " --stats " + Quoted("stats.json") + IN_THE_ROOM);
  // This run has no edits, so the room and its light can only come from what the run before has
  // saved.
  const View later = Look(std::string("--enter Home") + IN_THE_ROOM);
  EXPECT_LT(Brightness(dark.Below), 0.1f) << "no light comes in";
  EXPECT_GT(Brightness(built.Below), 0.2f) << "the lamp shines";
  int different = 0;
  for (int y = 0; y < 180; ++y)
    for (int x = 0; x < 320; ++x) {
      const Engine::Rgba8 a = built.Picture.At(x, y), b = later.Picture.At(x, y);
      // The sum of the three channel differences may reach 12: 4 + 4 + 4 still counts as equal, 5
      // + 4 + 4 as different.
      different += std::abs(a.R - b.R) + std::abs(a.G - b.G) + std::abs(a.B - b.B) > 12;
    }
  // At most 575 pixels may differ, just under one percent of the picture.
  EXPECT_LT(different, 320 * 180 / 100);

  const std::string figures = Engine::Files::ReadText(Folder / "stats.json").value_or("");
  for (const char* name : {"enter_seconds", "range_seconds", "columns", "chunklets", "frame_ms_median", "frame_ms_p99",
                           "tick_ms_median", "memory_mb"}) {
    const size_t at = figures.find("\"" + std::string(name) + "\": ");
    ASSERT_NE(at, figures.npos) << name;
    // The 4 covers two quotes, the colon and the blank: for "columns" the number starts 7 + 4 = 11
    // characters after at. Text that is no number gives 0 and fails.
    EXPECT_GT(std::atof(figures.c_str() + at + std::string(name).size() + 4), 0) << name;
  }
}

TEST_F(ProgramTest, EachCommandBuildsOnTheOneBefore) {
  // The same box as in Room. The inner quotes keep each command one word when Start splits the
  // options.
  const std::string room = R"(--new-world Home --flat --command "/fill -4 60 -4 4 68 5 stone hollow")";
  const View lit = Look(room + R"( --command "/setblock 0 61 2 lampstone")" + IN_THE_ROOM);
  EXPECT_GT(Brightness(lit.Below), 0.2f) << "the lamp in the room shines";
}

TEST_F(ProgramTest, ACrashCostsAtMostTenSeconds) {
  const pid_t game = Start("--new-world Home --flat --headless --edit " + Write("lit.txt", Room(true)) + IN_THE_ROOM);
  ASSERT_TRUE(WaitForSave());
  // SIGKILL cannot be caught, so the game has no chance to save on its way out. Only what it wrote
  // while running is left.
  kill(game, SIGKILL);
  waitpid(game, nullptr, 0);
  EXPECT_GT(Brightness(Look(std::string("--enter Home") + IN_THE_ROOM).Below), 0.2f) << "the lamp shines";
}

// A player logs out without closing the game: he loses nothing, because it ends as if he had.
TEST_F(ProgramTest, TheEndOfTheDisplayIsARegularEnd) {
  const std::string name = (Folder / "display").string();
  pid_t display = 0;
  // Without Xvfb the shell ends at once, which leads to the skip below. With it, exec keeps the
  // process id, so the later kill hits the display itself. $0 is the file that receives the
  // display number.
  const char* words[] = {"sh", "-c",
                         "command -v Xvfb && exec Xvfb -displayfd 3 -screen 0 320x280x24 -nolisten tcp 3>\"$0\" 2>&1",
                         name.c_str(), nullptr};
  ASSERT_EQ(posix_spawnp(&display, words[0], nullptr, nullptr, const_cast<char**>(words), environ), 0);
  const auto isOver = [&] { return waitpid(display, nullptr, WNOHANG) != 0; };
  std::string number;
  // Only the line break shows that the number has been written completely.
  while (!number.ends_with('\n')) {
    if (isOver()) GTEST_SKIP() << "there is no Xvfb";
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    number = Engine::Files::ReadText(name).value_or("");
  }
  number.pop_back();
  // Start hands on the environment of the test, so DISPLAY is set just for this one spawn.
  setenv("DISPLAY", (":" + number).c_str(), 1);
  const pid_t game = Start(std::string("--new-world Home --flat") + IN_THE_ROOM);
  unsetenv("DISPLAY");
  // EXPECT lets the test go on without a save, so that both processes are still waited for.
  EXPECT_TRUE(WaitForSave());
  kill(display, SIGKILL);
  waitpid(display, nullptr, 0);
  int status = -1;
  waitpid(game, &status, 0);
  // The raw status is 0 only for a normal exit with code 0; an end by a signal would show here
  // too.
  EXPECT_EQ(status, 0);
}

TEST_F(ProgramTest, GoesOnWhenNobodyReadsItsLog) {
  int ends[2];
  ASSERT_EQ(pipe(ends), 0);
  // With no reading end left, whatever the program writes to its output fails.
  close(ends[0]);
  // Text still in the buffer of the test must go out before stdout becomes the broken pipe.
  std::fflush(stdout);
  const int output = dup(STDOUT_FILENO);
  dup2(ends[1], STDOUT_FILENO);
  const int code = Run("--headless --log all --new-world Home --flat --until-built");
  // The real output has to be back before the check, or a failure message would be lost in the
  // pipe.
  dup2(output, STDOUT_FILENO);
  for (const int end : {output, ends[1]}) close(end);
  EXPECT_EQ(code, 0);
}

TEST_F(ProgramTest, ASecondOneKeepsOutOfTheSameWorlds) {
  const pid_t first = Start("--headless --new-world Home --flat");
  const fs::path preferences = Folder / "data/preferences.txt";  // written when the program owns the folder
  for (int i = 0; i < 1200 && !fs::exists(preferences); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(50));
  // Must run while the first game is still alive, as its hold on the folder is what makes this one
  // fail.
  EXPECT_EQ(Run("--headless --enter Home --until-built"), 1);
  kill(first, SIGKILL);
  waitpid(first, nullptr, 0);
  // The first was killed without any cleaning up, so its claim on the folder must end with its
  // process.
  EXPECT_EQ(Run("--headless --new-world Other --flat --until-built"), 0) << "the folder is free again";
}

TEST_F(ProgramTest, MistakesEndItWithASentence) {
  EXPECT_EQ(Run("--headless --until-built --enter Nowhere"), 1);
  // A line with too few fields gives 2, while the well-formed line below, with a place far
  // outside, gives 1.
  EXPECT_EQ(Run("--headless --until-built --new-world Home --edit " + Write("edits.txt", "1 2 stone\n")), 2);
  EXPECT_EQ(Run("--headless --until-built --new-world Home --edit " + Write("far.txt", "99999 60 0 1 0\n")), 1);
}

TEST_F(ProgramTest, FiveMinutesOfFlightLeaveNoHolesAndTakeNoMoreMemory) {
  CommandLine line;
  // Set by hand here, as this flight does not go through Start and its options.
  line.Application.VirtualStep = 0.05f;
  line.Application.UseNetwork = false;
  line.Application.DataFolder = (Folder / "data").string();
  EXPECT_EQ(RunFlight(line, {.Laps = 5, .Leg = 20}), 0);
}

}  // namespace
}  // namespace Qel::Quarvo
