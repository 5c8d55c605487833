/*
 * Checks whom a signal calls, in which order, and what happens when handlers change or fail during
 * a call. Each `Listener` adds its letter to the fixture's `Journal`, so the text left by `Fire()`
 * is the order of calls. The last test leaves the journal alone and lets one thread fire while
 * another subscribes and unsubscribes.
 */
#include "core/signals/Signal.h"

#include <gtest/gtest.h>
#include <malloc.h>

#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include "core/DebugQel.h"
#include "tests/support/ExpectedLog.h"

namespace Qel::Core {
namespace {

struct Listener {
  std::string& Journal;
  char Name;
  Signal<int>* Source = nullptr;
  Listener* Victim = nullptr;

  void Hear(int) {
    Journal += Name;
    if (Victim) Source->Unsubscribe(Victim->Handler());
  }
  void Fail(int) { throw std::runtime_error("broken"); }
  void Count() { Journal += Name; }
  // Builds a new delegate each time; Unsubscribe() still finds the subscribed one, because
  // delegates of the same method and object count as equal.
  Engine::Delegate<int> Handler() { return Engine::Delegate<int>::Bind<&Listener::Hear>(this); }
};

struct SignalTest : testing::Test {
  std::string Journal;
  // The listeners keep a reference to `Journal`, so it has to be declared before them.
  Listener A{Journal, 'a'}, B{Journal, 'b'}, C{Journal, 'c'}, D{Journal, 'd'};
  Signal<int> Changed{2};

  std::string Fire() {
    Changed.Fire(1);
    return std::exchange(Journal, {});
  }
};

TEST_F(SignalTest, CallsInOrderOfSlotsAndReusesFreedOnes) {
  for (Listener* listener : {&A, &B, &C, &B}) Changed.Subscribe(listener->Handler());
  EXPECT_EQ(Fire(), "abcb");
  EXPECT_EQ(Changed.Capacity(), 4);
  Changed.Unsubscribe(B.Handler());  // the first of the two
  EXPECT_EQ(Fire(), "acb");
  Changed.Unsubscribe(A.Handler());
  Changed.Subscribe(D.Handler());
  // The slots freed were B's (second) and then A's (first). They are filled in that same order: D
  // takes the second and A the first, hence "adcb".
  Changed.Subscribe(A.Handler());
  EXPECT_EQ(Fire(), "adcb");
  Changed.Unsubscribe(B.Handler());
  Changed.Unsubscribe(B.Handler());  // an unknown handler
  Changed.Subscribe({});
  EXPECT_EQ(Changed.Count(), 3);
  Changed.Clear();
  EXPECT_FALSE(Changed.WasCalled());
  Changed.Subscribe(C.Handler());
  EXPECT_EQ(Fire(), "c");
}

TEST_F(SignalTest, ListenersThatComeAndGoTakeNoMemory) {
  for (Listener* listener : {&A, &B, &C}) Changed.Subscribe(listener->Handler());
  for (Listener* listener : {&A, &B}) Changed.Unsubscribe(listener->Handler());
  auto memory = [] {
    const struct mallinfo2 heap = mallinfo2();
    return heap.uordblks + heap.hblkhd;
  };
  const size_t before = memory();
  for (int i = 0; i < 100000; ++i) {
    Changed.Subscribe(D.Handler());
    Changed.Unsubscribe(D.Handler());
  }
  // A single byte kept per round would add 100000, far above the margin of 10000.
  EXPECT_LT(memory(), before + 10000);
}

TEST_F(SignalTest, SparesAHandlerThatWasJustRemoved) {
  A.Source = &Changed;
  A.Victim = &B;
  for (Listener* listener : {&A, &B, &C}) Changed.Subscribe(listener->Handler());
  // A removes B before its turn in the same round, so B must not be called any more.
  EXPECT_EQ(Fire(), "ac");
}

TEST_F(SignalTest, StopsAtAThrowingHandlerUnlessGuarded) {
  Changed.Subscribe(A.Handler());
  Changed.Subscribe(Engine::Delegate<int>::Bind<&Listener::Fail>(&B));
  Changed.Subscribe(C.Handler());
  // The exception leaves Fire() before C's turn. FireGuarded() keeps it inside and goes on to C.
  EXPECT_THROW(Changed.Fire(1), std::runtime_error);
  EXPECT_EQ(std::exchange(Journal, {}), "a");
  DebugQel::SetLevel(DebugQel::LogLevel::All);
  Testing::ExpectedLog failure("broken");
  Changed.FireGuarded(1);
  EXPECT_EQ(Journal, "ac");
}

TEST_F(SignalTest, BufferedTellsLateSubscribers) {
  BufferedSignal ready;
  auto handler = [](Listener& l) { return Engine::Delegate<>::Bind<&Listener::Count>(&l); };
  ready.Subscribe(handler(A));
  EXPECT_EQ(Journal, "");
  ready.Fire();
  ready.Fire();
  // B is called once on subscribing, although the signal has fired twice. After the reset C hears
  // nothing.
  ready.Subscribe(handler(B));
  EXPECT_EQ(Journal, "aab");
  ready.ResetSignalState();
  ready.Subscribe(handler(C));
  EXPECT_EQ(Journal, "aab");
}

TEST_F(SignalTest, MayChangeWhileOtherThreadsFire) {
  struct Sum {
    std::atomic<int> Value = 0;
    void Add(int value) { Value += value; }
  };
  // Sized once and never grown: the delegates hold the addresses of the elements. It also outlives
  // the firing thread, which may still be inside a handler that is being removed.
  std::vector<Sum> sums(64);
  std::atomic<bool> isOver = false;
  std::thread firing([&] {
    while (!isOver) Changed.Fire(1);
  });
  for (int round = 0; round < 200; round++) {
    for (Sum& sum : sums) Changed.Subscribe(Engine::Delegate<int>::Bind<&Sum::Add>(&sum));
    for (Sum& sum : sums) Changed.Unsubscribe(Engine::Delegate<int>::Bind<&Sum::Add>(&sum));
  }
  isOver = true;
  firing.join();
  EXPECT_EQ(Changed.Count(), 0);
}

}  // namespace
}  // namespace Qel::Core
