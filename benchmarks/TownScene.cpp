/*
 * Builds a town on flat land and either measures it or leaves it open to play in. RunTown fills in
 * the options and picks the routine: with a picture ShowTown, without one MeasureTown. Both create
 * a Town, wait until it has heard that the prefabs are loaded, switch off the usual populating,
 * and only then build. MeasureTown adds one load after another without removing the earlier ones,
 * so each printed line includes those before it.
 */
#include "benchmarks/TownScene.h"

#include <cstdio>

#include "app/CommandLine.h"
#include "app/FrameTimes.h"
#include "benchmarks/FlightScene.h"
#include "benchmarks/memory/Allocations.h"
#include "core/signals/Subscriptions.h"
#include "engine/frame/Time.h"
#include "entities/Entity.h"
#include "entities/views/PrefabManager.h"
#include "items/ItemSet.h"
#include "mechanics/fixtures/Door.h"
#include "player/ClientPlayerController.h"
#include "player/stats/IPlayerStats.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/records/EntityData.h"
#include "world/BlockChangedData.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr int TOWN_FLOOR = 6;                                 // over the grass of flat land
constexpr int HOUSES_IN_ROW = 10, HOUSE_ROWS = 6, PLOT = 11;  // houses, and blocks from one to the next
constexpr int HOUSE_WIDTH = 7, WALLS_HIGH = 3;                // of a house
constexpr int VILLAGERS = 100, FOOD = 500, ZOMBIES = 30;
constexpr double TOWN_MEASURED = 20;  // s each time

// Houses are numbered along x, ten to a row, with the rows going along z. House 37 is at x = (7 -
// 5) * 11 = 22 and z = 8 + 3 * 11 = 41; the division must come before the multiplication to drop
// the rest.
Vector3i Corner(int house) {
  return {(house % HOUSES_IN_ROW - HOUSES_IN_ROW / 2) * PLOT, TOWN_FLOOR, 8 + house / HOUSES_IN_ROW * PLOT};
}

class Town {
 public:
  explicit Town(IServiceLocator& services) : _services(services) {
    _subscriptions.Add<&Town::OnKindsLoaded>(services.PrefabManager()->LoadCompleted, this);
  }
  bool IsReady() const { return _isReady; }

  void Build() {
    for (int house = 0; house < HOUSES_IN_ROW * HOUSE_ROWS; ++house) {
      EvolvedBlocks blocks;
      const Vector3i corner = Corner(house);
      for (int x = 0; x < HOUSE_WIDTH; ++x)
        for (int z = 0; z < HOUSE_WIDTH; ++z)
          for (int y = 0; y <= WALLS_HIGH; ++y) {
            // The door leaves a gap two blocks high in the middle of the front wall, which is 7
            // wide.
            const bool isWall = x == 0 || z == 0 || x == HOUSE_WIDTH - 1 || z == HOUSE_WIDTH - 1,
                       isDoor = x == 3 && z == 0 && y < 2;
            // Gives each wall two windows, at 2 and 4. The corners have even x and z too, but
            // there both are 0 or 6, which are equal modulo 6, and so they stay stone.
            const bool isWindow = y == 1 && isWall && x % 2 == 0 && z % 2 == 0 && x % 6 != z % 6;
            // The top layer is a full roof, not only a rim. Below it nothing is set inside the
            // walls, so what the land has there remains.
            if (y == WALLS_HIGH)
              Set(blocks, corner + Vector3i(x, y, z), ItemId::Wooden_Planks);
            else if (isWall && !isDoor)
              Set(blocks, corner + Vector3i(x, y, z), isWindow ? ItemId::Glass : ItemId::Cobblestone);
          }
      for (int x = 0; x < HOUSE_WIDTH; ++x) {  // a strip of field behind the house
        // The soil lies one block below the floor level of the house, at z + 8, and the carrots
        // stand on it. The next row of houses begins at z + 11.
        Set(blocks, corner + Vector3i(x, -1, HOUSE_WIDTH + 1), ItemId::Farmland);
        Set(blocks, corner + Vector3i(x, 0, HOUSE_WIDTH + 1), ItemId::Carrot_Block, uint8_t(x % 2 == 0 ? 7 : 3));
      }
      // The house goes into the world before its door, which is constructed from the place as the
      // world then has it.
      _services.World()->UpdateBlockWithRender(blocks, true, true);
      const Vector3i door = corner + Vector3i(3, 0, 0);
      const BlockDataPosition place = _services.World()->GetBlockDataPosition(door);
      // Construct may return nothing; the house then keeps an open doorway.
      if (const auto block = DoorManager::Construct(place, {0, 0, 1}, ItemId::Wooden_door, 0, _services))
        DoorManager::Build(*block, place, _services, false);
      _services.TileEntityManager()->GetDoor<Door>(_services.World()->CurrentDimension(), door);
    }
  }

