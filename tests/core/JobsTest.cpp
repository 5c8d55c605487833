/*
 * Tests the job system from single hooks up to a long random run. Jobs go to the main thread, to
 * lanes that run one job at a time, or to the parallel lane, which picks by class and distance. A
 * typical test adds jobs through a JobLoop, runs frames or calls Finish, and then compares the
 * notes the jobs left in a Journal. Semaphores and latches hold workers in place where the result
 * would otherwise hang on timing. Finish also keeps the locals alive until the jobs that use them
 * are done.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <latch>
#include <mutex>
#include <random>
#include <semaphore>
#include <stdexcept>
#include <string>
#include <vector>

#include "core/RandomManager.h"
#include "core/jobs/EnumeratorTask.h"
#include "core/jobs/SideBySide.h"
#include "core/jobs/TaskProcessor.h"
#include "core/jobs/ThreadProcessorExtentions.h"
#include "core/jobs/ThreadProcessorNull.h"
#include "core/jobs/ThreadTaskPool.h"
#include "core/jobs/UniversalThreadTask.h"
#include "core/signals/Signal.h"
#include "engine/base/Log.h"
#include "tests/core/JobLoop.h"
#include "tests/support/ExpectedLog.h"

namespace Qel::Core {
namespace {

class Journal {  // a list of notes that any thread may write
 public:
  void Add(const std::string& text) {
    std::lock_guard lock(_lock);
    _text += _text.empty() ? text : " " + text;
  }
  std::string Take() {
    std::lock_guard lock(_lock);
    // Reading also empties the journal, so each check sees only the notes since the last one.
    return std::exchange(_text, {});
  }

 private:
  std::mutex _lock;
  std::string _text;
};

// --- Callbacks of a job

struct Hooks {
  // Flags that aren't named in a case start as false, so {} is a job without anything special.
  bool IsCanceled, WantsToHear, Throws, HandlesError, Skips, IsManual;
};

// Writes down each hook in the order in which it is called. It keeps only a reference to the
// journal, which therefore has to outlive the job.
class RecordingTask : public ThreadTask {
 public:
  RecordingTask(Core::Priority priority, Hooks hooks, Journal& journal)
      : ThreadTask(priority, hooks.WantsToHear), _hooks(hooks), _journal(journal) {
    CompleteManually = hooks.IsManual;
    // Cancelled before it is ever added, so Execute must not appear in its notes.
    if (hooks.IsCanceled) Cancel();
  }
  bool SkipExecute() override { return _hooks.Skips; }
  void Execute() override {
    _journal.Add("Execute");
    if (_hooks.Throws) throw std::runtime_error("broken");
  }
  void HandleError(const std::exception& exception) override {
    _journal.Add(exception.what());
    // On the main thread this decides whether Complete and Dispose still follow a failure.
    ErrorHandled = _hooks.HandlesError;
  }
  void Complete() override { _journal.Add("Complete"); }
  void OnCanceled() override { _journal.Add("OnCanceled"); }
  void Dispose() override {
    _journal.Add("Dispose");
    ThreadTask::Dispose();
  }

 private:
  Hooks _hooks;
  Journal& _journal;
};

TEST(Jobs, AreCountedForADeveloper) {
  JobLoop loop;
  std::string line;
  const Engine::Subscription lines =
      Engine::Log::OnMain.Subscribe([&](Engine::Log::Level, std::string_view text) { line = text; });
  for (const Priority priority : {Priority::MainThread, Priority::ExtraHigh, Priority::High, Priority::Caching})
    loop.Jobs.AddTask([] {}, priority);
  // Two of the four jobs fall under "Hi". The second print shows 0, so the number counts jobs
  // since the last print and not those that wait.
  for (const char* start : {"Hi: 2/", "Hi: 0/"}) {
    loop.Jobs.PrintPoolInformation();
    EXPECT_TRUE(line.starts_with(start)) << line;
  }
  ASSERT_TRUE(loop.Finish());
}

TEST(ThreadProcessorNull, DropsItsWork) {
  ThreadProcessorNull none;
  bool hasRun = false;
  // A dropped job reports itself as over at once, so nobody waits for it.
  EXPECT_TRUE(none.AddTask([&] { hasRun = true; }, Priority::MainThread).IsOver());
  EXPECT_TRUE(none.AddTaskF([&] { return hasRun = true; }, {}, Priority::High).IsOver());
  EXPECT_FALSE(hasRun || none.IsProcessing());
  EXPECT_THROW(none.WaitForTasksCompletion({}), std::logic_error);
}

TEST(Jobs, CallTheHooksOfAJob) {
  struct Case {
    const char* Name;
    Hooks Given;
    const char *OnMainThread, *OnWorker;
  };
  // The two threads differ on purpose in the expected notes. A worker tells of a cancel only if
  // the job wants to hear it, while the main thread tells it either way. After an unhandled
  // failure the main thread stops, while a worker goes on to Complete and Dispose. SkipExecute
  // counts only on a worker. A job that completes manually gets neither Complete nor Dispose after
  // Execute.
  const Case cases[] = {
      {"plain", {}, "Execute Complete Dispose", "Execute Complete Dispose"},
      {"cancelled", {.IsCanceled = true}, "OnCanceled Dispose", "Dispose"},
      {"cancelled, wants to hear of it",
       {.IsCanceled = true, .WantsToHear = true},
       "OnCanceled Dispose",
       "OnCanceled Dispose"},
      {"fails", {.Throws = true}, "Execute broken", "Execute broken Complete Dispose"},
      {"fails and deals with it",
       {.Throws = true, .HandlesError = true},
       "Execute broken Complete Dispose",
       "Execute broken Complete Dispose"},
      {"skipped", {.Skips = true}, "Execute Complete Dispose", "Complete Dispose"},
      {"ends itself later", {.IsManual = true}, "Execute", "Execute"},
      {"ends itself, cancelled", {.IsCanceled = true, .IsManual = true}, "OnCanceled Dispose", ""},
  };
  JobLoop loop;
  Testing::ExpectedLog failures("broken");
  for (const Case& c : cases) {
    Journal journal;
    loop.Jobs.AddTask(std::make_shared<RecordingTask>(Priority::MainThread, c.Given, journal));
    // One frame is enough for a job on the main thread, while the worker's turn below needs
    // Finish.
    loop.Run();
    EXPECT_EQ(journal.Take(), c.OnMainThread) << c.Name;
    loop.Jobs.AddTask(std::make_shared<RecordingTask>(Priority::Low, c.Given, journal));
    ASSERT_TRUE(loop.Finish());
    EXPECT_EQ(journal.Take(), c.OnWorker) << c.Name;
  }
}

// --- The main thread

TEST(Jobs, RunOnTheMainThreadInOrderOfUrgency) {
  JobLoop loop;
  Journal journal;
  auto add = [&](const char* name, Priority priority) {
    loop.Jobs.AddTask([&journal, name] { journal.Add(name); }, priority);
  };
  add("M1", Priority::MainThread);
  add("L1", Priority::MainThreadLow);
  add("M2", Priority::MainThread);
  // With no time to spend, a frame leaves all main-thread jobs waiting.
  loop.Jobs.SetMainThreadTasksTimeBudget(0);
  loop.Run();
  EXPECT_EQ(journal.Take(), "");
  loop.Jobs.SetMainThreadTasksTimeBudget(2000);
  // A budget of 2000 is cut to the upper limit of 1000.
  EXPECT_EQ(loop.Jobs.MainThreadTasksTimeBudget(), 1000);
  loop.Run();
  // M2 overtakes L1, which was added before it, because the low queue comes after the normal one.
  EXPECT_EQ(journal.Take(), "M1 M2 L1");
}

TEST(Jobs, CrossThreads) {
  JobLoop loop;
  Journal journal;
  // Already on the main thread, Invoke calls straight away, while Schedule waits for a frame even
  // there.
  InvokeInMainThread([&] { journal.Add("at once"); });
  ScheduleToMainThread([&] { journal.Add("later"); });
  EXPECT_EQ(journal.Take(), "at once");
  // The wrapper can be called from any thread, and its body still runs on the main thread.
  auto report = ActionInMainThread([&](int n) {
    journal.Add(std::to_string(n) + (ThreadProcessor::IsInMainThread() ? " on main" : " on a worker"));
  });
  loop.Jobs.AddTask([report] { report(3); }, Priority::Low);
  ASSERT_TRUE(loop.RunUntil([&] { return loop.Finish(); }));
  EXPECT_EQ(journal.Take(), "later 3 on main");
}

// --- Lanes

TEST(Jobs, OfOneLaneRunOneByOneInOrder) {
  JobLoop loop;
  std::atomic<int> running = 0;
  std::vector<int> order, expected;
  for (int i = 0; i < 1000; i++) {
    expected.push_back(i);
    loop.Jobs.AddTask(
        [&, i] {
          // The count goes down in the completion, so this also shows that a job's completion ends
          // before the next job of the lane begins.
          EXPECT_EQ(++running, 1);
          EXPECT_EQ(ThreadProcessor::CurrentThreadPriority(), Priority::Medium);
          order.push_back(i);  // safe without a lock, since a lane runs one job at a time
        },
        [&] { running--; }, Priority::Medium);
  }
  ASSERT_TRUE(loop.Finish());
  EXPECT_EQ(order, expected);
}

TEST(Jobs, OfDifferentLanesRunAtTheSameTime) {
  JobLoop loop;
  // Each job blocks until all eight have arrived, so they can finish only if they all run at the
  // same time. The four Undefined jobs must overlap one another as well.
  std::latch together(8);
  using enum Priority;
  for (Priority priority : {ExtraHigh, High, Spawn, Low, Undefined, Undefined, Undefined, Undefined})
    loop.Jobs.AddTask([&] { together.arrive_and_wait(); }, priority);
  EXPECT_TRUE(loop.Finish());
}

TEST(Jobs, OfUrgentLanesGoFirst) {
  JobLoop loop;
  std::counting_semaphore<4> gate(0);
  std::latch held(4);
  auto hold = [&] {
    held.count_down();
    gate.acquire();
  };
  using enum Priority;
  for (Priority priority : {High, Medium, Spawn, Caching}) loop.Jobs.AddTask(hold, priority);
  // All four holders have to be running before the jobs to be compared are added, or a free worker
  // could take one too early.
  held.wait();
  Journal journal;
  loop.Jobs.AddTask([&] { journal.Add("low"); }, Low);
  auto first = [&] {
    journal.Add("extra high");
    gate.release(3);  // the other workers, which could write their notes before this one
  };
  loop.Jobs.AddTask(first, ExtraHigh);
  // The low job still waits, which shows that no worker is free.
  EXPECT_EQ(loop.Jobs.GetTaskCount(Low), 1);
  loop.Jobs.AddTask([&] { journal.Add("medium"); }, Medium);
  // Lets a single worker go on, so its next choice is the most urgent job. That job frees the
  // other three.
  gate.release();
  ASSERT_TRUE(loop.Finish());
  // The order of the remaining notes is open, so only the first 10 letters, "extra high", are
  // compared.
  EXPECT_EQ(journal.Take().substr(0, 10), "extra high");
}

Engine::Routine Steps(Journal& journal, const char* name, int count) {
  for (int i = 0; i < count; i++) {
    journal.Add(name);
    // The pool doesn't sit out this time. Waiting only ends a step, or Finish would give up after
    // its minute.
    co_await Engine::Seconds(1000);
  }
}

Engine::Routine Outer(Journal& journal) {
  journal.Add("begin");
  co_await Steps(journal, "inner", 2);
  journal.Add("end");
}

TEST(Jobs, StepRoutinesInTurns) {
  // The pool starts later, so all three routines are in the queue before the first step.
  JobLoop loop(false);
  Journal journal;
  for (const char* name : {"R1", "R2", "R3"}) loop.Jobs.AddTask(Steps(journal, name, 2), {}, Priority::Low);
  loop.Jobs.StarPool();
  ASSERT_TRUE(loop.Finish());
  // The Low lane passes on after each step and begins with the second routine, so the names take
  // turns.
  EXPECT_EQ(journal.Take(), "R2 R3 R1 R2 R3 R1");

  loop.Jobs.StopPool();
  // Routines have no queue under Spawn. The job is refused with this message, and neither its step
  // nor its completion runs.
  Testing::ExpectedLog refused("Can't execute task with priority Spawn! Probably, queue isn't registered");
  for (const char* name : {"R1", "R2"}) loop.Jobs.AddTask(Steps(journal, name, 2), {}, Priority::High);
  loop.Jobs.AddTask(Outer(journal), [&] { journal.Add("done"); });
  loop.Jobs.AddTask(
      Steps(journal, "none", 1), [&] { journal.Add("never"); }, Priority::Spawn);
  loop.Jobs.StarPool();
  ASSERT_TRUE(loop.Finish());
  // The High lane finishes one routine before it begins the next. For Outer, "done" comes only
  // after the nested steps and its own end.
  EXPECT_EQ(journal.Take(), "R1 R1 R2 R2 begin inner inner end done");
}

TEST(Jobs, CancelledInItsLastStepARoutineHearsOnlyThat) {
  JobLoop loop;
  Journal journal;
  std::binary_semaphore isCancelled(0), isRunning(0);
  auto last = [](auto& running, auto& cancelled) -> Engine::Routine {
    running.release();
    cancelled.acquire();
    co_return;
  };
  JobRef job = loop.Jobs.AddTask(
      last(isRunning, isCancelled), [&] { journal.Add("completed"); }, Priority::Low);
  // The cancel has to come while the last step is running. Cancel still succeeds then, and the
  // completion is left out although the step runs to its end.
  isRunning.acquire();
  EXPECT_TRUE(job.Cancel());
  isCancelled.release();
  ASSERT_TRUE(loop.Finish());
  EXPECT_EQ(journal.Take(), "");
  EXPECT_TRUE(job.IsOver());
}

TEST(Jobs, CancellingAnOldUseOfAJobSparesTheNext) {
  JobLoop loop;
  int runs = 0;
  JobRef first = loop.Jobs.AddTask([&] { runs++; }, Priority::MainThread);
  loop.Run();
  loop.Jobs.AddTask([&] { runs++; }, Priority::MainThread);  // the same job object
  // The object has been reused by now, so the old reference must notice that its own use is over
  // and leave the new job alone.
  EXPECT_FALSE(first.Cancel());
  loop.Run();
  EXPECT_EQ(runs, 2);
}

TEST(Jobs, ThatWaitDoNotHoldUpTheEnd) {
  TaskProcessor lanes(1, 1, [](TaskPtr) {});
  lanes.RegisterQueue(Priority::Low, TaskType::Simple);
  ThreadTaskPool<UniversalThreadTask> tasks;
  std::atomic<int> runs = 0;
  for (int i = 0; i < 3; i++) {
    auto task = tasks.Get(Priority::Low);
    // Each job runs until the lanes stop, so the first one blocks the two behind it.
    task->Action = [&] {
      runs++;
      while (lanes.IsRunning()) std::this_thread::yield();
    };
    lanes.AddTask(task);
  }
  lanes.Start();
  while (runs == 0) std::this_thread::yield();
  // The running job ends only once IsRunning is false, so a Stop that waited for it before
  // changing that would hang. The two waiting jobs are dropped, which leaves one run.
  lanes.Stop();
  EXPECT_EQ(runs, 1);
}

// --- The parallel lane

TEST(ParallelLane, TakesByClassThenNearestFirst) {
  Journal journal;
  ParallelLane lane(1, [](TaskPtr) {});
  ThreadTaskPool<UniversalThreadTask> tasks;
  auto add = [&](const char* name, WorkKey key) {
    auto task = tasks.Get(Priority::Undefined);
    task->Action = [&journal, name] { journal.Add(name); };
    lane.AddTask(task, key);
    return task;
  };
  add("packing", WorkClass::Packing);
  add("far", {WorkClass::Terrain, 0, 0});
  // The distance doesn't fit into 32 bits: from the focus at 100, 100 the two differences add up
  // to 4,000,000,000.
  add("farthest", {WorkClass::Terrain, -2000000000, 2000000000});
  add("near", {WorkClass::Terrain, 100, 80});
  add("nearer", {WorkClass::Terrain, 95, 100});
  add("same place", {WorkClass::Terrain, 95, 100});
  auto unwanted = add("unwanted", {WorkClass::Terrain, 99, 99});
  add("edit", {WorkClass::Edited, 3, 3});
  unwanted->Cancel();
  // The focus is set after the jobs were added, so those that wait must be put in order again.
  lane.SetFocus(100, 100);
  EXPECT_TRUE(unwanted->IsDisposed());
  // Eight were added and the cancelled one no longer counts.
  EXPECT_EQ(lane.Count(), 7);
  lane.Start();
  while (lane.IsProcessing()) std::this_thread::yield();
  lane.Stop();
  // The class decides first, so "edit" leads though it is far away and "packing" comes last.
  // Within Terrain, 5 away goes before 20 away, and two jobs at the same place keep the order in
  // which they were added.
  EXPECT_EQ(journal.Take(), "edit nearer same place near far farthest packing");
}

TEST(ParallelLane, BringsResultsBackToTheMainThread) {
  JobLoop loop;
  Journal journal;
  // The result is a unique_ptr, so it has to be moved all the way to the main thread. It would
  // hold 0 if the work ran there.
  loop.Jobs.Compute(
      WorkClass::Mesh, [] { return std::make_unique<int>(ThreadProcessor::IsInMainThread() ? 0 : 7); },
      [&](std::unique_ptr<int> result) { journal.Add(std::to_string(*result)); });
  ASSERT_TRUE(loop.Finish());
  EXPECT_EQ(journal.Take(), "7");

  Testing::ExpectedLog failure("broken");
  // The work fails, so there is no result and the second function isn't called.
  loop.Jobs.Compute(
      WorkClass::Mesh, []() -> int { throw std::runtime_error("broken"); }, [&](int) { journal.Add("never"); });
  ASSERT_TRUE(loop.Finish());

  std::atomic<bool> hasRun = false;
  JobRef job = loop.Jobs.Compute(
      WorkClass::Mesh, [&] { hasRun = true; }, [&] { journal.Add("cancelled in time"); });
  while (!hasRun || loop.Jobs.IsProcessing()) std::this_thread::yield();
  // No frame has run since the work ended, so its result still waits for the main thread and the
  // cancel can hold it back.
  EXPECT_TRUE(job.Cancel());
  loop.Run();
  EXPECT_EQ(journal.Take(), "");
}

TEST(RunSideBySide, DoesEachPieceOnceAlsoWithoutWorkers) {
  for (bool hasWorkers : {true, false}) {
    // Without a pool no worker helps, and the calling thread must do all the pieces itself.
    JobLoop loop(hasWorkers);
    for (size_t count : {size_t(0), size_t(1), size_t(5000)}) {
      std::vector<int> done(count);
      // No lock is needed, as each index belongs to one piece. A piece done twice would leave a 2
      // and fail the count.
      RunSideBySide(loop.Jobs, count, [&](size_t i) { ++done[i]; });
      EXPECT_EQ(std::ranges::count(done, 1), long(count));
    }
  }
}

// --- Everything at once

TEST(Jobs, RepeatExactlyUnderTheVirtualClock) {
  auto play = [] {
    JobLoop loop;
    // Has to follow the JobLoop, whose constructor resets the clock.
    Engine::Time::UseVirtualClock(0.05f);
    std::vector<int> results;
    auto ask = [&] {
      for (int i = 0; i < 200; i++) {
        // The number is drawn on a worker, so repeating it means that it can't depend on which
        // worker comes first.
        loop.Jobs.Compute(
            WorkClass::Terrain, [] { return RandomManager::NextInt(); }, [&](int value) { results.push_back(value); });
        auto report = [&results, i] {
          for (int j = 0; j < 3; j++) InvokeInMainThread([&results, value = i * 3 + j] { results.push_back(value); });
        };
        loop.Jobs.AddTask(report, i % 2 ? Priority::Low : Priority::High);
      }
    };
    for (int i = 0; i < 3; i++) {
      loop.Frames.Post(ask);
      loop.Run();
    }
    // Answers from the third round need one more frame to reach the main thread.
    loop.Run();
    return results;
  };
  std::vector<int> first = play();
  // 3 rounds of 200 turns with one random number and three reports each make 3 * 200 * 4 = 2400.
  // No Finish is called, so the frames themselves must wait for the workers.
  EXPECT_EQ(first.size(), 2400u);
  EXPECT_EQ(first, play());
}

TEST(Jobs, AreWaitedFor) {
  JobLoop loop;
  Journal journal;
  std::binary_semaphore gate(0);
  loop.Jobs.AddTask(
      [&] {
        gate.acquire();
        ScheduleToMainThread([&] { journal.Add("work"); });
      },
      Priority::Low);
  loop.Jobs.WaitForTasksCompletion([&] { journal.Add("completion"); });
  // The job is held at the gate, so the completion must not come however many frames pass.
  loop.Run(3);
  EXPECT_EQ(journal.Take(), "");
  gate.release();
  ASSERT_TRUE(loop.Finish());
  loop.Run(2);
  // Work that the job sent to the main thread also counts as unfinished, so it comes before the
  // completion.
  EXPECT_EQ(journal.Take(), "work completion");

  Signal<> applicationClosed;
  loop.Jobs.OnServiceLocatorCreated(applicationClosed);
  // Closing the application stops the jobs and ends the subscription, so the signal has no
  // listener left.
  applicationClosed.Fire();
  EXPECT_EQ(applicationClosed.Count(), 0);
  loop.Jobs.WaitForTasksCompletion([&] { journal.Add("never while stopped"); });
  loop.Run(5);
  EXPECT_EQ(journal.Take(), "");
}

// Every job runs at most once, none that was not cancelled or dropped is lost, and what jobs hold is let go.
TEST(Jobs, SurviveCancelsAndRestarts) {
  constexpr int JOBS = 100000, RESTART_EVERY = 25000;
  // Each job holds a share of this, so its count at the end shows whether any job was kept.
  auto held = std::make_shared<int>(0);
  std::vector<std::atomic<char>> runs(JOBS);
  // Marks jobs that are allowed not to have run, because they were cancelled or dropped by a stop.
  std::vector<char> mayMiss(JOBS);
  std::atomic<int> applied = 0;
  {
    JobLoop loop;
    std::mt19937 random(1);
    std::vector<std::pair<int, JobRef>> refs;
    constexpr Priority LANES[] = {Priority::ExtraHigh, Priority::High,    Priority::Medium,    Priority::Spawn,
                                  Priority::Low,       Priority::Caching, Priority::Undefined, Priority::MainThread};
    for (int i = 0; i < JOBS; i++) {
      auto work = [&runs, held, i] { runs[i]++; };
      JobRef ref;
      if (i % 4 == 0)
        ref = loop.Jobs.Compute({WorkClass(random() % 5), int(random() % 1000), 0}, work, [&] { applied++; });
      else
        ref = loop.Jobs.AddTask(work, LANES[random() % 8]);
      if (random() % 4 == 0) refs.emplace_back(i, std::move(ref));
      if (refs.size() > 50) {
        auto& [job, old] = refs[random() % refs.size()];
        old.Cancel();
        // The mark is set whether or not the cancel came in time, as both outcomes are allowed. It
        // must come before the swap, which can put another job behind this reference.
        mayMiss[job] = true;
        // Drops a random reference without cancelling its job, so some jobs go on with nobody
        // holding them.
        std::swap(refs.back(), refs[random() % refs.size()]);
        refs.pop_back();
      }
      if (i % 500 == 0) {
        loop.Jobs.SetFocus(int(random() % 1000), 0);
        loop.Run();
      }
      if (i % RESTART_EVERY == RESTART_EVERY - 1) {
        // Stops come after jobs 24999, 49999, 74999 and 99999. The second and fourth first let
        // everything finish, while the other two meet jobs that still wait.
        if (i / RESTART_EVERY % 2) {
          ASSERT_TRUE(loop.Finish());
        }
        loop.Jobs.StopPool();  // drops the jobs that wait
        // What hasn't run by now may have been dropped. A marked job may still run later, but not
        // twice.
        for (int j = 0; j <= i; j++) mayMiss[j] |= runs[j] == 0;
        EXPECT_EQ(loop.Jobs.GetTaskCount(Priority::Undefined), 0);
        loop.Jobs.StarPool();
      }
    }
    ASSERT_TRUE(loop.Finish());
  }
  for (int i = 0; i < JOBS; i++) ASSERT_TRUE(runs[i] == 1 || (runs[i] == 0 && mayMiss[i])) << i << ": " << int(runs[i]);
  EXPECT_GT(applied, 0);
  // The loop and the references are gone with the block above, so only this test's own share may
  // be left.
  EXPECT_EQ(held.use_count(), 1);
}

}  // namespace
}  // namespace Qel::Core
