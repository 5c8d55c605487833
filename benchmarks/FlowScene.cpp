#include "benchmarks/FlowScene.h"

#include "app/CommandLine.h"
#include "benchmarks/FlightScene.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "world/BlockChangedData.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr int FREE = 6;  // the lowest layer above flat land

class Builder {
 public:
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
    _changes = {};
  }

 private:
  IWorld& _world = *IServiceLocator::Instance->World();
  EvolvedBlocks _changes;
};

int Play(const CommandLine& line, WorldChoice::Pose pose, Engine::Routine (*show)()) {
  CommandLine scene = line;
  scene.World.IsFlat = true;
  scene.FreeCamera = true;
  if (!scene.World.Time) scene.World.Time = 5000;
  if (!scene.World.Start) scene.World.Start = pose;
  if (scene.RenderDistance == 0) scene.RenderDistance = 9;
  return PlayWorld(scene, [show](ClientPlayerController&, FrameTimes&) { return show(); });
}

// Terraces that go down towards the viewer, with a gorge in the middle.
Engine::Routine Streams() {
  using enum KitloCore::ItemId;
  constexpr int64_t MORNING = 3000;
  IServiceLocator::Instance->VantorEvents()->SetTime(MORNING);  // building took its time
  Builder land;
  for (int step = 0; step < 6; ++step)
    land.Fill({-14, FREE, 14 + 3 * step}, {14, FREE + step, 16 + 3 * step}, step % 2 ? Stone : Dirt);
  land.Fill({-14, FREE, 32}, {14, FREE + 6, 40}, Grass_Block);
  land.Fill({-1, FREE, 14}, {1, FREE + 3, 34}, Air);
  land.Done();
  land.Fill({-9, FREE + 3, 23}, {-5, FREE + 3, 23}, Flower);
  land.Fill({6, FREE + 4, 26}, {6, FREE + 4, 26}, Torch);
  land.Done();
  co_await Engine::Seconds(1);
  for (int x : {-8, 0, 5}) land.Fill({x, FREE + 7, 34}, {x, FREE + 7, 34}, Flowing_Water);
  land.Fill({11, FREE + 7, 34}, {11, FREE + 7, 34}, Flowing_Lava);
  land.Done();
  co_await Engine::Seconds(20);
}

}  // namespace

int RunStreams(const CommandLine& line) { return Play(line, {{0, 19, 4}, 0, 30}, Streams); }

}  // namespace Qel::Quarvo
