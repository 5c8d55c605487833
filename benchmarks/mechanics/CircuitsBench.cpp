// What circuits take of a tick: at rest, under stress, a carpet of wires, a column that comes and goes.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>

#include "mechanics/circuits/RedstoneManager.h"
#include "mechanics/circuits/RedstoneSet.h"
#include "tests/support/TestWorld.h"

namespace Qel::Quarvo {
namespace {

using KitloCore::Direction;

// A test world with circuits on its floor. Put counts x and z from the corner at FIRST and places
// blocks one above the floor.
struct Yard {
  static constexpr int FLOOR = TestWorld::GROUND, FIRST = -80, SIDE = 160;  // with land around it

  Yard() { Land.World.SetIsWorldBuilded(true); }

  void Put(int x, int z, BlockData block) {
    Land.World.GetBlockDataPosition({FIRST + x, FLOOR + 1, FIRST + z}).SetBlock(block, false, true);
  }
  void Put(int x, int z, ItemId id) { Put(x, z, BlockData(id, 0)); }

  // A switch, a carpet of 2 x 6 wires, an inverter, 4 wires, a delay and a lamp.
  void BuildMachines(int count) {
    for (int i = 0; i < count; ++i) {
      // Machines stand 3 apart in rows of 53, and rows are 16 apart. Number 499 is at x = 22 * 3 =
      // 66, z = 9 * 16 = 144. A machine is 2 wide and 15 long, so 530 of them fit into SIDE.
      const int x = i % 53 * 3, z = i / 53 * 16;
      Switches.push_back({FIRST + x, FLOOR + 1, FIRST + z});
      Put(x, z, BlockData(ItemId::Lever, 0).WithOverlay(Direction::Down));
      for (int step = 1; step <= 6; ++step) {
        Put(x, z + step, ItemId::Redstone);
        Put(x + 1, z + step, ItemId::Redstone);
      }
      Put(x, z + 7, ItemId::Stone);
      Put(x, z + 8, BlockData(ItemId::Redstone_Torch_active, 0).WithOverlay(Direction::South));
      for (int step = 9; step <= 12; ++step) Put(x, z + step, ItemId::Redstone);
      Put(x, z + 13, BlockData(ItemId::Redstone_Repeater_inactive, 0).WithFace(Direction::South));
      Put(x, z + 14, ItemId::Inactive_Redstone_Lamp);
    }
    Rest();
  }
  void Rest() {
    // 80 game ticks, for the signals of freshly placed parts to run through the delays and settle
    // before anything is timed.
    for (int i = 0; i < 40; ++i) Tick();
  }
  void Tick() {  // two game ticks, with the handlers of changed blocks
    Land.Clock.Tick(), Land.Clock.Tick();
    // The changes are handled on both sides of the circuits: first those that are already waiting,
    // so that the circuits work on the current state, then those the circuits have made.
    Land.World.RunChanges();
    Circuits.RunTick();
    Land.World.RunChanges();
  }

