/*
 * Fills a running world with creatures and prints what they cost in tick and frame time, and for
 * plain counts also in requests for memory. The three Run functions hand a routine to PlayWorld,
 * which runs it frame by frame inside the real game. Each routine first stops the world from
 * adding creatures of its own and removes those present, then lets PopulateAround place a crowd.
 * The FrameTimes are cleared after that, so that the work of placing stays out of the figures.
 */
#include "benchmarks/CreaturesScene.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

#include "app/AutoPlay.h"
#include "app/CommandLine.h"
#include "app/Program.h"
#include "benchmarks/FlightScene.h"
#include "benchmarks/memory/Allocations.h"
#include "engine/frame/Time.h"
#include "entities/Entity.h"
#include "player/ClientPlayerController.h"
#include "player/stats/IPlayerStats.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/records/EntityData.h"
#include "simulation/DayNightTimeManager.h"
#include "world/BlockChangedData.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr int COUNT = 100;
constexpr double MEASURED = 20;              // s each time
constexpr float CLOSEST = 4, FARTHEST = 40;  // blocks

// The counts come by value because the routine outlives the lambda that starts it: a reference to
// that list would dangle once the routine is resumed.
Engine::Routine MeasureCounts(ClientPlayerController& player, FrameTimes& times, std::vector<int> counts) {
  IEntityLifeCycleSystem& life = *IServiceLocator::Instance->EntityLifeCycleSystem();
  life.DisablePopulateWorld();
  life.DisposeAllEntities();
  std::printf("creatures  tick ms: median  p99  frame ms: median  p99  requests for memory a frame\n");
  for (int count : counts) {
    // Chosen anew for each count, as the time of day moves on during the measurement.
    const EntityId kind = IServiceLocator::Instance->DayNightTime()->IsNight() ? EntityId::Zombie : EntityId::Cow;
    // From here on count is the number that really came, and the row shows that one. A crowd above
    // COUNT may spread to 100 blocks instead of 40.
    if (count > 0)
      count = PopulateAround(player.CurrentPosWorld(), kind, count, CLOSEST, count > COUNT ? 100 : FARTHEST);
    co_await Engine::Seconds(2);
    times.Clear();
    const uint64_t before = Allocations();
    int frames = 0;
    for (const double end = Engine::Time::Now() + MEASURED; Engine::Time::Now() < end; ++frames)
      co_await Engine::NextFrame();
    // The max keeps the division valid even if not one frame has passed.
    const double requests = double(Allocations() - before) / std::max(frames, 1);
    std::printf("%9d  %15.3f  %5.3f  %16.3f  %5.3f  %29.2f\n", count, double(times.GameTick(0.5f)),
                double(times.GameTick(0.99f)), double(times.WholeFrame(0.5f)), double(times.WholeFrame(0.99f)),
                requests);
  }
}

// Walls with gaps all around the player, and a closed pen.
constexpr int HORDE_PEN = 24, PEN_SIZE = 5, WALLS = 36;  // blocks from where he starts

void BuildWalls(Vector3i start) {
  IWorld& world = *IServiceLocator::Instance->World();
  EvolvedBlocks walls;
  // Stacks two blocks on top of a column, or none where no chunk is loaded. The & 15 gives the
  // place within the chunk for negative coordinates too: -1 becomes 15.
  auto build = [&](int x, int z) {
    Vector3i place = start + Vector3i(x, z);
    const Chunk* chunk = world.GetChunk(place);
    if (!chunk) return;
    place.y = chunk->GetHeight(place.x & 15, place.z & 15) + 1;
    for (int up = 0; up < 2; ++up, ++place.y)
      IWorld::AddUpdatedBlock(walls, BlockChangedData(BlockChangedDataItem(world.GetBlockDataPosition(place),
                                                                           BlockData(ItemId::Stone, 0))));
  };
  // Walls stand every 6 blocks. The x / 2 shifts the gaps by 3 from wall to wall: at x = 0 they
  // are at z = 0 and 9, at x = 6 at z = -3 and 6, so no straight way leads through. The second
  // condition leaves the pen free of walls.
  for (int x = -WALLS; x <= WALLS; x += 6)
    for (int z = -WALLS; z <= WALLS; ++z)
      if ((z + x / 2) % 9 != 0 && std::max(std::abs(x - HORDE_PEN), std::abs(z)) > PEN_SIZE) build(x, z);
  // The corners come up twice, but at the same height, since the world does not change until the
  // whole batch is applied below.
  for (int i = -PEN_SIZE; i <= PEN_SIZE; ++i)
    for (int side : {-PEN_SIZE, PEN_SIZE}) build(HORDE_PEN + i, side), build(HORDE_PEN + side, i);
  world.UpdateBlockWithRender(walls, true, true);
}

