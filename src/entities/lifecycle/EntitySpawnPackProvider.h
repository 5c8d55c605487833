// Packs of creatures that come by themselves around the player: first the columns of a pass, then one pack in each.
// Main thread.
#pragma once

#include <unordered_set>
#include <vector>

#include "entities/lifecycle/EntitySpawnProvider.h"

namespace Qel::Quarvo {

class EntitySpawnPackProvider {
 public:
  EntitySpawnPackProvider(IServiceLocator& container, const EntityLifeCycleModel& model,
                          const EntitySpawnValidationProvider& validation, EntitySpawnProvider& spawns)
      : _container(container), _model(model), _validation(validation), _spawns(spawns) {}

  // On a ring around the player, in his dimension; a column may come more than once. Good until the next call.
  const std::vector<Chunk2i>& FindChunkPositionsToSpawnPack();
  void SpawnPackForCategory(const Chunk2i& column, MobCategory category);  // nothing where the land is not ready

 private:
  struct Candidate {
    const EntityModel* Model;
    float Weight;
  };
  struct Member {
    EntityId Id;
    int Count;
  };

  bool FindMiddleRandomVoidPoint(const Chunk& chunk,
                                 Vector3i& middle);  // false: there is none, the land is too low or too high
  Vector3i FindRandomVoidPoint(const Chunk& chunk, Vector3i middle);
  Vector3i FindEmptyBlockPositionWide(const Chunk& chunk, Vector3i up, Vector3i down, int steps) const;
  bool SinkToFloor(const Chunk& chunk, Vector3i& position) const;
  bool HasEnoughFoes(KitloCore::TerrainSpawnType surface) const;
  bool IsTooBright(const EntityModel& kind, MobCategory category, const Chunk& chunk, Vector3i localPosition) const;
  bool IsInPenOrHouse(const Chunk& chunk, Vector3i localPosition) const;
  bool IsBesideAPlayer(const Chunk& chunk, Vector3i localPosition) const;
  bool IsFree(Vector3i position);  // not tried yet, and far enough from top and bottom
  float CalculateEntitiesWeights(MobCategory category, const Chunk& chunk, Vector3i middle,
                                 KitloCore::TerrainSpawnType surface);
  void BuildEntitiesPack(MobCategory category, const Chunk& chunk, Vector3i middle,
                         KitloCore::TerrainSpawnType surface);

  IServiceLocator& _container;
  const EntityLifeCycleModel& _model;
  const EntitySpawnValidationProvider& _validation;
  EntitySpawnProvider& _spawns;

  // Members only so that their memory is used again.
  std::vector<Chunk2i> _columns;
  size_t _turn = 0;  // the player around whom creatures come next
  std::vector<Candidate> _candidates;
  std::vector<Member> _pack;
  std::unordered_set<Vector3i> _usedPositions;
};

}  // namespace Qel::Quarvo
