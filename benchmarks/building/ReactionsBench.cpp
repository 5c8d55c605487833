// How long the rules of building take for a changed block that concerns none of its neighbours.
#include <benchmark/benchmark.h>

#include "building/BuildManagerBase.h"
#include "shell/EventManager.h"
#include "tests/support/TestWorld.h"

namespace Qel::Quarvo {
namespace {

void ReactToNothing(benchmark::State& state) {
  TestWorld land;
  EventManager events;
  land.Services.Set().EventManager = &events;
  BuildManagerBase rules(land.Services);
  land.Services.Set().GeneralBuildManager = &rules;
  land.Services.InjectedGame.Fire();
  const Vector3i place(3, TestWorld::GROUND + 5, 3);
  land.Set(place, BlockData(ItemId::Stone, 0));
  land.Settle();
  const BlockChangedData change(
      BlockChangedDataItem(land.World.GetBlockDataPosition(place), BlockDatas::DirtBlock, BlockData(ItemId::Stone, 0)));
  for (auto _ : state) land.World.BlockChanged.Fire(change);
}
BENCHMARK(ReactToNothing);

}  // namespace
}  // namespace Qel::Quarvo
