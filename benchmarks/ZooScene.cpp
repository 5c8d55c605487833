/*
 * Spawns creatures of the known kinds in a flat world, each in a fenced pen. ShowZoo waits until
 * the prefab manager reports that loading is complete, because only then does Open spawn anything.
 * Open goes through the ids, and a pen is used up only when a creature really appeared, so the
 * rows have no gaps.
 */
#include "benchmarks/ZooScene.h"

#include "app/CommandLine.h"
#include "benchmarks/FlightScene.h"
#include "core/signals/Subscriptions.h"
#include "entities/Entity.h"
#include "entities/lifecycle/EntityLifeCycleSystemConfig.h"
#include "entities/views/PrefabManager.h"
#include "kitlo/enums/EntityId.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/records/EntityData.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr int ZOO_GROUND = 5;  // the top layer of flat land
constexpr int PEN = 6, PENS_IN_ROW = 8;

class Zoo {
 public:
  explicit Zoo(IServiceLocator& services) : _services(services) {
    _subscriptions.Add<&Zoo::OnKindsLoaded>(services.PrefabManager()->LoadCompleted, this);
  }
  bool IsReady() const { return _isReady; }

  void Open() {
    IEntityLifeCycleSystem& creatures = *_services.EntityLifeCycleSystem();
    // Natural population is switched off and both seasons are switched on before the first spawn.
    creatures.DisablePopulateWorld();
    for (auto season : {MobEventRequirement::Halloween, MobEventRequirement::Christmas})
      creatures.SetEventMobAvailability(season, true);
    int pen = 0;
    for (EntityId id : KitloCore::ValuesOf<EntityId>()) {
      // Pen 0 starts at x -24 and pen 7 at x 18, both at z 8; pen 8 begins the next row at x -24,
      // z 14.
      const Vector3i corner((pen % PENS_IN_ROW - PENS_IN_ROW / 2) * PEN, ZOO_GROUND + 1, 8 + pen / PENS_IN_ROW * PEN);
      EntityData data;
      data.Id = id;
      data.Pos = corner + Vector3i(PEN / 2, PEN / 2);
      data.Rotation = 180;
      Chunk* chunk = _services.World()->GetChunk(data.Pos);
      const bool isThing = id == EntityId::PrimedTNT || id == EntityId::Fireball || id == EntityId::Rocket;
      // The check for a missing chunk has to stay ahead of the spawn, which dereferences it.
      if (id == EntityId::NotSet || id == EntityId::Player || isThing || !chunk) continue;
      if (!creatures.SpawnEntity(*chunk, data, EntitySpawnPolicy::OnlySpawnDisableChecks, EntitySpawnRules::None))
        continue;  // an id without a creature
      Fence(corner);
      ++pen;
    }
  }

 private:
  void OnKindsLoaded() { _isReady = true; }

  void Fence(Vector3i corner) {
    // The end is included, so the fence is PEN + 1 posts long and neighbouring pens share a side.
    // The four corners are set twice, with the same block.
    for (int i = 0; i <= PEN; ++i)
      for (Vector3i post : {Vector3i(i, 0), Vector3i(i, PEN), Vector3i(0, i), Vector3i(PEN, i)}) {
        const BlockDataPosition cell = _services.World()->GetBlockDataPosition(corner + post);
        _services.World()->Apply(BlockChangedDataItem(cell, BlockData(ItemId::Oak_Fence, 0)));
      }
  }

  IServiceLocator& _services;
  bool _isReady = false;
  Core::Subscriptions _subscriptions;
};

Engine::Routine ShowZoo() {
  Zoo zoo(*IServiceLocator::Instance);
  // The zoo and this lambda live in the frame of the coroutine, so the captured reference stays
  // valid while it is suspended.
  auto isReady = [&zoo] { return zoo.IsReady(); };
  co_await Engine::Until(isReady);
  zoo.Open();
  // Keeps the zoo alive for a minute; it is destroyed when the coroutine ends.
  co_await Engine::Seconds(60);
}

}  // namespace

int RunZoo(const CommandLine& line) {
  CommandLine zoo = line;
  zoo.World.IsFlat = true;
  if (!zoo.World.Time) zoo.World.Time = 4000;
  if (!zoo.World.Start) zoo.World.Start = WorldChoice::Pose{{0, 14, -2}, 0, 35};
  if (zoo.RenderDistance == 0) zoo.RenderDistance = 9;
  return PlayWorld(zoo, [](ClientPlayerController&, FrameTimes&) { return ShowZoo(); });
}

}  // namespace Qel::Quarvo
