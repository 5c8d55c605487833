/*
 * Checks the order of work within a frame, the clocks it advances and the routines that a
 * RoutineRunner resumes from it. The fixture puts the global Time on a virtual clock of 0.1 s a
 * frame, so frame numbers and times can be worked out exactly. Routines write to a log or count
 * their steps, and the tests compare that with the frame in which each wait should end. Starting a
 * routine runs it at once up to its first wait; after that it needs frames.
 */
#include "engine/frame/FrameLoop.h"

#include <gtest/gtest.h>

#include <chrono>
#include <stdexcept>
#include <string>
#include <thread>

#include "engine/frame/RoutineRunner.h"
#include "engine/frame/Time.h"
#include "tests/support/ExpectedLog.h"

namespace Qel::Engine {
namespace {

class FrameLoopTest : public testing::Test {
 protected:
  FrameLoopTest() {
    // Time is shared by the whole process, so it is reset before and after each test.
    Time::Reset();
    Time::UseVirtualClock(0.1f);
  }
  ~FrameLoopTest() override { Time::Reset(); }

  void Run(int frames) {
    for (int i = 0; i < frames; ++i) Loop.RunFrame();
  }

  // The runner is built on the loop, so the loop must be declared first and is destroyed last.
  FrameLoop Loop;
  RoutineRunner Runner{Loop};
  std::string Log;
};

struct Noter {
  std::string* Log;
  std::string Name;
  void Run() { *Log += Name; }
  void Fail() { throw std::runtime_error(Name); }
  // Binds this very object, which must therefore stay in place as long as the delegate may be
  // called.
  Delegate<> Call() { return Delegate<>::Bind<&Noter::Run>(this); }
};

TEST_F(FrameLoopTest, RunsStepsInOrderAndSurvivesFailures) {
  Noter update{&Log, "update "}, jobs{&Log, "jobs "}, tick{&Log, "tick "}, changes{&Log, "changes "},
      late{&Log, "late "}, lateSlot{&Log, "lateSlot "}, draw{&Log, "draw "}, sweep{&Log, "sweep "}, broken{&Log, "no"};
  // Added against the order of the steps, so the expected log can only come from the steps
  // themselves. The failing hook stands before `update` in the same step, which shows that an
  // exception does not keep the next hook from running.
  Subscription hooks[] = {Loop.AddHook(Step::Sweep, sweep.Call()), Loop.AddHook(Step::Draw, draw.Call()),
                          Loop.AddHook(Step::Late, late.Call()),
                          Loop.AddHook(Step::Update, Delegate<>::Bind<&Noter::Fail>(&broken)),
                          Loop.AddHook(Step::Update, update.Call())};
  Loop.SetSlot(Slot::Late, lateSlot.Call());
  Loop.SetSlot(Slot::Changes, changes.Call());
  Loop.SetSlot(Slot::Tick, tick.Call());
  Loop.SetSlot(Slot::Jobs, jobs.Call());
  Testing::ExpectedLog failure("A step of the frame failed: no");
  Loop.RunFrame();
  EXPECT_EQ(Log, "update jobs tick changes late lateSlot draw sweep ");
  Log.clear();
  // A KeepAlive frame is the short one of a paused program: of the steps here only the jobs and
  // the sweep run.
  Loop.RunFrame(FrameLoop::Extent::KeepAlive);
  EXPECT_EQ(Log, "jobs sweep ");
  hooks[0] = {};
  Log.clear();
  Loop.RunFrame(FrameLoop::Extent::KeepAlive);
  EXPECT_EQ(Log, "jobs ") << "a hook ends with its subscription";
}

TEST_F(FrameLoopTest, TheGameClockIsTheSumOfFramesAndStandsStillWhenPaused) {
  Run(10);
  EXPECT_NEAR(Time::Now(), 1.0, 1e-6);
  // The eleventh frame moves the real clock to 1.1 s and the frame number to 11, but leaves the
  // game clock at 1.0 with a delta of 0.
  Loop.RunFrame(FrameLoop::Extent::KeepAlive);
  EXPECT_NEAR(Time::Now(), 1.0, 1e-6);
  EXPECT_EQ(Time::Delta(), 0);
  EXPECT_NEAR(Time::Real(), 1.1, 1e-6);
  EXPECT_EQ(Time::Frame(), 11u);
}

TEST_F(FrameLoopTest, AVirtualFrameEndsWithItsWork) {
  std::atomic<bool> isWorking{false};
  std::thread worker;
  // The jobs slot starts a thread that works for 20 ms, and the busy test reports it through its
  // reference parameter. RunFrame may not return before that test says false; otherwise results
  // would depend on the speed of the machine.
  struct Job {
    std::atomic<bool>& IsWorking;
    std::thread& Worker;
    void Begin() {
      IsWorking = true;
      Worker = std::thread([this] {
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        IsWorking = false;
      });
    }
    void Test(bool& isPending) { isPending = IsWorking; }
  } job{isWorking, worker};
  Loop.SetSlot(Slot::Jobs, Delegate<>::Bind<&Job::Begin>(&job));
  Loop.SetBusyTest(Delegate<bool&>::Bind<&Job::Test>(&job));
  Loop.RunFrame();
  EXPECT_FALSE(isWorking);
  // A std::thread that is destroyed while still joinable ends the process.
  worker.join();
}

// The name is taken by value, so that it lives in the routine; a reference to the caller's
// temporary would dangle after the first wait.
Routine NoteAfter(Wait wait, std::string* log, std::string name) {
  *log += name + "0 ";
  co_await std::move(wait);
  *log += name + std::to_string(Time::Frame()) + " ";
}

TEST_F(FrameLoopTest, RoutinesGoOnWhenTheirWaitIsOver) {
  struct Case {
    const char* Name;
    Wait For;
    const char* Expected;  // frame in which it went on; started between frames 3 and 4, each 0.1 s long
  };
  // Counted from frame 3: one second is ten frames, so it goes on in 13. 0.45 s are not over after
  // four frames (0.4 s) but after five, hence 8. Waits of zero still take until the next frame.
  const Case CASES[] = {{"next", NextFrame(), "next0 next4 "},
                        {"three", Frames(3), "three0 three6 "},
                        {"none", Frames(0), "none0 none4 "},
                        {"second", Seconds(1), "second0 second13 "},
                        {"zero", Seconds(0), "zero0 zero4 "},
                        {"real", RealSeconds(0.45), "real0 real8 "},
                        {"until", Until([] { return Time::Frame() >= 5; }), "until0 until5 "},
                        {"fixed", NextFixedStep(), "fixed0 fixed4 "},
                        {"end", EndOfFrame(), "end0 end4 "}};
  for (const Case& c : CASES) {
    Time::Reset();
    Time::UseVirtualClock(0.1f);
    Log.clear();
    Run(3);
    Runner.Start(NoteAfter(c.For, &Log, c.Name));
    // Reaches frame 15, past the longest wait, so no run may be left at the end.
    Run(12);
    EXPECT_EQ(Log, c.Expected);
  }
  EXPECT_EQ(Runner.Count(), 0u);
}

Routine Count(int* steps) {
  for (;;) {
    ++*steps;
    co_await NextFrame();
  }
}

Routine CountNested(int* steps) {
  *steps += 100;
  co_await Count(steps);
}

// Start gives 100 + 1 = 101 and two frames give 103. Stop only takes the routine from the runner;
// the local handle keeps it where it waits. Started again it counts on to 104, without a second
// 100.
TEST_F(FrameLoopTest, RunsStopAndCanGoOnLater) {
  int steps = 0;
  Routine routine = CountNested(&steps);
  RunRef run = Runner.Start(routine);
  EXPECT_EQ(steps, 101) << "a nested routine begins with its waiter";
  Run(2);
  EXPECT_EQ(steps, 103);
  run.Stop();
  EXPECT_FALSE(run.IsRunning());
  Run(2);
  EXPECT_EQ(steps, 103);
  Runner.StartNextFrame(routine);
  EXPECT_EQ(steps, 103);
  Run(1);
  EXPECT_EQ(steps, 104);
}

TEST_F(FrameLoopTest, RunsEndWithTheLifeOfTheirOwner) {
  Life owner;
  int steps = 0;
  RunRef run = Runner.Start(Count(&steps), owner.Ref());
  Run(1);
  // Ending the life stops the run at once, with no frame in between.
  owner.End();
  EXPECT_FALSE(run.IsRunning());
  owner.Begin();
  Run(2);
  EXPECT_EQ(steps, 2) << "the next life of the owner does not bring it back";
  owner.End();
  Testing::ExpectedLog refusal("its owner is not active");
  // With an ended owner the routine does not even take its first step, so the count stays at 2.
  EXPECT_FALSE(Runner.Start(Count(&steps), owner.Ref()).IsRunning());
  EXPECT_EQ(steps, 2);
}

Routine WaitFor(Routine other, std::string* log) {
  co_await other;
  *log += "after " + std::to_string(Time::Frame());
}

// The runner already steps `slow`. Its waiter may only look whether it is done; if it stepped it
// too, the three frames would be cut short.
TEST_F(FrameLoopTest, WaitingForARunningRoutineDoesNotDriveIt) {
  Routine slow = NoteAfter(Frames(3), &Log, "slow");
  Runner.Start(slow);
  Runner.Start(WaitFor(slow, &Log));
  Run(4);
  EXPECT_EQ(Log, "slow0 slow3 after 3");
}

}  // namespace
}  // namespace Qel::Engine
