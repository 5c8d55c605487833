/*
 * Feeds argument lists to ParseCommandLine and checks the fields it fills in, or the exact
 * sentence of the std::invalid_argument it throws.
 */
#include "app/CommandLine.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <vector>

namespace Qel::Quarvo {
namespace {

// The list starts with the first switch; the program's name is not part of it.
TEST(CommandLine, ReadsItsSwitches) {
  const char* const ARGUMENTS[] = {"--offscreen", "960x540", "--frames",        "60",   "--shot",     "box.png",
                                   "--device",    "low",     "--virtual-clock", "0.05", "--data-dir", "/tmp/x"};
  CommandLine line = ParseCommandLine(ARGUMENTS);
  EXPECT_EQ(line.Application.Picture, Engine::ApplicationOptions::Output::Offscreen);
  EXPECT_EQ(line.Application.Height, 540);
  EXPECT_EQ(line.Frames, 60);
  EXPECT_EQ(line.Shot, "box.png");
  EXPECT_EQ(line.Device, KitloCore::DevicePerformance::Low);
  // Compared as floats, since 0.05 has no exact binary value.
  EXPECT_FLOAT_EQ(line.Application.VirtualStep, 0.05f);
}

TEST(CommandLine, MistakesAreNamedInOneSentence) {
  struct Case {
    std::vector<const char*> Arguments;
    const char* Sentence;
  };
  // Each row has one mistake. 0 lies below the smallest render distance; nan needs its own row
  // because every comparison with it is false, so a plain check for too small or too large would
  // let it through.
  const Case CASES[] = {{{"--fast"}, "There is no option \"--fast\". --help lists them all."},
                        {{"--frames"}, "--frames needs a value: N."},
                        {{"--frames", "many"}, "--frames needs a number from 1 to 1000000000, not \"many\"."},
                        {{"--render-distance", "0"}, "--render-distance needs a number from 3 to 64, not \"0\"."},
                        {{"--virtual-clock", "nan"}, "--virtual-clock needs a number from 0.001 to 0.5, not \"nan\"."},
                        {{"--enter", "Home", "--seed", "7"},
                         "--seed, --flat and --survival are for new worlds; the one that --enter names has its land."},
                        {{"--relay", "example.org:"},
                         "--relay needs an address such as relay.example.org:7777, not \"example.org:\"."},
                        {{"--rounds", ":::"},
                         "--rounds needs an address such as rounds.example.org:7766, not \":::\"."},
                        {{"--offscreen", "1280"}, "--offscreen needs a size such as 1280x720, not \"1280\"."}};
  for (const Case& c : CASES) {
    try {
      ParseCommandLine(c.Arguments);
      // Reached only when nothing was thrown; the loop then goes on with the next row.
      ADD_FAILURE() << c.Sentence;
    } catch (const std::invalid_argument& error) {
      // The whole text is compared, so a changed message or limit in the parser must be changed
      // here too.
      EXPECT_STREQ(error.what(), c.Sentence);
    }
  }
}

}  // namespace
}  // namespace Qel::Quarvo
