/*
 * Drives an Application by hand, one RunFrame at a time or through Run, and checks how it quits,
 * rests, cleans up and keeps its data folder. The virtual step sets how far time moves in a frame,
 * so ten idle minutes pass in some 600 quick frames. Quit, window events and posted jobs come
 * between or within frames, and their effect is read after later ones. Signal dispositions belong
 * to the whole process, so the SIGHUP tests put the former one back.
 */
#include "engine/frame/Application.h"

#include <gtest/gtest.h>

#include <csignal>
#include <stdexcept>
#include <string>
#include <thread>
#include <tuple>

#include "engine/frame/Time.h"
#include "engine/platform/Files.h"
#include "engine/platform/FolderLock.h"
#include "engine/platform/Preferences.h"
#include "engine/platform/Window.h"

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
  // Quit is only a request: IsQuitting stays false until a frame has taken it up. That frame
  // reports the pause and then the quit, once, however many frames the hold adds after it.
  App.Quit();
  EXPECT_FALSE(App.IsQuitting());
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(App.RunFrame());
  EXPECT_EQ(Log, "pause quit ");
  Hold moved = std::move(saving);
  // The move leaves `moved` as the one hold that counts. The join makes sure that the release on
  // the other thread is over before the next frame looks for holds.
  std::thread([&] { moved.Release(); }).join();
  EXPECT_FALSE(App.RunFrame());
}

TEST_F(ApplicationTest, ASignalQuitsARunningProgram) {
  // EXPECT_EXIT raises the signal in a child process, so the tests themselves survive it.
  EXPECT_EXIT(std::raise(SIGTERM), testing::KilledBySignal(SIGTERM), "") << "single frames, as in tests: nobody waits";
  // Posted, so that it is raised in a frame of Run. If the signal were not turned into a request
  // to quit, the process would die here.
  App.Frames().Post([] { std::raise(SIGTERM); });
  App.Run();
  EXPECT_TRUE(App.IsQuitting());
}

TEST_F(ApplicationTest, AClosedTerminalQuitsItHoweverOftenThatIsSaid) {
  const auto before = std::signal(SIGHUP, SIG_DFL);  // the tests themselves may run under nohup
  App.Frames().Post([] {
    // Twice, because a handler that fell back to the default after its first delivery would let
    // the second signal end the process.
    for (int i = 0; i < 2; ++i) std::raise(SIGHUP);
  });
  App.Run();
  std::signal(SIGHUP, before);
  EXPECT_TRUE(App.IsQuitting());
}

TEST_F(ApplicationTest, UnderNohupItOutlivesTheTerminal) {
  const auto before = std::signal(SIGHUP, SIG_IGN);
  // Starts as true, so the test also fails if the inner job never runs.
  bool isQuitting = true;
  App.Frames().Post([&] {
    std::raise(SIGHUP);
    App.Frames().Post([&] {  // in the next frame
      isQuitting = App.IsQuitting();
      App.Quit();
    });
  });
  App.Run();
  std::signal(SIGHUP, before);
  EXPECT_FALSE(isQuitting);
}

// Two programs would save the same worlds, and the later one would wipe what the other built.
TEST(SecondApplication, KeepsOutOfAFolderInUse) {
  ApplicationOptions options;
  options.DataFolder = testing::TempDir() + "shared";
  Files::CreateFolder(options.DataFolder);
  {
    // The lock lasts to the end of the block, after which the same options must succeed.
    const FolderLock other(options.DataFolder);
    EXPECT_THROW(Application{options}, std::runtime_error);
    EXPECT_FALSE(Files::Exists(options.DataFolder + "/preferences.txt"));
  }
  Application app(options);
  // A second lock on the folder does not throw; it reports that the running application has it.
  EXPECT_TRUE(FolderLock(options.DataFolder).IsTaken());
}

// The delegates hold the address of the counter, so it must outlive the frames and is reset in
// place.
struct StepCounter {
  int Updates = 0, Draws = 0, Jobs = 0;
  void OnUpdate() { ++Updates; }
  void OnDraw() { ++Draws; }
  void OnJobs() { ++Jobs; }
};

