/*
 * Checks tasks, routine jobs, task containers and data handlers by counting frames. The clock is
 * virtual and moves half a second a frame, unless a test sets it otherwise, so a pause of 2 s
 * takes 4 frames. Routines and end handlers write to `Journal`, and `After(n)` runs n frames and
 * returns what was written in them. Much of what is checked is in which frame a word appears, so
 * an added or missing frame in one step shifts the expectations after it.
 */
#include <gtest/gtest.h>

#include <stdexcept>
#include <string>

#include "core/jobs/EnumeratorTask.h"
#include "core/tasks/DataHandler.h"
#include "core/tasks/Task.h"
#include "core/tasks/TaskContainer.h"
#include "tests/core/JobLoop.h"
#include "tests/support/ExpectedLog.h"

namespace Qel::Core {
namespace {

struct TasksTest : testing::Test {
  JobLoop Loop{false};
  std::string Journal;

  void SetUp() override { Engine::Time::UseVirtualClock(0.5f); }
  void Note(const std::string& text) { Journal += Journal.empty() ? text : " " + text; }
  std::string Take() { return std::exchange(Journal, {}); }

  // The name is taken by value because the coroutine goes on after its caller has returned; a
  // reference could dangle by the second step.
  Engine::Routine Steps(std::string name, double pause = 0) {
    Note(name + "1");
    Engine::Wait wait = pause > 0 ? Engine::Seconds(pause) : Engine::NextFrame();
    co_await wait;
    Note(name + "2");
  }
  Engine::Routine Failing() {
    throw std::runtime_error("broken");
    // Never reached, but it makes the function a coroutine. Without it the exception would come
    // from the call itself instead of from the first step.
    co_return;
  }
  void OnFinished(bool manual) { Note(manual ? "stopped" : "ended"); }
  std::shared_ptr<Task> Watched(std::shared_ptr<Task> task) {
    task->Finished.Add(Engine::Delegate<bool>::Bind<&TasksTest::OnFinished>(this));
    return task;
  }
  std::string After(int frames) {
    Loop.Run(frames);
    return Take();
  }
};

TEST_F(TasksTest, StepFromTheNextFrameAndReportOneLater) {
  auto task = Watched(Task::Create(Steps("a")));
  EXPECT_TRUE(task->Running());
  EXPECT_EQ(After(1), "a1");
  EXPECT_EQ(After(1), "a2");
  EXPECT_FALSE(task->Running());
  EXPECT_EQ(After(1), "ended");
}

TEST_F(TasksTest, StopAfterTheirPresentWait) {
  auto task = Watched(Task::Create(Steps("a", 2)));
  After(1);
  task->Stop();
  EXPECT_FALSE(task->Running());
  // The wait of 2 s begins in frame 1 and is over in frame 5; the report follows in frame 6. "a2"
  // is missing, as a stopped routine is not resumed after its wait.
  EXPECT_EQ(After(4), "");
  EXPECT_EQ(After(1), "stopped");
  task->Start();  // goes on where it stood
  // The same routine is resumed behind its wait, and its end is still reported as a manual stop.
  EXPECT_EQ(After(2), "a2 stopped");
}

TEST_F(TasksTest, PauseRestartAndDispose) {
  // A factory instead of a routine, since a coroutine cannot be rewound: Restart() needs a new
  // one.
  auto task = Watched(Task::Create([this] { return Steps("a"); }));
  task->Pause();
  EXPECT_EQ(After(3), "");
  task->Unpause();
  EXPECT_EQ(After(1), "a1");
  task->Restart();
  // The run that was cut off after "a1" reports nothing; the only "ended" belongs to the new run.
  EXPECT_EQ(After(3), "a1 a2 ended");
  task->Restart();
  After(2);
  task->Dispose();  // ended, but not reported yet
  EXPECT_EQ(After(3), "");
}

TEST_F(TasksTest, FailuresEndTheRunAndSpareOthers) {
  Testing::ExpectedLog failure("broken");
  auto bad = Watched(Task::Create(Failing()));
  auto alsoBad = Task::Create(Steps("a"));
  Engine::Subscription thrower = alsoBad->Finished.Subscribe([](bool) { throw std::runtime_error("broken handler"); });
  // Nobody keeps this task's pointer, so a running task must be kept alive until it has reported.
  Watched(Task::Create(Steps("b")));
  // Frame 1 writes "a1 b1", frame 2 reports the failed task and writes "a2 b2". In frame 3 the
  // throwing handler comes before the report of b and must not swallow it.
  EXPECT_EQ(After(3), "a1 b1 ended a2 b2 ended");
}

TEST_F(TasksTest, RunRoutineJobsOfTheMainThread) {
  auto job = std::make_shared<EnumeratorTask>(Priority::MainThread, Steps("a", 1), [this] { Note("completed"); });
  Loop.Jobs.AddTask(job);
  EXPECT_EQ(After(5), "a1 a2 completed");

  job = std::make_shared<EnumeratorTask>(Priority::MainThreadLow, Steps("b"), [this] { Note("completed"); });
  Loop.Jobs.AddTask(job);
  After(1);
  job->Cancel();
  // Cancelled during its wait, the job writes neither "b2" nor "completed".
  EXPECT_EQ(After(5), "");
  EXPECT_TRUE(job->IsDisposed());
}

// --- Containers

TEST_F(TasksTest, ContainersRunOneCopyAtATime) {
  // The 1.0 serves as the pause when Start() gets a name alone, as it does for b and c.
  TaskContainer<std::string, double> container([this](std::string name, double pause) { return Steps(name, pause); },
                                               1.0);
  auto report = [this](const std::any& options, TaskContainerState state) {
    Note(std::any_cast<std::string>(&options) ? *std::any_cast<std::string>(&options) : "-");
    Note(state == TaskContainerState::Restarting ? "restarts" : "ends");
  };
  using enum TaskContainerStartResult;
  container.StartWithFirstAsOptions(std::string("a"), 2.0).OnFinished(report);
  EXPECT_EQ(container.StartResult(), Started);
  EXPECT_EQ(After(1), "a1");
  EXPECT_NE(container.ToString().find("_state: 'Running'"), std::string::npos) << container.ToString();
  // One start can wait behind the present run, and it makes that run stop after its wait, so "a2"
  // never appears. With b waiting, c is turned away and leaves no trace.
  EXPECT_EQ(container.Start(std::string("b")).StartResult(), Wait);
  EXPECT_EQ(container.Start(std::string("c")).StartResult(), Ignore);
  EXPECT_EQ(After(4), "");
  EXPECT_EQ(After(1), "a restarts");
  EXPECT_TRUE(container.IsRunning());
  // No "b ends": the handler was given to the run of a and is not carried over.
  EXPECT_EQ(After(5), "b1 b2");
  EXPECT_EQ(container.State(), TaskContainerState::CanStart);
}

TEST_F(TasksTest, ContainersCanBeStartedFromTheirOwnEnd) {
  TaskContainer<> container([this] { return Steps("a"); });
  container.Start().OnFinished([&] { container.Start().OnFinished([this] { Note("done"); }); });
  EXPECT_EQ(After(6), "a1 a2 a1 a2 done");
  // Started twice when a run ends: the second run begins when the first has ended.
  container.Start().OnFinished([&] {
    container.Start().OnFinished([this] { Note("again"); });
    EXPECT_EQ(container.Start().StartResult(), TaskContainerStartResult::Wait);
  });
  // Three runs, but only two write "a1 a2". The one begun in the handler is stopped by the start
  // that waits behind it before its first step, and merely reports "again".
  EXPECT_EQ(After(8), "a1 a2 again a1 a2");
  EXPECT_EQ(container.State(), TaskContainerState::CanStart);
  container.Dispose();
  EXPECT_THROW(container.Start(), std::out_of_range);
}

TEST_F(TasksTest, ContainersAreWaitedFor) {
  TaskContainer<> container([this] { return Steps("a"); });
  // The closure needs a name: a coroutine lambda reads its captures from the closure, which must
  // live as long as the routine does.
  const auto waiting = [&]() -> Engine::Routine {
    co_await container.KeepWaiting();
    Note("over");
  };
  container.Start();
  Task::Create(waiting());
  EXPECT_EQ(After(2), "a1 a2");
  EXPECT_EQ(After(2), "over");
}

TEST_F(TasksTest, ContainersRecoverFromAFailedStart) {
  bool isBroken = true;
  // Here the factory throws, before there is any routine. Start() logs that instead of throwing,
  // and the handler added to the failed start is called when the next run ends.
  TaskContainer<> container([&] { return isBroken ? throw std::runtime_error("broken") : Steps("a"); });
  {
    Testing::ExpectedLog failure("broken");
    container.Start().OnFinished([this] { Note("done"); });
  }
  isBroken = false;
  container.Start();
  EXPECT_EQ(After(4), "a1 a2 done");
}

TEST_F(TasksTest, ContainersKeepWhatTheirRoutineHasCaptured) {
  TaskContainer<int> container(
      [this, text = std::string("a text that is too long to lie in place")](int n) -> Engine::Routine {
        co_await Engine::NextFrame();
        Note(text + std::to_string(n));
      });
  container.Start(7);
  EXPECT_EQ(After(3), "a text that is too long to lie in place7");
}

TEST_F(TasksTest, ATestThatThrowsEndsTheRunLikeAnyError) {
  auto wait = []() -> Engine::Routine { co_await Engine::Until([]() -> bool { throw std::runtime_error("broken"); }); };
  auto nested = [wait]() -> Engine::Routine { co_await wait(); };
  for (int i = 0; i < 2; ++i) {
    Testing::ExpectedLog failure("broken");
    // The two lambdas have different types; the cast gives the conditional one common type.
    TaskContainer<> container(i ? TaskContainer<>::RoutineFactory(nested) : wait);
    container.Start().OnFinished([this] { Note("ended"); });
    EXPECT_EQ(After(6), "ended") << i;
    EXPECT_EQ(container.State(), TaskContainerState::CanStart);
  }
}

TEST_F(TasksTest, ContainersCanBeStartedWhileTheirRunEnds) {
  Engine::Time::UseVirtualClock(0);
  Loop.Jobs.StarPool();
  std::atomic<int> runs = 0;
  TaskContainer<> container([&runs]() -> Engine::Routine {
    ++runs;
    co_return;
  });
  std::atomic<bool> isOver = false;
  Loop.Jobs.AddTask([&] {
    for (int i = 0; i < 20000; ++i) container.Start();
    isOver = true;
  });
  // `isOver` has to be read first. Once it is true no further start can come, so an idle container
  // is really idle; the other way round, a start could slip in between the two reads.
  EXPECT_TRUE(Loop.RunUntil([&] { return isOver && !container.IsRunning(); }));
  const int before = runs;
  container.Start();
  EXPECT_TRUE(Loop.RunUntil([&] { return !container.IsRunning(); }));
  // Exactly one more: no start of the worker is left waiting, and the new one is not lost.
  EXPECT_EQ(runs, before + 1);
}

TEST_F(TasksTest, ContainersStartedByWorkersDieQuietly) {
  Engine::Time::UseVirtualClock(0);
  Loop.Jobs.StarPool();
  auto container = std::make_unique<TaskContainer<>>([this] { return Steps("a"); });
  Loop.Jobs.AddTask([&] { container->Start(); });
  while (Loop.Jobs.IsProcessing()) std::this_thread::yield();
  EXPECT_EQ(container->State(), TaskContainerState::Started);
  container.reset();
  EXPECT_EQ(After(3), "");
}

// --- Data handlers

TEST_F(TasksTest, DataHandlersWaitForTheirValue) {
  auto handler = std::make_shared<DataHandler<int>>();
  handler->Execute([this](int& n) { Note(std::to_string(n)); })
      .WaitFrame()
      .Execute([this] { Note("later"); })
      .StopIf([](const int& n) { return n == 7; })
      .Execute([this] { Note("never"); });
  EXPECT_EQ(Take(), "");
  handler->Start(std::make_shared<int>(7));
  EXPECT_EQ(Take(), "7");
  EXPECT_EQ(After(1), "later");
  handler->Execute([this] { Note("at once"); });
  EXPECT_EQ(Take(), "at once");
}

}  // namespace
}  // namespace Qel::Core
