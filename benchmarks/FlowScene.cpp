/*
 * Shows water, lava, falling blocks and fire at work on flat land, built anew for each scene. The
 * four Run functions pass a routine and a camera pose to Play, which prepares the world and starts
 * it through PlayWorld. The routines gather blocks in a Builder, apply them with Done, and then
 * wait while the game moves them. All but Streams also clear the frame times before the part that
 * matters and print them after it.
 */
#include "benchmarks/FlowScene.h"

#include <cstdio>
#include <vector>

#include "app/CommandLine.h"
#include "app/FrameTimes.h"
#include "benchmarks/FlightScene.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "simulation/moving/FallingManager.h"
#include "simulation/weather/WeatherController.h"
#include "world/BlockChangedData.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr int FREE = 6;  // the lowest layer above flat land

// Collects block changes and applies them together. Fills may overlap within a batch: the scenes
// count on the later one replacing the earlier, so their order matters.
class Builder {
 public:
  // Both corners are included, so equal corners mean one block; if a from lies above its to,
  // nothing is placed.
  void Fill(Vector3i from, Vector3i to, ItemId id, uint8_t variant = 0) {
    for (int x = from.x; x <= to.x; ++x)
      for (int y = from.y; y <= to.y; ++y)
        for (int z = from.z; z <= to.z; ++z) {
          const BlockDataPosition place = _world.GetBlockDataPosition({x, y, z});
          IWorld::AddUpdatedBlock(_changes, BlockChangedDataItem(place, BlockData(id, variant)));
        }
  }
  void Done() {
    _world.UpdateBlockWithRender(_changes, true, false);
    // Emptied so that the next batch does not apply this one again.
    _changes = {};
  }

 private:
  IWorld& _world = *IServiceLocator::Instance->World();
  EvolvedBlocks _changes;
};

// Flat land is forced, since the scenes count their heights from FREE. Time, pose and render
// distance are defaults that the command line can override.
int Play(const CommandLine& line, WorldChoice::Pose pose, Engine::Routine (*show)(FrameTimes&)) {
  CommandLine scene = line;
  scene.World.IsFlat = true;
  scene.FreeCamera = true;
  if (!scene.World.Time) scene.World.Time = 5000;
  if (!scene.World.Start) scene.World.Start = pose;
  if (scene.RenderDistance == 0) scene.RenderDistance = 9;
  return PlayWorld(scene, [show](ClientPlayerController&, FrameTimes& times) { return show(times); });
}

// Terraces that go down towards the viewer, with a gorge in the middle.
Engine::Routine Streams(FrameTimes&) {
  using enum KitloCore::ItemId;
  constexpr int64_t MORNING = 3000;
  IServiceLocator::Instance->VantorEvents()->SetTime(MORNING);  // building took its time
  Builder land;
  // Each step is 3 deep and one block higher than the last: step 0 covers z 14 to 16 with one
  // layer, step 5 covers z 29 to 31 with six.
  for (int step = 0; step < 6; ++step)
    land.Fill({-14, FREE, 14 + 3 * step}, {14, FREE + step, 16 + 3 * step}, step % 2 ? Stone : Dirt);
  land.Fill({-14, FREE, 32}, {14, FREE + 6, 40}, Grass_Block);
  // Cut after the terraces, or they would fill it again. It reaches up to FREE + 3, so the higher
  // blocks of the back steps stay above it.
  land.Fill({-1, FREE, 14}, {1, FREE + 3, 34}, Air);
  land.Done();
  land.Fill({-9, FREE + 3, 23}, {-5, FREE + 3, 23}, Flower);
  land.Fill({6, FREE + 4, 26}, {6, FREE + 4, 26}, Torch);
  land.Done();
  co_await Engine::Seconds(1);
  // The sources lie one layer above the plateau, whose top is FREE + 6.
  for (int x : {-8, 0, 5}) land.Fill({x, FREE + 7, 34}, {x, FREE + 7, 34}, Flowing_Water);
  land.Fill({11, FREE + 7, 34}, {11, FREE + 7, 34}, Flowing_Lava);
  land.Done();
  co_await Engine::Seconds(20);
}

