// The one way by which an entity comes into the world. What it answers lives: it is set up, listed, counted and
// announced. Main thread.
#pragma once

#include "entities/lifecycle/EntitySpawnValidationProvider.h"

namespace Qel::Quarvo {

inline constexpr int16_t NEWBORN = -24000;  // the age of a child: ticks until it has grown up
// A record of an adult becomes that of a child.
void TransformEntityToChild(EntityData& record);

// Tells the player why nothing comes of what he sets out, where friends are the reason.
void TellRefusal(SpawnAllowanceResult refusal, IServiceLocator& container);

class EntitySpawnProvider {
 public:
  EntitySpawnProvider(IServiceLocator& container, IEntityLifeCycleSystem& system, EntityLifeCycleModel& model,
                      const EntitySpawnValidationProvider& validation)
      : _container(container), _system(system), _model(model), _validation(validation) {}

  // Spawns a creature that comes by itself.
  SpawnResult Spawn(EntityId id, KitloCore::TerrainSpawnType surface, Chunk& chunk, Vector3i localPosition);
  SpawnResult Spawn(Chunk& chunk, EntityData data, EntitySpawnPolicy policy, EntitySpawnRules rules);
  SpawnResult SpawnByPlayer(Chunk& chunk, EntityData data, Vector3i normal, EntitySpawnRules rules);

 private:
  void Register(Entity& entity, Chunk& chunk);

  IServiceLocator& _container;
  IEntityLifeCycleSystem& _system;
  EntityLifeCycleModel& _model;
  const EntitySpawnValidationProvider& _validation;
};

}  // namespace Qel::Quarvo
