// A TestWorld whose columns are really meshed and drawn, off screen.
//
//   class MyTest : public DrawnWorldTest {};
//   TEST_F(MyTest, ...) {
//     Build(1, cells);                         // columns -1..1 on both axes
//     Look({8, 12, -10}, {8, 8, 8});
//     Bitmap picture = Picture();
#pragma once

#include <chrono>

#include "engine/gfx/Camera.h"
#include "engine/scene/SceneObject.h"
#include "render/chunklets/ChunkletGO.h"
#include "render/chunklets/WorldCuller.h"
#include "render/mesh/MeshBuilderUpdateController.h"
#include "render/objects/WorldObjects.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/Offscreen.h"
#include "tests/support/TestWorld.h"

namespace Qel::Quarvo {

class DrawnWorldTest : public Testing::Offscreen {
 protected:
  // The order matters: the global pointer and the settings are set before the objects load, and
  // the culler and the mesher each enter the services as soon as they exist.
  DrawnWorldTest() {
    IServiceLocator::Instance = &World.Services;
    World.Services.Set().GameSettings = &Settings;
    World.Services.Set().WorldObjects = &Objects;
    Objects.LoadGameObjects();
    Culler = std::make_unique<WorldCuller>(World.Services);
    World.Services.Set().WorldCuller = Culler.get();
    Meshes = std::make_unique<MeshBuilderUpdateController>(World.Services, World.Jobs);
    World.Services.Set().MeshUpdater = Meshes.get();
    View = Engine::SceneObject::Create("Camera")->Add<Engine::Camera>();
    View->Background = {0.5f, 0.7f, 1};
  }
  // Chunks go first, while the mesher, the culler and the loaded objects still stand. The global
  // pointer is cleared before World, which holds the services, is destroyed as a member.
  ~DrawnWorldTest() override {
    World.World.DestroyAllChunk();
    Meshes.reset();
    Culler.reset();
    Objects.UnloadGameObjects();
    IServiceLocator::Instance = nullptr;
  }

  // Adds a square of 2 * radius + 1 columns a side, so 9 for radius 1 and a single one for 0, and
  // returns once they are meshed.
  void Build(int radius, const TestWorld::Fill& fill, Vector2i middle = {}) {
    for (int x = -radius; x <= radius; ++x)
      for (int z = -radius; z <= radius; ++z)
        World.AddColumn({middle.x + x * 16, middle.z + z * 16, DimensionType::Upper}, fill);
    Settle();
  }
  // World and mesher have to be settled after the same frame. The limit is real time on a clock
  // that never goes back, so a world that stays busy ends the test with an exception instead of
  // hanging it.
  void Settle() {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (std::chrono::steady_clock::now() < end) {
      World.Loop.RunFrame();
      if (World.World.IsSettled() && Meshes->IsSettled()) return;
    }
    throw std::runtime_error("the world does not settle");
  }
  // The position is set first, because the direction to the target depends on it.
  void Look(Engine::Vec3 from, Engine::Vec3 at) {
    View->Pose().SetPosition(from);
    View->Pose().LookAt(at);
  }
  // Only for a block in a column that was added, as the chunk is used without a test for null. The
  // height of the block picks the chunklet.
  ChunkletGO* ObjectAt(Vector3i block) {
    Chunk* chunk = World.World.GetChunk(block);
    return static_cast<ChunkletGO*>(chunk->GetChunklet(block.y).ChunkletGo());
  }

  struct MediumDevice : IGameSettings {  // whose chunks do not fade in
    DevicePerformance Performance() const override { return DevicePerformance::Medium; }
  };

  MediumDevice Settings;
  TestWorld World{-1};
  WorldObjects Objects;
  std::unique_ptr<WorldCuller> Culler;
  std::unique_ptr<MeshBuilderUpdateController> Meshes;
  Engine::Ref<Engine::Camera> View;
};

}  // namespace Qel::Quarvo