// A player who runs in rounds, a hundred zombies after him, a hundred cows in a pen, and three hundred that graze.
Engine::Routine MeasureHorde(ClientPlayerController& player, FrameTimes& times) {
  // A round takes 2 * pi * 12 / 5.6, about 13.5 s.
  constexpr float RADIUS = 12, SPEED = 5.6f;  // blocks, blocks a second
  IEntityLifeCycleSystem& life = *IServiceLocator::Instance->EntityLifeCycleSystem();
  life.DisablePopulateWorld();
  life.DisposeAllEntities();
  const Vector3i start = player.CurrentPosWorld();
  BuildWalls(start);
  // The first pass, without creatures, gives the figures to compare the crowd with.
  for (bool isCrowded : {false, true}) {
    if (isCrowded) {
      PopulateAround(start, EntityId::Zombie, COUNT, 4, 20);
      // One block less than the pen's half width keeps the cows inside its walls.
      PopulateAround(start + Vector3i(HORDE_PEN, 0), EntityId::Cow, COUNT, 0, PEN_SIZE - 1);
      PopulateAround(start, EntityId::Cow, COUNT * 3, 40, 100);
    }
    const double begin = Engine::Time::Now();
    // The first two seconds are thrown away frame by frame, which leaves MEASURED seconds in the
    // figures.
    for (double now = 0; now < MEASURED + 2; now = Engine::Time::Now() - begin) {
      if (now < 2) times.Clear();
      // The angle follows from the time passed, not from the last frame, so the run is equally
      // fast at any frame rate.
      const float angle = float(now) * SPEED / RADIUS;
      player.CarryEyesTo({float(start.x) + RADIUS * std::sin(angle), float(start.y) + 1.6f,
                          float(start.z) + RADIUS * std::cos(angle)});
      player.PlayerStats()->ReadHealth(20);  // the player must not die
      co_await Engine::NextFrame();
      if (!IServiceLocator::Instance->GameInjected()) co_return;
    }
    std::printf("%3d creatures: tick %.3f ms, %.3f at most; frame %.3f ms, %.3f at most\n",
                int(life.GetEntities().size()), double(times.GameTick(0.5f)), double(times.GameTick(0.99f)),
                double(times.WholeFrame(0.5f)), double(times.WholeFrame(0.99f)));
  }
}

}  // namespace

int PopulateAround(Vector3i center, EntityId kind, int wanted, float closest, float farthest) {
  const IServiceLocator& game = *IServiceLocator::Instance;
  int count = 0;
  for (int i = 0; i < wanted * 3 && count < wanted; ++i) {
    // Turning by 2.4 radians, about 137.5 degrees, each time keeps neighbours apart, and the root
    // stops them from crowding at the centre. With 100 wanted between 4 and 40 blocks, try 75 of
    // 300 has share 0.25 and lands 4 + 36 * 0.5 = 22 blocks away. If every try succeeds, the
    // spiral ends near 25 blocks, short of the farthest.
    const float share = float(i) / float(wanted * 3), angle = float(i) * 2.4f;
    const float away = closest + (farthest - closest) * std::sqrt(share);
    EntityData data;
    data.Id = kind;
    data.Pos = center + Vector3i(away * std::sin(angle), 0.0f, away * std::cos(angle));
    Chunk* chunk = game.World()->GetChunk(data.Pos);
    if (!chunk) continue;
    data.Pos.y = chunk->GetHeight(data.Pos.x & 15, data.Pos.z & 15) + 1;
    data.Rotation = float(i * 137 % 360);
    // A place under liquid uses up a try, as one without a chunk does; three tries for each
    // creature wanted leave room for that.
    if (chunk->GetLiquidHeight(data.Pos.x & 15, data.Pos.z & 15) >= data.Pos.y) continue;
    count += game.EntityLifeCycleSystem()->SpawnEntity(*chunk, data, EntitySpawnPolicy::OnlySpawnDisableChecks,
                                                       EntitySpawnRules::None) != nullptr;
  }
  return count;
}

int RunCreatures(const CommandLine& line) {
  return PlayWorld(line, [](ClientPlayerController& player, FrameTimes& times) {
    return MeasureCounts(player, times, {0, COUNT});
  });
}

int RunWalkers(const CommandLine& line) {
  return PlayWorld(line, [](ClientPlayerController& player, FrameTimes& times) {
    return MeasureCounts(player, times, {0, COUNT, 10 * COUNT});
  });
}

int RunHorde(const CommandLine& line) {
  CommandLine horde = line;
  if (!horde.World.Time) horde.World.Time = 14000;  // by day zombies would burn
  // On flat land the circle, which keeps the height of its start, stays level with the ground.
  horde.World.IsFlat = horde.World.IsSurvival = true;
  return PlayWorld(horde, MeasureHorde);
}

}  // namespace Qel::Quarvo
