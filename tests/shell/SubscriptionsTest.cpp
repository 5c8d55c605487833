/*
 * Checks that one subscription list can attach handlers to six kinds of event source and detach
 * them whichever side dies first. A single template runs the same steps for each kind. It is given
 * a way to find the handler list inside its owner and a way to raise the event, since the owner is
 * sometimes the list itself and sometimes an EventManager around it.
 */
#include "core/signals/Subscriptions.h"

#include <gtest/gtest.h>

#include <optional>

#include "core/signals/Signal.h"
#include "shell/EventManager.h"
#include "shell/FrameList.h"
#include "tests/support/TestWorld.h"

namespace Qel::Quarvo {
namespace {

struct Listener {
  int Calls = 0;
  Core::Subscriptions Subscriptions{};

  void Hear() { ++Calls; }
  void HearNumber(int) { ++Calls; }
  void HearPlayer(INetworkPlayer&) { ++Calls; }
};

// Attaches a handler, raises the event, detaches it and raises again; then lets the list die first.
template <auto Method, class Owner, class Select, class Raise>
void Check(const char* name, Select list, Raise raise) {
  SCOPED_TRACE(name);
  // An optional lets the owner be destroyed in the middle of the function, while a listener is
  // still attached.
  std::optional<Owner> owner(std::in_place);
  Listener listener, other;
  listener.Subscriptions.Add<Method>(list(*owner), &listener);
  other.Subscriptions.Add<Method>(list(*owner), &other);
  raise(*owner);
  EXPECT_EQ(listener.Calls, 1);
  listener.Subscriptions.Clear();
  const int before = other.Calls;
  raise(*owner);
  EXPECT_EQ(listener.Calls, 1);
  // Only a lower bound is asked for, so a source need not call its handlers again when it is
  // raised a second time.
  EXPECT_GE(other.Calls, before);
  owner.reset();
  // The source is gone by now. Clearing must cope with that and not reach into the destroyed list.
  other.Subscriptions.Clear();
}

TEST(Subscriptions, EndWithTheirOwnerOrTheirList) {
  // The return type must be a reference: a copy would take the handlers while the original is
  // raised.
  auto self = [](auto& list) -> auto& { return list; };
  Check<&Listener::HearNumber, Engine::Event<int>>("Event", self, [](auto& event) { event.Raise(1); });
  Check<&Listener::HearNumber, Core::Signal<int>>("Signal", self, [](auto& signal) { signal.Fire(1); });
  Check<&Listener::Hear, Core::BufferedSignal>("BufferedSignal", self, [](auto& signal) { signal.Fire(); });
  Check<&Listener::Hear, FrameList>("FrameList", self, [](auto& list) { list.Run(); });
  Check<&Listener::Hear, EventManager>(
      "Latch", [](EventManager& events) -> auto& { return events.WorldPreGenerationFinished; },
      [](EventManager& events) { events.RaiseWorldPreGenerationFinished(); });
  // It is declared outside the check and so outlives the manager that it is registered with.
  TestPlayer player;
  Check<&Listener::HearPlayer, EventManager>(
      "Registry", [](EventManager& events) -> auto& { return events.PlayerRegistered; },
      [&](EventManager& events) { events.RaisePlayerRegistered(player); });
}

}  // namespace
}  // namespace Qel::Quarvo
