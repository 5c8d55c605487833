// The book-keeping of the entity life cycle: who lives, how many of each kind, and the rules of the running edition.
// It spawns and ticks nobody. Main thread.
//
// Who is counted is counted down exactly where he was counted, wherever he ends.
#pragma once

#include <set>
#include <unordered_map>

#include "entities/lifecycle/EntityLifeCycleSystemConfig.h"
#include "kitlo/Guid.h"
#include "kitlo/math/Chunk2i.h"

namespace Qel::Quarvo {

class BlueprintEntity;
class Boat;
class Cart;
class Chunk;
class DamageableEntity;
class Entity;
class LivingCreature;

enum class CheckSpawnCapResult : int32_t {
  NotReached = 0,
  ChunkCapReached = 1,
  BiomeCapReached = 2,
  TotalEntityCapReached = 3,
  TotalPassiveCapReached = 4,
  TotalHostileCapReached = 5,
  TotalCapReached = 6
};

// One kind: its rules, and how many of it live.
struct EntityModel : EntityConfigDTO {
  explicit EntityModel(const EntityConfigDTO& rules) : EntityConfigDTO(rules) {}

  int SpawnCount = 0;
  std::unordered_map<Chunk2i, int> ChunkSpawnCount;  // columns without any are not listed
  std::map<BiomeId, int> BiomeSpawnCount;

  const EntityBiomeConfigDTO* FindBiome(BiomeId biome) const;  // null: no rule of its own
  int GetChunkLimit(const Chunk& chunk) const;                 // how many more may come there
  float GetTotalWeight(const Chunk& chunk) const;
  CheckSpawnCapResult IsCapReached(const Chunk& chunk) const;  // of this kind alone
};

class EntityLifeCycleModel {
 public:
  // std::out_of_range: rules neither for this edition nor for the one that all others follow.
  explicit EntityLifeCycleModel(const EntityLifeCycleSystemConfigDTO& config);

  const EntityLifeCycleSystemCloneConfigDTO& Rules() const { return _rules; }
  const SpawnPackCommonConfigDTO& Search() const { return _rules.SpawnPackCommon; }
  EntityModel* Find(EntityId id);  // null: there is no such kind here
  const EntityModel* Find(EntityId id) const;
  const std::map<EntityId, EntityModel>& EntityModels() const { return _models; }

  bool IsRunning = false, IsPopulateWorldEnabled = true;
  std::set<MobEventRequirement> AvailableEventMobs;

  // --- Entities that live, in the order of coming
  const std::vector<Entity*>& Entities() const { return _entities; }
  const std::vector<DamageableEntity*>& DamageableEntities() const { return _damageable; }
  const std::vector<LivingCreature*>& LivingCreatures() const { return _creatures; }
  const std::vector<Boat*>& Boats() const { return _boats; }
  const std::vector<Cart*>& Carts() const { return _carts; }
  const std::vector<BlueprintEntity*>& Blueprints() const { return _blueprints; }  // markers of building guides
  bool ContainsEntity(const Entity& entity) const { return _all.contains(&entity); }
  bool ContainsEntity(const KitloCore::Guid& guid) const { return _guids.contains(guid); }
  Entity* GetEntity(const KitloCore::Guid& guid) const;  // null: none
  int64_t OrderOf(const Entity& entity) const;           // a number that grows with each entity that comes
  void AddEntity(Entity& entity);
  void RemoveEntity(Entity& entity);  // also lowers the count of its kind

  // --- How many
  struct Place {
    EntityId Id;
    Chunk2i Column;
    BiomeId Biome;
  };
  void IncrementEntityCounter(Entity& entity, EntityId id, const Chunk& chunk);  // as soon as its spawn is accepted
  void DecrementEntityCounter(const Entity& entity);                             // nothing when it is not counted
  CheckSpawnCapResult CheckCap(const Chunk& chunk, EntityId id) const;
  bool IsHostileAnimalsCapReached() const { return HostileAnimalsCounter() >= HostileAnimalsCap(); }
  bool IsPassiveAnimalsCapReached() const { return PassiveAnimalsCounter() >= PassiveAnimalsCap(); }
  int TotalCounter() const { return _total; }
  int HostileAnimalsCounter() const { return _hostile; }
  int PassiveAnimalsCounter() const { return _passive; }
  int GetTradersCount() const;
  int TotalCap() const { return _rules.TotalSpawnCap; }
  int HostileAnimalsCap() const { return _rules.TotalHostileAnimalsCap; }
  int PassiveAnimalsCap() const { return _rules.TotalPassiveAnimalsCap; }
  // std::out_of_range: there is no such kind here.
  int GetEntityChunkLimit(const Chunk& chunk, EntityId id) const { return _models.at(id).GetChunkLimit(chunk); }
  float GetEntityWeight(const Chunk& chunk, EntityId id) const { return _models.at(id).GetTotalWeight(chunk); }

 private:
  void Count(const Place& place, int step);

  EntityLifeCycleSystemCloneConfigDTO _rules;  // without its list of entity kinds, which is in _models
  std::map<EntityId, EntityModel> _models;
  int _total = 0, _passive = 0, _hostile = 0;

  std::vector<Entity*> _entities;
  std::vector<DamageableEntity*> _damageable;
  std::vector<LivingCreature*> _creatures;
  std::vector<Boat*> _boats;
  std::vector<Cart*> _carts;
  std::vector<BlueprintEntity*> _blueprints;
  std::unordered_map<const Entity*, int64_t> _all;
  std::unordered_map<KitloCore::Guid, Entity*> _guids;
  std::unordered_map<const Entity*, Place> _counted;
  int64_t _lastOrder = 0;
};

}  // namespace Qel::Quarvo
