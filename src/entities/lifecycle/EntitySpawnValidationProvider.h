// May a creature come here? Asked before every spawn; the answer names the first rule that refuses. Positions are local
// to the column. Main thread.
#pragma once

#include "engine/base/Vec.h"
#include "entities/lifecycle/EntityLifeCycleModel.h"
#include "kitlo/enums/WorldTypes.h"
#include "native/BlockData.h"
#include "shell/ports/IEntityLifeCycleSystem.h"

namespace Qel::Quarvo {

class IServiceLocator;

class EntitySpawnValidationProvider {
 public:
  static constexpr float LowEndShare = 0.35f;  // share of distances and packs, on devices that show little land

  EntitySpawnValidationProvider(IServiceLocator& container, const EntityLifeCycleModel& model)
      : _container(container), _model(model) {}

  SpawnAllowanceResult IsSpawnAllowed(EntityId id, const Chunk* chunk, Vector3i localPosition,
                                      KitloCore::TerrainSpawnType surface, EntitySpawnPolicy policy,
                                      EntitySpawnRules rules) const;
  bool IsEntityCanStand(EntityId id, const Chunk& chunk, Vector3i localPosition, bool ignoreWaterChecks) const;
  bool IsEntityCanFit(EntityId id, const Chunk& chunk, Vector3i localPosition, bool ignoreWaterChecks) const;
  // Whether the light is right for creatures that come by themselves; others do not mind it. At night light keeps foes
  // away only below a roof.
  bool IsValidLightLevel(MobCategory category, const Chunk& chunk, Vector3i localPosition) const;
  // False: another entity stands there. Moves the record's position out of the face that was tapped.
  bool IsValidLocationByPlayerSpawn(const Chunk& chunk, EntityData& data, Vector3i normal) const;

  bool IsLowEndDeviceSpawn() const;
  float GetMinSpawnDistance() const;  // blocks
  float GetMaxSpawnDistance() const { return float(_model.Search().MaxSpawnDistance); }
  bool IsInCave(const Chunk& chunk, Vector3i localPosition) const;     // below anything but trees
  bool IsBelowRoof(const Chunk& chunk, Vector3i localPosition) const;  // below anything but leaves
  bool IsPlayerInCave(const Chunk& column) const;                      // the player nearest to it

  int MaxEntitiesToSpawn = 500;  // in a shared game as many as its slowest device can take

 private:
  SpawnAllowanceResult CheckSpecies(const EntityModel& model, const Chunk& chunk, Vector3i localPosition,
                                    EntitySpawnPolicy policy) const;
  SpawnAllowanceResult CheckSharedGame(const EntityModel& model, const Chunk* chunk, Vector3i localPosition,
                                       EntitySpawnPolicy policy, EntitySpawnRules rules) const;
  // In a shared game: the device of somebody near that place cannot take another one. The first of a kind always comes.
  bool IsCrowded(EntityId id, DimensionType dimension, Vector3i worldPos) const;
  // False: a cell outside of the loaded world.
  bool Read(const Chunk& chunk, Vector3i localPosition, BlockData& block) const;
  float Brightness(const Chunk& chunk, Vector3i localPosition) const;  // 0..15, not rounded

  IServiceLocator& _container;
  const EntityLifeCycleModel& _model;
};

}  // namespace Qel::Quarvo