TEST(MinimizedApplication, RestsUnlessSomebodyNeedsFrames) {
  ApplicationOptions options;
  options.DataFolder = testing::TempDir() + "minimized";
  options.Picture = ApplicationOptions::Output::Offscreen;
  options.VirtualStep = 0.1f;
  Application app(options);
  StepCounter count;
  const Subscription updates = app.Frames().AddHook(Step::Update, Delegate<>::Bind<&StepCounter::OnUpdate>(&count)),
                     draws = app.Frames().AddHook(Step::Draw, Delegate<>::Bind<&StepCounter::OnDraw>(&count));
  app.Frames().SetSlot(Slot::Jobs, Delegate<>::Bind<&StepCounter::OnJobs>(&count));
  std::string paused;
  Subscription pause = app.PauseChanged.Subscribe([&](bool on) { paused += on ? "pause " : "resume "; });
  // Raises an event, runs three frames and returns the updates, draws and jobs they made, and
  // whether the game clock moved.
  auto after = [&](RawEvent::Kind event) {
    app.Window()->Received.Raise({.What = event});
    count = {};
    const double start = Time::Now();
    for (int i = 0; i < 3; ++i) app.RunFrame();
    return std::tuple(count.Updates, count.Draws, count.Jobs, Time::Now() > start);
  };
  EXPECT_EQ(after(RawEvent::Kind::FocusLost), std::tuple(3, 3, 3, true));
  EXPECT_EQ(after(RawEvent::Kind::Minimized), std::tuple(0, 0, 3, false)) << "saves under way end";
  {
    // With this hold a minimised program updates and its clock runs, but it still draws nothing.
    Hold hosting = app.RunInBackground("hosting");
    EXPECT_EQ(after(RawEvent::Kind::Minimized), std::tuple(3, 0, 3, true));
  }
  EXPECT_EQ(after(RawEvent::Kind::Restored), std::tuple(3, 3, 3, true));
  // The hold ends between two frames and Restored comes before the next, so no second pause is
  // reported.
  EXPECT_EQ(paused, "pause resume ");
}

TEST(IdleApplication, LetsTheComputerRestTenMinutesAfterTheLastPress) {
  ApplicationOptions options;
  options.DataFolder = testing::TempDir() + "idle";
  options.Picture = ApplicationOptions::Output::Offscreen;
  // One frame is one second: 590 frames stay below the limit of 600, and 20 more pass it.
  options.VirtualStep = 1;
  Application app(options);
  const auto mayRestAfter = [&](int seconds) {
    for (int i = 0; i < seconds; ++i) app.RunFrame();
    return app.Window()->MayRest();
  };
  EXPECT_FALSE(mayRestAfter(590));
  EXPECT_TRUE(mayRestAfter(20));
  using enum RawEvent::Kind;
  struct Case {
    RawEvent Event;
    bool IsPress;
  };
  // Each case starts when the computer may already rest. A press forbids that from the next frame
  // on, for 1 + 590 = 591 seconds; any other event leaves it allowed. A pad axis counts by its
  // size, so -1 is a press and 0.1 is not.
  const Case cases[] = {{{.What = KeyDown}, true},
                        {{.What = PointerDown}, true},
                        {{.What = TouchDown}, true},
                        {{.What = PadDown}, true},
                        {{.What = PadMove, .Value = -1}, true},
                        {{.What = PadMove, .Value = 0.1f}, false},  // a worn stick that lies on the table
                        {{.What = PointerMove}, false},
                        {{.What = FocusLost}, false}};
  for (const Case& each : cases) {
    app.Window()->Received.Raise(each.Event);
    EXPECT_EQ(mayRestAfter(1), !each.IsPress) << int(each.Event.What);
    EXPECT_EQ(mayRestAfter(590), !each.IsPress) << int(each.Event.What);
    // Also brings a press back to the resting state that the next case starts from.
    EXPECT_TRUE(mayRestAfter(20));
  }
  Hold hosting = app.RunInBackground("hosting");
  EXPECT_FALSE(mayRestAfter(2000)) << "friends would lose the world";
  // The idle time ran on under the hold, so a single frame after the release is enough.
  hosting.Release();
  EXPECT_TRUE(mayRestAfter(1));
  app.Window()->Received.Raise({.What = Minimized});
  // The game clock stands still while minimised, so the idle time cannot be taken from it.
  app.Window()->Received.Raise({.What = KeyDown});
  EXPECT_FALSE(mayRestAfter(590));
  EXPECT_TRUE(mayRestAfter(20)) << "also while minimised";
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
  // A reset ends workers first, while the end of Run leaves them to the last. Within Services the
  // later entry goes first both times. The entries outlast the reset, as the second log shows
  // without adding them again.
  App.ResetForTest();
  EXPECT_EQ(Log, "worker object second first ");
  Log.clear();
  App.Quit();
  App.Run();
  EXPECT_EQ(Log, "object second first worker ");
}

TEST_F(ApplicationTest, PreferencesAreWrittenAtTheEndOfTheFrame) {
  // The tests of this fixture share one folder, so values from an earlier run may still be there.
  App.Settings().DeleteAll();
  App.Settings().Set("volume", 0.3f);
  App.Settings().Set("name", "two\nlines\tand \\ more");
  App.Settings().Set("count", -7);
  App.RunFrame();

  // Reads the file afresh instead of asking the application, so only what was really written
  // counts. The fallbacks differ from the stored values, which lets a lost entry show.
  Preferences read(std::filesystem::path(testing::TempDir()) / "application/preferences.txt");
  EXPECT_EQ(read.Get("volume", 1.0f), 0.3f);
  EXPECT_EQ(read.Get("name", ""), "two\nlines\tand \\ more");
  EXPECT_EQ(read.Get("count", 0), -7);
  EXPECT_EQ(read.Get("count", 0.5f), 0.5f) << "a value of another type counts as missing";
  EXPECT_FALSE(read.Has("missing"));
}

}  // namespace
}  // namespace Qel::Engine
