// Reading cells costs what reading an array costs; an edit with its light and news stays far below a frame.
#include <benchmark/benchmark.h>

#include <algorithm>

#include "engine/base/Random.h"
#include "tests/support/TestWorld.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo {
namespace {

constexpr int READS = 4096;

// Places as movement and rays ask for them: near one another, in all directions.
const std::vector<Vector3i>& Places() {
  // Walked once and then kept, so making the places costs the loops nothing after the first call.
  // The fixed seed gives the benchmarks that use it the same walk, which makes their times
  // comparable.
  static const std::vector<Vector3i> places = [] {
    std::vector<Vector3i> walk;
    Engine::Random random(1);
    Vector3i p(3, 20, 3);
    for (int i = 0; i < READS; ++i) {
      p += Vector3i::Directions6[random.Next(6)];
      // The walk stays within 80 by 80 columns and 128 layers. A step over the border is taken
      // back, so a place can come twice in a row.
      p = {std::clamp(p.x, -32, 47), std::clamp(p.y, 0, 127), std::clamp(p.z, -32, 47)};
      walk.push_back(p);
    }
    return walk;
  }();
  return places;
}

void ReadArray(benchmark::State& state) {
  std::vector<BlockData> cells(Chunk::BLOCKS_COUNT, BlockDatas::DirtBlock);
  for (auto _ : state) {
    uint64_t sum = 0;
    // The mask folds a place into one chunk, also below zero: -1 & 15 is 15, and -32 & 15 is 0.
    for (Vector3i p : Places()) sum += cells[size_t(Native::CellIndex(p.x & 15, p.y, p.z & 15))].Bits();
    // Without a use of the sum the compiler could drop the whole loop.
    benchmark::DoNotOptimize(sum);
  }
  state.SetItemsProcessed(state.iterations() * READS);
}
BENCHMARK(ReadArray);

void ReadChunk(benchmark::State& state) {
  TestWorld world;
  // The chunk is fetched once, outside the loop, so this leaves out the search for a chunk that
  // ReadWorld may need for each place.
  const Chunk& chunk = *world.World.GetChunk(Vector2i(0, 0));
  for (auto _ : state) {
    uint64_t sum = 0;
    for (Vector3i p : Places()) sum += chunk.GetBlockUnsafe(Native::CellIndex(p.x & 15, p.y, p.z & 15)).Bits();
    benchmark::DoNotOptimize(sum);
  }
  state.SetItemsProcessed(state.iterations() * READS);
}
BENCHMARK(ReadChunk);

void ReadWorld(benchmark::State& state) {
  TestWorld world;
  const IWorld& blocks = world.World;
  for (auto _ : state) {
    uint64_t sum = 0;
    for (Vector3i p : Places()) sum += blocks.GetBlock(p).Bits();
    benchmark::DoNotOptimize(sum);
  }
  state.SetItemsProcessed(state.iterations() * READS);
}
BENCHMARK(ReadWorld);

void WalkWithCursor(benchmark::State& state) {
  TestWorld world;
  for (auto _ : state) {
    uint64_t sum = 0;
    // The cursor is made anew in each iteration, so its making is part of the measured time.
    VoxelPtr ptr(world.World, {-32, 20, 3});
    for (int i = 0; i < 79; ++i, ptr.GoRight()) sum += ptr.BlockData().Bits();
    benchmark::DoNotOptimize(sum);
  }
  state.SetItemsProcessed(state.iterations() * 79);
}
BENCHMARK(WalkWithCursor);

// A torch is placed and taken away: cell, heights, light, news and mesh requests.
void TorchInACave(benchmark::State& state) {
  // The cave is air from y 21 to 27, with dirt from 28 to 60 above it, so the torch at y 22 has a
  // roof.
  TestWorld world(2, [](Vector3i p) {
    const bool isCave = p.y > 20 && p.y < 28;
    return p.y > 60 || isCave ? BlockDatas::AirBlock : BlockDatas::DirtBlock;
  });
  bool isLit = false;
  for (auto _ : state) {
    // The flag flips each time: the first iteration places the torch, the second removes it, and
    // the result is a mean of both.
    world.Set({8, 22, 8}, (isLit = !isLit) ? BlockData(ItemId::Torch, 0) : BlockDatas::AirBlock);
    world.World.RunChanges();
    world.Meshes.Finish();
    // Cleared so that requests do not pile up from one iteration to the next.
    world.Meshes.Requests.clear();
  }
}
BENCHMARK(TorchInACave)->Unit(benchmark::kMicrosecond);

// The loop edits nothing, so this shows what the two calls cost on their own.
void FrameWithNothingToDo(benchmark::State& state) {
  TestWorld world(10);
  for (auto _ : state) {
    world.World.RunChanges();
    world.World.RunLate();
  }
}
BENCHMARK(FrameWithNothingToDo);

}  // namespace
}  // namespace Qel::Quarvo
