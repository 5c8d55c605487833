// What chests, hoppers, furnaces and the like take of a tick: in a home, and by the thousand.
#include <benchmark/benchmark.h>

#include "items/ItemSet.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/containers/Hopper.h"
#include "mechanics/recipes/CraftManager.h"
#include "mechanics/stations/BrewingStand.h"
#include "mechanics/stations/Campfire.h"
#include "mechanics/stations/Cauldron.h"
#include "mechanics/stations/Furnace.h"
#include "mechanics/tiles/TileEntityKinds.h"
#include "persistence/columns/ColumnRecords.h"
#include "tests/support/TestWorld.h"
#include "world/tiles/TileEntityManager.h"
#include "world/tiles/TileEntityRecord.h"

namespace Qel::Quarvo {
namespace {

using KitloCore::Direction;

// A test world with the managers of tile entities, and helpers that place a block together with
// its entity. Hub is built on Land's world and therefore has to be declared after it.
struct Works {
  Works() {
    ItemSet::Init(&RegisterRecipes);
    AddTileEntityManagers(Hub, Land.Services);
    Land.Services.Set().TileEntityManager = &Hub;
  }

  // The next free place. Places fill layer after layer, so that they do not touch one another.
  Vector3i Next() {
    // 40 x 40 places a layer, 2 blocks apart, and 4 blocks between layers, since a hopper also
    // takes the block above and the one below. Place 1700 is x = -32 + 20 * 2 = 8, y = 10 + 4 =
    // 14, z = -32 + 2 * 2 = -28.
    const Vector3i place(-32 + _count % 40 * 2, 10 + _count / 1600 * 4, -32 + _count / 40 % 40 * 2);
    ++_count;
    return place;
  }
  template <class T>
  T& Add(Vector3i place, ItemId kind, Direction face = Direction::South) {
    static_cast<IWorld&>(Land.World).SetBlock(place, BlockData(kind, 0).WithFace(face), false);
    Hub.RegisterTileEntity(DimensionType::Upper, kind, place, "");
    // The entity can be fetched only once it is registered. The cast to a reference throws
    // std::bad_cast if the kind does not belong to T, so a wrong pair stops the run instead of
    // going unnoticed.
    return dynamic_cast<T&>(*Hub.GetTileEntityManager(kind)->GetEntity(DimensionType::Upper, place));
  }
  void AddFurnace() {
    auto& furnace = Add<Furnace>(Next(), ItemId::Furnace);
    furnace.PushIngredient(ItemSet::GetItemClone(ItemId::Iron_Ore, 0, 64), 64);
    furnace.PushFuel(ItemSet::GetItemClone(ItemId::Coal, 0, 64), 64);
  }
  // When blocked, the lower chest is full from the start, so the hopper finds goods above but no
  // room for them below.
  void AddHopper(bool isBlocked) {  // from one chest into another
    const Vector3i place = Next();
    auto& above = Add<Chest>(place + Vector3i(0, 1, 0), ItemId::Chest);
    auto& below = Add<Chest>(place - Vector3i(0, 1, 0), ItemId::Chest, Direction::North);
    const ItemPtr dirt = ItemSet::GetItemClone(ItemId::Dirt, 0, 64);
    for (int slot = 0; slot < Chest::SLOTS; ++slot) {
      above.AddByIndex(dirt, 64, slot, false);
      if (isBlocked) below.AddByIndex(dirt, 64, slot, false);
    }
    Add<Hopper>(place, ItemId::Hopper, Direction::Down);
  }
  void Tick() { Land.Clock.Tick(); }

  TestWorld Land;
  TileEntityManager Hub{Land.World};