// A lake behind a wall, which goes.
Engine::Routine Flood(FrameTimes& times) {
  using enum KitloCore::ItemId;
  constexpr int WIDTH = 22, DEPTH = 5;
  Builder land;
  // A solid block is hollowed out and then filled to one layer below its rim, which leaves walls
  // one block thick at the sides.
  land.Fill({-WIDTH - 1, FREE, 19}, {WIDTH + 1, FREE + DEPTH, 61}, Stone);
  land.Fill({-WIDTH, FREE, 20}, {WIDTH, FREE + DEPTH, 60}, Air);
  land.Fill({-WIDTH, FREE, 20}, {WIDTH, FREE + DEPTH - 1, 60}, Flowing_Water);
  land.Done();
  co_await Engine::Seconds(5);  // until the lake has come to rest
  // The whole front wall goes in one batch, so the lake breaks out along its full width.
  land.Fill({-WIDTH, FREE, 19}, {WIDTH, FREE + DEPTH, 19}, Air);
  land.Done();
  times.Clear();
  co_await Engine::Seconds(12);
  times.Print(stdout);
}

// Five hundred blocks of sand, gravel and the like lose their hold at once.
Engine::Routine Sandfall(FrameTimes& times) {
  using enum KitloCore::ItemId;
  constexpr int HEIGHT = FREE + 30;
  const Vector3i from{-12, HEIGHT, 20}, to{12, HEIGHT, 39};
  Builder land;
  land.Fill(from, to, Sand);
  // Gravel replaces sand in 13 of the 25 rows: 260 blocks of it and 240 of sand.
  land.Fill(from, {0, HEIGHT, 39}, Gravel);
  land.Done();
  co_await Engine::Seconds(1);
  times.Clear();
  IWorld& world = *IServiceLocator::Instance->World();
  std::vector<BlockData> blocks;
  std::vector<BlockDataPosition> places;
  // The two lists run in parallel: a block and its place share an index.
  for (int x = from.x; x <= to.x; ++x)
    for (int z = from.z; z <= to.z; ++z) {
      places.push_back(world.GetBlockDataPosition({x, HEIGHT, z}));
      blocks.push_back(places.back().BlockData());
    }
  IServiceLocator::Instance->FallingManager()->ProcessFallingBlocks(blocks, places);
  co_await Engine::Seconds(5);
  times.Print(stdout);
}

// A thousand fires on a roof of leaves; then it rains.
Engine::Routine Wildfire(FrameTimes& times) {
  using enum KitloCore::ItemId;
  Builder land;
  land.Fill({-16, FREE + 3, 14}, {15, FREE + 4, 45}, Leaves);
  // Trunks every 7 blocks, 25 in all, reach into the lower layer of leaves.
  for (int x = -14; x <= 14; x += 7)
    for (int z = 16; z <= 44; z += 7) land.Fill({x, FREE, z}, {x, FREE + 3, z}, Wood);
  land.Done();
  // Applied after the roof, so that the 32 * 32 = 1024 fires have leaves under them.
  land.Fill({-16, FREE + 5, 14}, {15, FREE + 5, 45}, Fire);
  land.Done();
  times.Clear();
  co_await Engine::Seconds(10);
  times.Print(stdout);
  // Cleared again, so the second table shows the rain alone.
  times.Clear();
  IServiceLocator::Instance->WeatherController()->SetCreativeWeather(KitloCore::WeatherType::Rain);
  co_await Engine::Seconds(10);
  times.Print(stdout);
}

}  // namespace

// In each scene the camera starts at a lower z than anything built, with the scene ahead of it.
int RunStreams(const CommandLine& line) { return Play(line, {{0, 19, 4}, 0, 30}, Streams); }
int RunFlood(const CommandLine& line) { return Play(line, {{0, 22, -12}, 0, 30}, Flood); }
int RunSandfall(const CommandLine& line) { return Play(line, {{0, 22, -8}, 0, 5}, Sandfall); }
int RunWildfire(const CommandLine& line) { return Play(line, {{0, 26, -6}, 0, 30}, Wildfire); }

}  // namespace Qel::Quarvo
