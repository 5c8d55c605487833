/*
 * Checks what the ports to the system do where the system offers nothing: they still answer, and
 * they do it inside the call. An application starts with such ports, takes a replacement for one
 * of them, and gets its defaults back on a reset.
 */
#include <gtest/gtest.h>

#include "engine/frame/Application.h"
#include "engine/platform/Paths.h"
#include "engine/platform/ports/SystemPorts.h"
#include "tests/support/RecordingPorts.h"

namespace Qel::Engine {
namespace {

// The game waits for these answers when it leaves a world or enters the menu.
TEST(Ports, WhatIsNotAvailableAnswersInsideTheCall) {
  // The callbacks write here by reference and the string is compared right after the calls, so an
  // answer that came later would be missing.
  std::string answers;
  if (!NoAds().Show(IAds::Kind::Rewarded)) answers += "ad ";
  NoGameServices().SignIn(IGameServices::Asking::Always, [&](IGameServices::SignInResult result) {
    answers += result == IGameServices::SignInResult::Failed ? "sign-in " : "?";
  });
  NoDesktop().PickFile({"png"}, [&](const std::filesystem::path& file) { answers += file.empty() ? "file " : "?"; });
  AllPermissions().Request({"camera"}, [&](bool areGranted) { answers += areGranted ? "permission" : "?"; });
  EXPECT_EQ(answers, "ad sign-in file permission");
}

TEST(Ports, EachCanBeReplacedUntilTheNextTest) {
  ApplicationOptions options;
  options.DataFolder = testing::TempDir() + "ports";
  Application app(options);
  SystemPorts& ports = app.Ports();
  EXPECT_FALSE(ports.Ads->IsAvailable() || ports.Analytics->IsAvailable() || ports.GameServices->IsAvailable() ||
               ports.Notifications->IsAvailable() || ports.RemoteConfig->IsAvailable());
  EXPECT_FALSE(ports.Desktop->OpenAddress("https://example.org")) << "no desktop";
  // With no system sheet to show, the shared text ends up in the clipboard.
  ports.ShareSheet->Share("Look!", {});
  EXPECT_EQ(ports.Clipboard->Get(), "Look!");
  const std::byte png[1] = {};
  EXPECT_EQ(ports.Gallery->Save("hut", png).Path, Paths::Data() / "pictures/hut.png") << "no player's folder";

  ports.Ads = std::make_shared<Testing::RecordingAds>();
  EXPECT_TRUE(app.Ports().Ads->IsAvailable());
  app.ResetForTest();
  EXPECT_FALSE(app.Ports().Ads->IsAvailable());
}

TEST(Ports, StandInsNoteWhatTheyAreAskedFor) {
  Testing::RecordingAnalytics analytics;
  const IAnalytics::Entry entries[] = {{"world", std::string("Hills")}, {"blocks", int64_t(7)}};
  // Entries are noted in the order given, as name=value behind the event's name.
  analytics.LogEvent("left", entries);
  EXPECT_EQ(analytics.Calls, std::vector<std::string>{"left world=Hills blocks=7"});
}

}  // namespace
}  // namespace Qel::Engine
