#include <gtest/gtest.h>

#include <semaphore>
#include <string>

#include "core/extras/Actor.h"
#include "core/extras/AsyncLogic.h"
#include "core/extras/ThreadPool2.h"
#include "core/jobs/LockExtensions.h"
#include "tests/core/JobLoop.h"
#include "tests/support/ExpectedLog.h"

namespace Qel::Core {
namespace {

struct Message {
  char Text;
  bool IsPoisonPill = false;
};

TEST(Extras, HandleOneThingAfterTheOther) {
  JobLoop loop;
  std::string text;
  Actor<Message> actor(Priority::Low, [&](Message& message) { text += message.Text; });
  for (char c : {'a', 'b', 'c'}) actor.Tell({c});
  actor.Tell({' ', true});
  actor.Tell({'d'});
  ASSERT_TRUE(loop.Finish());
  EXPECT_EQ(text, "abc");

  ThreadPool2 queue;
  std::binary_semaphore gate(0);
  queue.AddAction([&] { gate.acquire(); });
  while (queue.GetTaskCount() > 0) std::this_thread::yield();
  queue.AddAction([&] { text += "e"; });
  queue.AddImportantAction([&] { text += "!"; });
  EXPECT_THROW(queue.AddAction({}), std::invalid_argument);
  gate.release();
  ASSERT_TRUE(loop.Finish());
  EXPECT_EQ(text, "abc!e");

  AsyncLogic logic;
  int asked = 0;
  Engine::Subscription done = logic.Completed.Subscribe([&] { text += "."; });
  logic.Start(0.001f, 0.001f, [&] { return ++asked == 3; });
  EXPECT_TRUE(loop.RunUntil([&] { return text == "abc!e."; }));
  EXPECT_EQ(asked, 3);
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
  std::thread([&] { EXPECT_FALSE(run()); }).join();
  lock.unlock();
  EXPECT_EQ(text, "run fail ");
  LockAndRun(lock, [] { throw std::runtime_error("broken"); });
  EXPECT_TRUE(lock.try_lock());
  lock.unlock();
}

}  // namespace
}  // namespace Qel::Core
