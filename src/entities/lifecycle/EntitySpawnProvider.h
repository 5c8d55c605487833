// The one way by which an entity comes into the world. What it answers lives: it is set up, listed, counted and
// announced. Null: it is refused, or its kind is still being loaded, and the caller may ask again. Main thread.
#pragma once

#include "entities/lifecycle/EntitySpawnValidationProvider.h"

namespace Qel::Quarvo {

inline constexpr int16_t NEWBORN = -24000;  // the age of a child: ticks until it has grown up
// A record of an adult becomes that of a child.
void TransformEntityToChild(EntityData& record);

class EntitySpawnProvider {
 public:
  EntitySpawnProvider(IServiceLocator& container, IEntityLifeCycleSystem& system, EntityLifeCycleModel& model,
                      const EntitySpawnValidationProvider& validation)
      : _container(container), _system(system), _model(model), _validation(validation) {}

  // Spawns a creature that comes by itself.
  Entity* Spawn(EntityId id, KitloCore::TerrainSpawnType surface, Chunk& chunk, Vector3i localPosition);
  Entity* Spawn(Chunk& chunk, EntityData data, EntitySpawnPolicy policy, EntitySpawnRules rules);
  Entity* SpawnByPlayer(Chunk& chunk, EntityData data, Vector3i normal, EntitySpawnRules rules);

 private:
  void Register(Entity& entity, Chunk& chunk);

  IServiceLocator& _container;
  IEntityLifeCycleSystem& _system;
  EntityLifeCycleModel& _model;
  const EntitySpawnValidationProvider& _validation;
};

}  // namespace Qel::Quarvo
