/*
 * Drives the chunk state machine through a table of seven requests against seven starting states,
 * and separately records what it tells its listeners. Each table case takes a fresh machine,
 * brings it to the starting state by real requests, sends the request under test and compares the
 * state that follows. A refused request shows in the table as the starting state repeated.
 */
#include "world/ChunkState.h"

#include <gtest/gtest.h>

namespace Qel::Quarvo {
namespace {

using enum ChunkStateType;

TEST(ChunkStateTest, EveryRequestInEveryState) {
  struct Request {
    const char* Name;
    void (ChunkStateMachine::*Call)();
    ChunkStateType Next[8];  // from Destroyed, Cached, IsDisposing, Inited, Filled, ReadyToLight, HasLight, Rendered
  };
  using M = ChunkStateMachine;
  // The entries must follow the order of the enum's values, because the starting state is the
  // index. The walk ends at HasLight, so a row may leave out its eighth entry.
  constexpr Request REQUESTS[] = {
      {"inited", &M::OnChunkInited, {Inited, Inited, Inited, Inited, Inited, Inited, Inited, Inited}},
      {"filled", &M::OnChunkFilled, {Destroyed, Cached, IsDisposing, Filled, Filled, Filled, ReadyToLight}},
      {"ready",
       &M::OnChunkReadyToLight,
       {Destroyed, Cached, IsDisposing, Inited, ReadyToLight, ReadyToLight, ReadyToLight}},
      {"lit", &M::OnLightCalculated, {Destroyed, Cached, IsDisposing, Inited, HasLight, HasLight, HasLight}},
      {"leaving",
       &M::OnStartPuttingToCache,
       {IsDisposing, IsDisposing, IsDisposing, IsDisposing, IsDisposing, IsDisposing, IsDisposing}},
      {"cached", &M::OnPutToPool, {Cached, Cached, Cached, Cached, Cached, Cached, Cached}},
      {"destroyed", &M::OnDestroyed, {Destroyed, Destroyed, Destroyed, Destroyed, Destroyed, Destroyed, Destroyed}},
  };
  void (M::*const road[])() = {&M::OnChunkInited, &M::OnChunkFilled, &M::OnChunkReadyToLight, &M::OnLightCalculated};
  for (const Request& request : REQUESTS)
    for (int from = 0; from <= int(HasLight); ++from) {
      M machine;
      if (from == int(Destroyed)) machine.OnDestroyed();
      if (from == int(IsDisposing)) machine.OnStartPuttingToCache();
      // A new machine is Cached, so that state needs no request, and the loop does nothing for
      // states below Inited. For ReadyToLight it sends inited, filled and ready, in this order.
      for (int step = int(Inited); step <= from; ++step) (machine.*road[step - int(Inited)])();
      ASSERT_EQ(int(machine.State()), from);
      (machine.*request.Call)();
      EXPECT_EQ(machine.State(), request.Next[from]) << request.Name << " in " << NameOf(ChunkStateType(from));
    }
}

TEST(ChunkStateTest, TellsEveryEntryAlsoOfTheSameState) {
  ChunkStateMachine machine;
  machine.IsDebug = true;
  std::string heard;
  auto token = machine.ChunkStateChanged.Subscribe(
      [&](ChunkStateType from, ChunkStateType to) { heard += ToString(from) + ">" + ToString(to) + " "; });
  machine.OnChunkInited();
  machine.OnChunkInited();
  machine.OnLightCalculated();  // refused: it is not ready for light
  // Cached appears as the state that was left but not in StateHistory, which holds only entered
  // states. The refused request leaves a trace in neither.
  EXPECT_EQ(heard, "Cached>Inited Inited>Inited ");
  EXPECT_EQ(machine.StateHistory, (std::vector{Inited, Inited}));
  EXPECT_EQ(machine.ToString(), "[State: Inited IsDebug: True]");
}

}  // namespace
}  // namespace Qel::Quarvo
