/*
 * Tests helpers built on the job system: actors, a queue that runs one action after the other, a
 * condition asked repeatedly, and locks with a timeout. Where jobs are needed, a test makes a
 * JobLoop first, since the helpers find the job system without being given it, and then calls
 * Finish to run frames until no job is left. Semaphores hold an action in the middle so that the
 * state of the queue can be checked.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <semaphore>
#include <string>
#include <thread>

#include "core/extras/Actor.h"
#include "core/extras/AsyncLogic.h"
#include "core/extras/ThreadPool2.h"
#include "core/jobs/LockExtensions.h"
#include "tests/core/JobLoop.h"
#include "tests/support/ExpectedLog.h"

namespace Qel::Core {
namespace {

struct Message {
  char Text = ' ';
  bool IsPoisonPill = false;
};

// Handlers are registered in Begin and not in the constructor, so a test can send messages before
// anyone handles them.
struct Scribe : BaseQuarvoActor<Message>, IActorMessageHandler<Message> {
  Scribe() : BaseQuarvoActor(Priority::Low) {}
  void Begin() { RegisterHandler(*this); }
  void HandleMessage(Message& message) override { Text += message.Text; }
  std::string Text;
};

TEST(Actor, HandlesItsMessagesUntilItIsKilled) {
  JobLoop loop;
  Scribe scribe;
  scribe.Tell({'a'});  // waits for a handler
  ASSERT_TRUE(loop.Finish());
  EXPECT_EQ(scribe.Text, "");
  scribe.Begin();
  for (char c : {'b', 'c'}) scribe.Tell({c});
  // The pill adds no letter of its own, and the 'd' sent after it is never handled.
  scribe.Tell({' ', true});
  scribe.Tell({'d'});
  ASSERT_TRUE(loop.Finish());
  EXPECT_EQ(scribe.Text, "abc");
}

TEST(ThreadPool2, RunsOneActionAfterTheOther) {
  JobLoop loop;
  std::string text;
  ThreadPool2 queue;
  std::binary_semaphore gate(0);
  // This action blocks the queue. The loop below waits until it has been taken out, so the later
  // counts see only what still waits.
  queue.AddAction([&] { gate.acquire(); });
  while (queue.GetTaskCount() > 0) std::this_thread::yield();
  queue.AddAction({[&] { text += "a"; }, [&] { text += " done "; }});
  // An important action goes ahead of those that wait, but not ahead of the one that runs.
  queue.AddImportantAction([&] { text += "!"; });
  EXPECT_THROW(queue.AddAction({}), std::invalid_argument);
  EXPECT_EQ(queue.GetTasks().size(), 2u);
  gate.release();
  ASSERT_TRUE(loop.Finish());
  EXPECT_EQ(text, "!a done ");
  EXPECT_EQ(queue.QueueCount(), 1) << "the last one";
  EXPECT_FALSE(queue.IsBusy());

  queue.Stop();
  // A stopped queue keeps what is added afterwards and counts as busy. Start then runs it, which
  // is where the "b" comes from.
  queue.AddAction([&] { text += "b"; });
  ASSERT_TRUE(loop.Finish());
  EXPECT_TRUE(queue.IsBusy());
  queue.Start();
  Testing::ExpectedLog failure("broken");
  // The exception is logged and goes no further, and the queue comes to rest as after any other
  // action.
  queue.AddAction([] { throw std::runtime_error("broken"); });
  ASSERT_TRUE(loop.Finish());
  EXPECT_EQ(text, "!a done b");
  EXPECT_FALSE(queue.IsBusy());
}

TEST(ThreadPool2, JoinWaitsForTheActionThatRuns) {
  JobLoop loop;
  ThreadPool2 queue;
  std::binary_semaphore started(0);
  std::atomic<bool> hasEnded = false;
  queue.AddAction([&] {
    started.release();
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    hasEnded = true;
  });
  // The first action must be running before Stop, because Stop drops those that still wait.
  started.acquire();
  queue.AddAction([] { FAIL() << "dropped by Stop"; });
  queue.Stop();
  queue.Join();
  // The short sleep in the action would leave this false if Join came back early.
  EXPECT_TRUE(hasEnded);
  EXPECT_FALSE(queue.IsBusy());
  ASSERT_TRUE(loop.Finish());
}

// Each action is added right after the one before has counted, when the queue is about to find
// nothing more to do. Many rounds are needed to hit that moment, and the deadline makes a lost
// action fail the test instead of hanging it.
TEST(ThreadPool2, LosesNoActionThatComesWhileItFallsAsleep) {
  JobLoop loop;
  ThreadPool2 queue;
  std::atomic<int> done = 0;
  for (int i = 1; i <= 20000; ++i) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
    queue.AddAction([&] { ++done; });
    while (done < i && std::chrono::steady_clock::now() < end) std::this_thread::yield();
    ASSERT_EQ(done, i);
  }
  ASSERT_TRUE(loop.Finish());
}

TEST(ThreadPool2, RestsAfterEachAction) {
  using Clock = std::chrono::steady_clock;
  constexpr std::chrono::milliseconds SLEEP(20);
  JobLoop loop;
  ThreadPool2 queue("Slow", Priority::Caching, SLEEP);
  Clock::time_point first, second;
  queue.AddAction([&] { first = Clock::now(); });
  queue.AddAction([&] { second = Clock::now(); });
  ASSERT_TRUE(loop.Finish());
  // The pause follows the action, so the second can't begin sooner than that after the first.
  EXPECT_GE(second - first, SLEEP);
}

TEST(ThreadPool2, AbortLeavesOutTheCompletion) {
  JobLoop loop;
  std::string text;
  ThreadPool2 queue;
  std::binary_semaphore started(0), gate(0);
  queue.AddAction({[&] { started.release(), gate.acquire(); }, [&] { text += "completed "; }});
  started.acquire();
  queue.AddAction([&] { text += "dropped "; });
  EXPECT_TRUE(queue.InputPresent());
  // The running action may finish, but its completion is left out, and the waiting one is dropped.
  // After Start completions are called again.
  queue.Abort();
  gate.release();
  ASSERT_TRUE(loop.Finish());
  EXPECT_EQ(text, "");
  EXPECT_FALSE(queue.InputPresent());
  queue.Start();
  queue.AddAction({[] {}, [&] { text += "completed"; }});
  ASSERT_TRUE(loop.Finish());
  EXPECT_EQ(text, "completed");
}

TEST(AsyncLogic, TellsOnceWhenItsConditionHolds) {
  JobLoop loop;
  AsyncLogic logic;
  int asked = 0, told = 0;
  Engine::Subscription done = logic.Completed.Subscribe([&] { told++; });
  // The condition fails twice and holds on the third call, after which it isn't asked again.
  logic.Start(0.001f, 0.001f, [&] { return ++asked == 3; });
  EXPECT_TRUE(loop.RunUntil([&] { return told > 0; }));
  EXPECT_EQ(asked, 3);
}

TEST(DebugQel, ColoursLinesByCategory) {
  using enum DebugQel::LogCategory;
  EXPECT_EQ(DebugQel::CreateColorMessage("x", RESTApi), "x");
  DebugQel::EnableColors = true;
  const std::string line = DebugQel::CreateColorMessage("x", RESTApi);
  EXPECT_TRUE(line.starts_with("<color=#0000FF>") && line.ends_with(":RESTApi</color>=> x")) << line;
  // Categories combine as bits, and the line names each one that is set.
  const auto both = DebugQel::LogCategory(int(Any) | int(Multiplayer));
  EXPECT_TRUE(DebugQel::CreateColorMessage("", both).ends_with(":Any, Multiplayer</color>=> "));
  // The switch is static, so it would otherwise colour the lines of later tests.
  DebugQel::EnableColors = false;
}

TEST(LockExtensions, GiveUpInTime) {
  DebugQel::SetLevel(DebugQel::LogLevel::All);
  std::recursive_mutex lock;
  std::string text;
  auto run = [&] {
    return TryLockAndRun(
        lock, [&] { text += "run "; }, [&] { text += "fail "; }, 1);
  };
  lock.lock();
  EXPECT_TRUE(run());  // the same thread may take the lock again
  Testing::ExpectedLog tooLate("TryLockAndRun failed! Timeout: 1"), failure("broken");
  // A recursive mutex lets its owner in again, so only another thread can run into the timeout.
  std::thread([&] {
    EXPECT_FALSE(run());
    EXPECT_THROW(TimedLock(lock, std::chrono::milliseconds(1)), LockTimeoutException);
  }).join();
  lock.unlock();
  EXPECT_EQ(text, "run fail ");
  // The exception ends up in the log, not with the caller.
  LockAndRun(lock, [] { throw std::runtime_error("broken"); });
  EXPECT_TRUE(lock.try_lock());
  lock.unlock();
}

}  // namespace
}  // namespace Qel::Core
