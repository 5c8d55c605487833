// Ways of 30 blocks over ordinary land: what asking costs the main thread, and finding one, or none, a worker.
#include <benchmark/benchmark.h>

#include <cmath>

#include "benchmarks/native/Ground.h"
#include "engine/base/Random.h"
#include "entities/ai/paths/LeePathfinder.h"
#include "tests/support/TestWorld.h"

namespace Qel::Quarvo {
namespace {

constexpr int APART = 30, RADIUS = 6;

// A test world cut from the ground, with 64 ways over it. The seed is fixed, so the ways do not
// differ from run to run and the results can be compared.
struct Land {
  TestWorld World{RADIUS, [](Vector3i p) {
                    // The test world has its origin in the middle, but the ground counts from a
                    // corner: half its columns times 16 blocks is the shift between them.
                    constexpr int MIDDLE = Native::Ground::SIZE / 2 * 16;
                    return Native::Ground::Get().Cell(p.x + MIDDLE, p.y, p.z + MIDDLE);
                  }};
  std::vector<PathfindingSettings> Ways;  // none of them is a straight walk

  Land() {
    Engine::Random random(2);
    while (Ways.size() < 64) {
      PathfindingSettings way{.Start = Stand(random.Next(-48, 49), random.Next(-48, 49))};
      const float turn = random.NextFloat() * 2 * Engine::PI;
      way.End = Stand(way.Start.x + int(APART * std::cos(turn)), way.Start.z + int(APART * std::sin(turn)));
      way.Height = 2;
      way.MaxAllowedPenalty = 1;
      // An empty path is dropped as well, so each way that is kept can be walked.
      if (LeePathfinder::CalculatePath(way, PathGround(World.World, way)).size() > 2) Ways.push_back(way);
    }
  }

  // Gives the place right above the highest block of the column at x and z.
  Vector3i Stand(int x, int z) {
    const BlockDataPosition place = World.World.GetBlockDataPosition({x, 0, z});
    return {x, place.Chunk->GetHeight(place.InChunkPos.x, place.InChunkPos.z) + 1, z};
  }
  void Raise(Vector3i place, BlockData block) {
    for (int i = 0; i < 30; ++i) World.Set(place + Vector3i::Up * i, block);
  }
};

void AskForRoute(benchmark::State& state) {
  Land land;
  // Each search is destroyed at the end of its pass, so the time covers giving it up as well as
  // asking. Nothing waits for a result.
  for (auto _ : state)
    for (const PathfindingSettings& way : land.Ways)
      PathSearch search = Pathfinder::CalculatePathAsync(way, land.World.World, [](const Pathfinder::Path&) {});
  state.SetItemsProcessed(state.iterations() * int64_t(land.Ways.size()));
}
BENCHMARK(AskForRoute)->Unit(benchmark::kMicrosecond);

// `exists` 0: no way leads to the goal, since it stands on a pillar, and the search goes everywhere else.
void FindRoute(benchmark::State& state) {
  Land land;
  std::vector<PathGround> grounds;
  for (const PathfindingSettings& way : land.Ways) {
    // The pillar stands only while the ground of this way is made. It is replaced by air right
    // after, or it would also turn up in the grounds of the ways that follow.
    if (!state.range(0)) land.Raise(way.End, BlockDatas::CobblestoneBlock);
    grounds.emplace_back(land.World.World, way);
    if (!state.range(0)) land.Raise(way.End, BlockDatas::AirBlock);
  }
  size_t cells = 0;
  for (auto _ : state) {
    // Starts again from zero in each pass, so the counter is the mean length of a path in one pass
    // and does not grow with the iterations.
    cells = 0;
    for (size_t i = 0; i < grounds.size(); ++i) cells += LeePathfinder::CalculatePath(land.Ways[i], grounds[i]).size();
  }
  state.counters["steps"] = double(cells) / double(grounds.size());
  state.SetItemsProcessed(state.iterations() * int64_t(grounds.size()));
}
BENCHMARK(FindRoute)->ArgName("exists")->Arg(1)->Arg(0)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace Qel::Quarvo
