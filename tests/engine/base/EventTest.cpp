/*
 * Exercises Event with handlers that write to a log or a counter, so that the text or number shows
 * who was called and in what order. Handlers come in two ways: Add takes a Delegate that Remove
 * finds again by equality, and Subscribe returns a Subscription whose end detaches the handler.
 * The harder cases change or destroy the event from inside Raise and use it from several threads.
 */
#include "engine/base/Event.h"

#include <gtest/gtest.h>

#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

namespace Qel::Engine {
namespace {

struct Listener {
  std::string* Log;
  char Name;
  void Hear(int value) { *Log += Name + std::to_string(value); }
  // Delegates bound to the same object and method compare equal, which is what lets Remove find
  // one through a fresh copy.
  Delegate<int> Call() { return Delegate<int>::Bind<&Listener::Hear>(this); }
};

TEST(Event, CallsInOrderAndRemovesTheLastEqualHandler) {
  std::string log;
  Listener a{&log, 'a'}, b{&log, 'b'};
  Event<int> event;
  event.Remove(a.Call());
  event.Raise(0);
  event.Add(a.Call());
  event.Add(b.Call());
  event.Add(a.Call());
  // An empty delegate is not kept, so Raise never calls it.
  event.Add({});
  event.Raise(1);
  EXPECT_EQ(log, "a1b1a1");
  // Takes away the later a. Had the first gone, the log would go on with b2a2.
  event.Remove(a.Call());
  event.Raise(2);
  EXPECT_EQ(log, "a1b1a1a2b2");
  event.Clear();
  event.Raise(3);
  EXPECT_EQ(log, "a1b1a1a2b2");
  EXPECT_TRUE(event.IsEmpty());
}

TEST(Event, HandlersMayChangeAndDestroyTheEventWhileItIsRaised) {
  std::string log;
  auto event = std::make_unique<Event<int>>();
  Listener late{&log, 'l'}, removed{&log, 'r'};
  int depth = 0;
  Subscription first = event->Subscribe([&](int) {
    // The outer Raise has not reached this handler yet, and must not call it any more.
    event->Remove(removed.Call());
    event->Add(late.Call());  // waits for the next Raise
    if (++depth == 1) event->Raise(7);
  });
  event->Add(removed.Call());
  event->Raise(1);
  EXPECT_EQ(log, "l7") << "only the inner call sees the handler added before it";

  log.clear();
  // The new handler is added before the old subscription is let go, so it comes after the two late
  // ones.
  first = event->Subscribe([&](int) {
    // The handler ends both the event and its own subscription while it runs; its captures must
    // stay valid until it returns, as log is used afterwards.
    event.reset();
    first = {};
    log += "gone";
  });
  event->Raise(2);
  EXPECT_EQ(log, "l2l2gone");
}

TEST(Event, SubscriptionsDetachAndReleaseWhatTheyHold) {
  auto held = std::make_shared<int>(0);
  std::optional<Event<>> event(std::in_place);
  Subscription moved;
  {
    Subscription gone = event->Subscribe([held] { *held += 100; });
    moved = event->Subscribe([held] { ++*held; });
  }
  event->Raise();
  EXPECT_EQ(*held, 1);
  // One reference is the test's own, the other lies in the handler of moved; that of gone went
  // with its block.
  EXPECT_EQ(held.use_count(), 2);
  event.reset();
  moved.Detach();  // outlives the event
  EXPECT_EQ(held.use_count(), 1);
}

TEST(Event, AnExceptionEndsTheRaise) {
  int later = 0;
  Event<> event;
  Subscription a = event.Subscribe([] { throw std::runtime_error("no"); });
  Subscription b = event.Subscribe([&] { ++later; });
  EXPECT_THROW(event.Raise(), std::runtime_error);
  EXPECT_EQ(later, 0);
}

TEST(Event, ManyThreadsAddRemoveAndRaise) {
  std::atomic<int> calls{0};
  struct Counter {
    std::atomic<int>& Calls;
    void Count() { ++Calls; }
  } counter{calls};
  Event<> event;
  event.Add(Delegate<>::Bind<&Counter::Count>(&counter));
  std::vector<std::thread> threads;
  for (int t = 0; t < 4; ++t)
    threads.emplace_back([&] {
      for (int i = 0; i < 2000; ++i) {
        Subscription own = event.Subscribe([&] { ++calls; });
        event.Raise();
      }
    });
  for (std::thread& thread : threads) thread.join();
  // Each Raise calls at least the shared counter and the thread's own handler, which makes 16000.
  // Handlers of other threads may add to that, so there is no upper limit.
  EXPECT_GE(calls, 4 * 2000 * 2);
  EXPECT_EQ(event.Count(), 1u);
}

}  // namespace
}  // namespace Qel::Engine