 private:
  int _count = 0;
};

// A home at rest as far as its hoppers go: all 20 are blocked. With the two chests of each hopper
// there are 60 + 60 + 10 + 500 = 630 entities, most of them torches.
void HomeTick(benchmark::State& state) {
  Works home;
  for (int i = 0; i < 60; ++i) home.Add<Chest>(home.Next(), ItemId::Chest);
  for (int i = 0; i < 20; ++i) home.AddHopper(true);
  for (int i = 0; i < 10; ++i) home.AddFurnace();
  for (int i = 0; i < 500; ++i) home.Add<ITileEntity>(home.Next(), ItemId::Torch);
  home.Land.Frame(20);
  for (auto _ : state) home.Tick();
}
BENCHMARK(HomeTick)->Unit(benchmark::kMicrosecond);

// The opposite of the home: hoppers with room below them, furnaces with ore and coal, stands,
// cauldrons and campfires that have all been given something. The 1800 places go beyond the 1600
// of the first layer.
void WorksTick(benchmark::State& state) {
  Works works;
  for (int i = 0; i < 1000; ++i) works.AddHopper(false);
  for (int i = 0; i < 500; ++i) works.AddFurnace();
  for (int i = 0; i < 100; ++i) {
    auto& stand = works.Add<BrewingStand>(works.Next(), ItemId::Brewing_stand);
    stand.AddBottle(BrewingStand::Left, ItemSet::GetItemClone(ItemId::Potion, 0));
    stand.AddIngredient(ItemSet::GetItemClone(ItemId::Nether_Wart_Item, 0), 1);
    works.Add<Cauldron>(works.Next(), ItemId::Cauldron).AddLiquid(Cauldron::DEFAULT_WATER_COLOR, true);
    bool isHandled;
    works.Add<Campfire>(works.Next(), ItemId::Campfire).Use(*ItemSet::GetItem(ItemId::Raw_Beef, 0), isHandled);
  }
  works.Land.Frame(20);
  for (auto _ : state) works.Tick();
}
// The ticks use up the goods, so their number is fixed. Otherwise a faster machine would run more
// of them and measure a later, emptier stage.
BENCHMARK(WorksTick)->Unit(benchmark::kMicrosecond)->Iterations(1000);

void WorksHearOfChanges(benchmark::State& state) {
  Works works;
  for (int i = 0; i < 1000; ++i) works.AddHopper(false);
  for (int i = 0; i < 100; ++i) works.Add<Campfire>(works.Next(), ItemId::Campfire);
  works.Land.Frame(20);
  BlockChangedData changes;
  for (int i = 0; i < 1000; ++i)
    changes.Add({works.Land.World.GetBlockDataPosition({i % 32, 7 + i / 256, i / 32 % 32}), BlockDatas::DirtBlock});
  for (auto _ : state) works.Land.World.BlockChanged.Fire(changes);
}
BENCHMARK(WorksHearOfChanges)->Unit(benchmark::kMicrosecond);

void FullChests(benchmark::State& state, bool load) {
  Works works;
  const ItemPtr dirt = ItemSet::GetItemClone(ItemId::Dirt, 0, 64);
  for (int i = 0; i < 100; ++i) {
    // Next would spread the chests over many columns, but here all of them must be in column 0, 0,
    // the one that is saved. Chest 99 is at x = 6, y = 10, z = 4 * 2 = 8, and no coordinate
    // exceeds 14.
    auto& chest = works.Add<Chest>({i % 8 * 2, 8 + i / 64 * 2, i / 8 % 8 * 2}, ItemId::Chest);
    for (int slot = 0; slot < Chest::SLOTS; ++slot) chest.AddByIndex(dirt, 64, slot, false);
  }
  const Chunk2i column(0, 0, DimensionType::Upper);
  std::vector<TileEntityRecord> records;
  // Loading replays these records in each pass; saving replaces them.
  works.Hub.Save(column, records);
  for (auto _ : state) {
    if (load) {
      state.PauseTiming();
      // The chests of the setup or of the pass before are still registered and have to go first,
      // outside the measured time.
      works.Hub.UnregisterTileEntitiesOnChunk(column);
      state.ResumeTiming();
      works.Hub.StartLoading();
      for (const TileEntityRecord& record : records) works.Hub.Load(DimensionType::Upper, record);
      works.Hub.FinishLoading(column);
    } else {
      // Keeps the vector's memory, so saving is not charged for growing it anew.
      records.clear();
      works.Hub.Save(column, records);
    }
  }
}
BENCHMARK_CAPTURE(FullChests, Load, true)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(FullChests, Save, false)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace Qel::Quarvo