  // Must stay above Circuits, which is built from its services and has to go before it.
  TestWorld Land{6};
  RedstoneManager Circuits{Land.Services};
  std::vector<Vector3i> Switches;
};

void CircuitsAtRest(benchmark::State& state) {
  Yard yard;
  yard.BuildMachines(500);
  state.counters["parts"] = yard.Circuits.Engine().Parts().Count();
  for (auto _ : state) yard.Tick();
}
BENCHMARK(CircuitsAtRest)->Unit(benchmark::kMicrosecond);

void CircuitsUnderStress(benchmark::State& state) {  // argument 1: times the handlers of changed blocks, too
  Yard yard;
  yard.BuildMachines(500);
  std::mt19937 dice(3);
  int64_t changed = 0;
  struct Counter {
    int64_t& Count;
    void Hear(const BlockChangedData& changes) { Count += changes.Count(); }
  } counter{changed};
  // Declared after the yard and the counter, so it is destroyed before both of the things it
  // refers to.
  Core::Subscriptions listening;
  listening.Add<&Counter::Hear>(yard.Land.World.BlockChanged, &counter);
  for (auto _ : state) {
    state.PauseTiming();
    // Taking the first 75 after shuffling gives 75 different switches, so none is turned back
    // within the same pass.
    std::ranges::shuffle(yard.Switches, dice);
    for (size_t i = 0; i < 75; ++i) {
      const RedstoneComponent* lever = yard.Circuits.GetRedstone(DimensionType::Upper, yard.Switches[i]);
      // A lever that is on gets 0 and one that is off gets 15, so each call is a real change.
      yard.Circuits.Activate(DimensionType::Upper, yard.Switches[i], lever->IsActive() ? 0 : 15);
    }
    yard.Land.Clock.Tick(), yard.Land.Clock.Tick();
    yard.Land.World.RunChanges();
    state.ResumeTiming();
    yard.Circuits.RunTick();
    if (state.range(0) == 0) state.PauseTiming();
    yard.Land.World.RunChanges();
    // The timer has to run again when the pass ends, as the next one begins by pausing it.
    if (state.range(0) == 0) state.ResumeTiming();
  }
  state.counters["changes"] = double(changed) / double(state.iterations());
}
BENCHMARK(CircuitsUnderStress)->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

void SwitchOnACarpet(benchmark::State& state) {
  Yard yard;
  for (int x = 0; x < 32; ++x)
    for (int z = 0; z < 32; ++z) yard.Put(x, z, ItemId::Redstone);
  yard.Put(16, 16, BlockData(ItemId::Lever, 0).WithOverlay(Direction::Down));
  yard.Rest();
  uint8_t power = 0;
  for (auto _ : state) {
    // Alternates between 15 and 0, so each pass either powers the carpet or cuts it off. This call
    // is timed along with the tick.
    yard.Circuits.Activate(DimensionType::Upper, {Yard::FIRST + 16, Yard::FLOOR + 1, Yard::FIRST + 16}, power ^= 15);
    state.PauseTiming();
    yard.Land.Clock.Tick(), yard.Land.Clock.Tick();
    yard.Land.World.RunChanges();
    state.ResumeTiming();
    yard.Circuits.RunTick();
  }
}
BENCHMARK(SwitchOnACarpet)->Unit(benchmark::kMicrosecond);

// Fills one column with 1000 parts, then registers and removes them over and over. The corner must
// be a multiple of 16, since x and z also serve as places within the column.
void ColumnComesAndGoes(benchmark::State& state, Vector3i corner) {
  Yard yard;
  std::vector<uint16_t> cells;
  for (int i = 0; i < 1000; ++i) {
    // Layers of 256 parts, three blocks apart so that they do not touch. Part 999 is at x = 7, z =
    // 62 % 16 = 14 and 3 * 3 = 9 above the first layer. Those with x = 0 are repeaters, the others
    // wires.
    const int x = i % 16, z = i / 16 % 16, y = Yard::FLOOR + 1 + i / 256 * 3;
    yard.Land.World.GetBlockDataPosition(corner + Vector3i(x, y, z))
        .SetBlock(i % 16 == 0 ? BlockData(ItemId::Redstone_Repeater_inactive, 0).WithFace(Direction::South)
                              : BlockData(ItemId::Redstone, 0),
                  false, false);
    // Packs a place into 16 bits, with y on top, then x, then z: y = 20, x = 7, z = 14 gives 5120
    // + 112 + 14 = 5246. The loop runs through x fastest, so the list still has to be sorted.
    cells.push_back(uint16_t(y * 256 + x * 16 + z));
  }
  std::ranges::sort(cells);
  Chunk& chunk = *yard.Land.World.GetChunk({corner.x, corner.z, DimensionType::Upper});
  for (auto _ : state) {
    yard.Circuits.AddChunkToRedstone(chunk, cells);
    yard.Land.Clock.Tick(), yard.Land.Clock.Tick();
    yard.Circuits.RunTick();
    // The column is only declared gone: the chunk and its blocks stay, so the next pass can add
    // the same parts. That is also why the pivots are cleared by hand.
    yard.Land.World.ChunkDisposed.Raise(chunk);
    chunk.RedstoneComponentPivots.clear();
  }
}
void ColumnOfPartsComesAndGoes(benchmark::State& state) { ColumnComesAndGoes(state, {}); }
BENCHMARK(ColumnOfPartsComesAndGoes)->Unit(benchmark::kMicrosecond);
void ColumnOfPartsAtTheBorder(benchmark::State& state) { ColumnComesAndGoes(state, {96, 0, 0}); }
BENCHMARK(ColumnOfPartsAtTheBorder)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace Qel::Quarvo
