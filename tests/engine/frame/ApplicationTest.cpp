#include "engine/frame/Application.h"

#include <gtest/gtest.h>

#include <csignal>
#include <string>
#include <thread>

#include "engine/frame/Time.h"
#include "engine/platform/Files.h"
#include "engine/platform/Preferences.h"

namespace Qel::Engine {
namespace {

class ApplicationTest : public testing::Test {
 protected:
  ApplicationOptions Options() {
    ApplicationOptions options;
    options.DataFolder = testing::TempDir() + "application";
    options.VirtualStep = 0.1f;
    return options;
  }
  Application App{Options()};
  std::string Log;

  void Note(const std::string& what) { Log += what + " "; }
};

TEST_F(ApplicationTest, QuittingPausesOnceAndWaitsForTheLastHold) {
  Hold saving;
  Subscription pause = App.PauseChanged.Subscribe([&](bool on) { Note(on ? "pause" : "resume"); });
  Subscription quit = App.Quitting.Subscribe([&] {
    Note("quit");
    saving = App.KeepAlive("saving");
  });
  EXPECT_TRUE(App.RunFrame());
  App.Quit();
  EXPECT_FALSE(App.IsQuitting());
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(App.RunFrame());
  EXPECT_EQ(Log, "pause quit ");
  Hold moved = std::move(saving);
  std::thread([&] { moved.Release(); }).join();
  EXPECT_FALSE(App.RunFrame());
}

TEST_F(ApplicationTest, ASignalQuits) {
  EXPECT_TRUE(App.RunFrame());
  std::raise(SIGTERM);
  EXPECT_FALSE(App.RunFrame());
  EXPECT_TRUE(App.IsQuitting());
}

struct Cleaner {
  std::string* Log;
  const char* Name;
  void Run() { *Log += std::string(Name) + " "; }
};

TEST_F(ApplicationTest, CleansUpInOrderAndLaterOnesFirst) {
  Cleaner worker{&Log, "worker"}, object{&Log, "object"}, first{&Log, "first"}, second{&Log, "second"};
  App.AddCleanup(Application::Cleanup::Services, Delegate<>::Bind<&Cleaner::Run>(&first));
  App.AddCleanup(Application::Cleanup::Services, Delegate<>::Bind<&Cleaner::Run>(&second));
  App.AddCleanup(Application::Cleanup::Objects, Delegate<>::Bind<&Cleaner::Run>(&object));
  App.AddCleanup(Application::Cleanup::Workers, Delegate<>::Bind<&Cleaner::Run>(&worker));
  App.ResetForTest();
  EXPECT_EQ(Log, "worker object second first ");
  Log.clear();
  App.Quit();
  App.Run();
  EXPECT_EQ(Log, "object second first worker ");
}

TEST_F(ApplicationTest, PreferencesAreWrittenAtTheEndOfTheFrame) {
  App.Settings().DeleteAll();
  App.Settings().Set("volume", 0.3f);
  App.Settings().Set("name", "two\nlines\tand \\ more");
  App.Settings().Set("count", -7);
  App.RunFrame();

  Preferences read(std::filesystem::path(testing::TempDir()) / "application/preferences.txt");
  EXPECT_EQ(read.Get("volume", 1.0f), 0.3f);
  EXPECT_EQ(read.Get("name", ""), "two\nlines\tand \\ more");
  EXPECT_EQ(read.Get("count", 0), -7);
  EXPECT_EQ(read.Get("count", 0.5f), 0.5f) << "a value of another type counts as missing";
  EXPECT_FALSE(read.Has("missing"));
}

}  // namespace
}  // namespace Qel::Engine
