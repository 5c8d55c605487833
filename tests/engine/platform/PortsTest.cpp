#include <gtest/gtest.h>

#include "tests/support/RecordingPorts.h"

namespace Qel::Engine {
namespace {

// Leaving a world and entering the menu wait for these answers.
TEST(Ports, WhatIsNotAvailableAnswersInsideTheCall) {
  std::string answers;
  NoAds().Show(IAds::Kind::Rewarded,
               [&](IAds::Result result) { answers += result == IAds::Result::Failed ? "ad " : "?"; });
  NoGameServices().SignIn([&](bool hasWorked) { answers += hasWorked ? "?" : "sign-in "; });
  NoDesktop().PickFile({"png"}, [&](const std::filesystem::path& file) { answers += file.empty() ? "file " : "?"; });
  AllPermissions().Request({"camera"}, [&](bool areGranted) { answers += areGranted ? "permission" : "?"; });
  EXPECT_EQ(answers, "ad sign-in file permission");
}

TEST(Ports, StandInsNoteWhatTheyAreAskedFor) {
  Testing::RecordingAnalytics analytics;
  const IAnalytics::Entry entries[] = {{"world", std::string("Hills")}, {"blocks", int64_t(7)}};
  analytics.LogEvent("left", entries);
  EXPECT_EQ(analytics.Calls, std::vector<std::string>{"left world=Hills blocks=7"});
}

}  // namespace
}  // namespace Qel::Engine