  // Goes through twelve successive kinds from Farmer on, so these ids must stay together in
  // EntityId. Villagers stand two blocks before the front wall, at x + 1 to x + 5. Above 60 the
  // places and kinds repeat: villager 65 comes where villager 5 did.
  void Settle(int count) {
    for (int i = 0; i < count; ++i)
      Spawn(EntityId(int(EntityId::Farmer) + i % 12),
            Corner(i % (HOUSES_IN_ROW * HOUSE_ROWS)) + Vector3i(1 + i % 5, 0, -2));
  }
  void Invade() {
    // Every second house gets one, in the gap beside its wall. With 30 zombies the last is house
    // 58; more would go beyond the 60 houses.
    for (int i = 0; i < ZOMBIES; ++i) Spawn(EntityId::Zombie, Corner(i * 2) + Vector3i(-2, 0, 3));
  }
  void Scatter() {
    // Each fifth item is bread, 100 of the 500, and the rest cobblestone. They lie in the three
    // rows before the front walls, where the villagers are put.
    for (int i = 0; i < FOOD; ++i) {
      const Vector3i place = Corner(i % (HOUSES_IN_ROW * HOUSE_ROWS)) + Vector3i(i % 7, 0, -1 - i % 3);
      _services.DropManager()->DropItem(_services.World()->CurrentDimension(), place,
                                        ItemSet::GetItemClone(i % 5 == 0 ? ItemId::Bread : ItemId::Cobblestone, 0));
    }
  }

 private:
  void OnKindsLoaded() { _isReady = true; }

  // Only adds to the batch; Build hands it to the world. A place without a chunk is skipped, as it
  // is in Spawn.
  void Set(EvolvedBlocks& blocks, Vector3i place, ItemId id, uint8_t variant = 0) {
    const BlockDataPosition cell = _services.World()->GetBlockDataPosition(place);
    if (cell.Chunk)
      IWorld::AddUpdatedBlock(blocks, BlockChangedData(BlockChangedDataItem(cell, BlockData(id, variant))));
  }
  void Spawn(EntityId id, Vector3i place) {
    EntityData data;
    data.Id = id;
    data.Pos = place;
    if (Chunk* chunk = _services.World()->GetChunk(place))
      _services.EntityLifeCycleSystem()->SpawnEntity(*chunk, data, EntitySpawnPolicy::OnlySpawnDisableChecks,
                                                     EntitySpawnRules::None);
  }

  IServiceLocator& _services;
  bool _isReady = false;
  Core::Subscriptions _subscriptions;
};

Engine::Routine Measure(const char* when, ClientPlayerController& player, FrameTimes& times) {
  // Three seconds let the last change settle before the counts begin.
  co_await Engine::Seconds(3);
  times.Clear();
  const uint64_t before = Allocations();
  int frames = 0;
  // The loop goes frame by frame to count the frames, by which the requests for memory are
  // divided.
  for (const double end = Engine::Time::Now() + TOWN_MEASURED; Engine::Time::Now() < end; ++frames) {
    if (player.PlayerStats()) player.PlayerStats()->ReadHealth(20);
    co_await Engine::NextFrame();
  }
  // The "at most" is the value at 0.99, so the slowest hundredth of the ticks does not show in it.
  std::printf("%-12s %3d creatures: tick %.3f ms, %.3f at most; %.1f requests for memory a frame\n", when,
              int(IServiceLocator::Instance->EntityLifeCycleSystem()->GetEntities().size()),
              double(times.GameTick(0.5f)), double(times.GameTick(0.99f)),
              double(Allocations() - before) / std::max(frames, 1));
}

Engine::Routine MeasureTown(ClientPlayerController& player, FrameTimes& times) {
  IServiceLocator& services = *IServiceLocator::Instance;
  Town town(services);
  auto isReady = [&town] { return town.IsReady(); };
  co_await Engine::Until(isReady);
  services.EntityLifeCycleSystem()->DisablePopulateWorld();
  town.Build();
  co_await Measure("empty", player, times);
  town.Settle(VILLAGERS);
  town.Scatter();
  co_await Measure("by day", player, times);
  // Integer division drops the time of day, and the day itself is kept: 28,000 becomes 24,000 +
  // 14,000 = 38,000.
  services.VantorEvents()->SetTime(services.VantorEvents()->Time() / 24000 * 24000 + 14000);
  co_await Measure("by night", player, times);
  town.Invade();
  co_await Measure("with zombies", player, times);
}

// A town to play in, with emeralds and other goods to trade in the backpack.
Engine::Routine ShowTown(ClientPlayerController& player) {
  Town town(*IServiceLocator::Instance);
  auto isReady = [&town] { return town.IsReady(); };
  co_await Engine::Until(isReady);
  IServiceLocator::Instance->EntityLifeCycleSystem()->DisablePopulateWorld();
  town.Build();
  town.Settle(VILLAGERS / 4);
  for (const ItemId id : {ItemId::Emerald, ItemId::Wheat, ItemId::Coal, ItemId::String, ItemId::Paper, ItemId::Book})
    if (player.Backpack()) player.Backpack()->Add(ItemSet::GetItemClone(id, 0), 64, true);
  // The town is a local of this routine, so the wait also keeps it alive, for an hour.
  co_await Engine::Seconds(3600);
}

}  // namespace

int RunTown(const CommandLine& line) {
  CommandLine town = line;
  // Taken by value into the lambda below, which then needs nothing from this function's options.
  const bool isWatched = line.Application.Picture != Engine::ApplicationOptions::Output::None;
  town.World.IsFlat = true;
  town.World.IsSurvival = true;
  // Time, start and render distance are only defaults and give way to the command line, where a
  // render distance of 0 counts as not given. Flat land and survival are forced.
  if (!town.World.Time) town.World.Time = 4000;
  if (!town.World.Start) town.World.Start = WorldChoice::Pose{{0, 7.6f, 0}, 0, 5};
  if (town.RenderDistance == 0) town.RenderDistance = 11;
  return PlayWorld(town, [isWatched](ClientPlayerController& player, FrameTimes& times) {
    return isWatched ? ShowTown(player) : MeasureTown(player, times);
  });
}

}  // namespace Qel::Quarvo
