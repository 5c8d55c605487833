// Drives all entities of the loaded world, lets creatures come, and takes away who has gone. Main thread.
//
// In each frame all are moved, in each tick all are ticked and, by category, packs come into some columns around the
// player. Nobody is driven before his column has light: every cell reads as full daylight until then. One that throws
// does not keep the others from living.
#pragma once

#include <set>

#include "core/signals/Subscriptions.h"
#include "entities/EntityRef.h"
#include "entities/lifecycle/EntitySpawnPackProvider.h"

namespace Qel::Quarvo {

class INetworkPlayer;

class EntityLifeCycleSystem final : public IEntityLifeCycleSystem {
 public:
  explicit EntityLifeCycleSystem(IServiceLocator& container);
  ~EntityLifeCycleSystem() override;

  const EntityLifeCycleModel& Model() const { return _model; }

  SpawnResult SpawnEntity(Chunk& chunk, const EntityData& data, EntitySpawnPolicy policy,
                          EntitySpawnRules rules) override;
  SpawnResult SpawnEntityByPlayer(Chunk& chunk, const EntityData& data, Vector3i normal,
                                  EntitySpawnRules rules) override;
  SpawnResult SpawnForGuest(Chunk& chunk, const EntityData& record) override;
  void AddEntity(Entity& entity) override { _model.AddEntity(entity); }
  void RaiseEntityInited(Entity& entity) override { EntityInited.Raise(entity); }

  void DisposeEntity(Chunk* chunk, Entity& entity) override;
  void MarkDisposed(Chunk* chunk, Entity& entity) override;
  void DisposeAllEntities() override;

  void Save(const Chunk& chunk, std::vector<EntityData>& records) const override;
  bool Load(Chunk& chunk, const EntityData& record) override;
  void DisposeEntities(Chunk& chunk) override;

  const std::vector<Entity*>& GetEntities() const override { return _model.Entities(); }
  const std::vector<DamageableEntity*>& GetDamageableEntities() const override { return _model.DamageableEntities(); }
  const std::vector<LivingCreature*>& GetLivingCreatureEntities() const override { return _model.LivingCreatures(); }
  const std::vector<Boat*>& GetBoatEntities() const override { return _model.Boats(); }
  const std::vector<Cart*>& GetCartEntities() const override { return _model.Carts(); }
  const std::vector<BlueprintEntity*>& GetBlueprintEntities() const override { return _model.Blueprints(); }
  Entity* GetEntity(const KitloCore::Guid& guid) const override { return _model.GetEntity(guid); }
  std::vector<Entity*> GetNearbyEntities(DimensionType dimension, Vector3i worldPos) const override;
  std::vector<Entity*> GetChunkEntities(const Chunk& chunk) const override;
  int GetTradersCount() const override { return _model.GetTradersCount(); }

  void UpdateEntityPosition(Vector3i position, LivingCreature& creature) override;

  bool IsEntityAllowed(EntityId id) const override;
  bool IsEntityCanStand(EntityId id, const Chunk& chunk, Vector3i localPosition) const override;
  bool IsEntityCanFit(EntityId id, const Chunk& chunk, Vector3i localPosition) const override;
  EntityId GetRandomEntityForMonsterSpawner(DimensionType dimension) const override;
  std::set<EntityId> GetAggressiveNightEntitiesIds() const;  // kinds that attack at night
  double GetImmediateDespawnDistance() const override { return _validation.GetMaxSpawnDistance(); }

  void Start() override { _model.IsRunning = true; }
  void Stop() override { _model.IsRunning = false; }
  void EnablePopulateWorld() override { _model.IsPopulateWorldEnabled = true; }
  void DisablePopulateWorld() override { _model.IsPopulateWorldEnabled = false; }
  bool IsSpawnDisabled() const override { return !_model.IsPopulateWorldEnabled; }
  void SetEventMobAvailability(MobEventRequirement event, bool isAvailable) override;
  void SetMaxEntitiesToSpawn(int count) override { _validation.MaxEntitiesToSpawn = count; }
  void Peer2PeerDispose() override;

 private:
  struct Pass {  // columns that still get packs of one category
    MobCategory Category;
    std::vector<Chunk2i> Columns;  // the last one is taken next
  };

  void OnGameInjected();
  void OnGameEjected();
  void OnUpdate();
  void OnTick(int64_t tick);
  void FollowSeason();
  bool IsSeasonAwaited() const;
  void PopulateWorld(int64_t tick);
  void DisposeQueuedEntities();
  void QueueForDispose(Entity& entity);

  // Moves entities to the list of the column where they stand: those that were moved without steps are still in the old
  // one.
  void FindColumns(Chunk& chunk);
  void FindAllColumns();
  void LoadWaiting();
  void OnRulesChanged();
  bool IsSavedWithOwner(const Entity& entity) const;  // a pet that follows the player
  void OnDayStarted();
  void OnNightStarted();
  void OnDifficultyChanged(LevelDifficulty difficulty);
  void OnPlayerAdded(INetworkPlayer& player);
  void OnPlayerWorldPosChange(INetworkPlayer& player, Vector3i from, Vector3i to);

  template <class F>
  void Guard(const Entity& entity, F&& call);  // catches exceptions, and logs them once for each kind
  template <class T, class F>
  void ForEach(const std::vector<T*>& entities, F&& call);  // each call is guarded
  bool IsDriven(const Entity& entity) const;
  bool IsIdle(const Entity& entity) const;  // nobody sees it, and it does nothing
  void SendPosition(Entity& entity);
  bool IsHost() const;

  IServiceLocator& _container;
  EntityLifeCycleModel _model;
  EntitySpawnValidationProvider _validation;
  EntitySpawnProvider _spawns;
  EntitySpawnPackProvider _packs;

  std::vector<Entity*> _entitiesToDispose, _disposing;
  std::vector<EntityRef<Entity>> _dying;  // out of the registry, but their bodies still lie there
  std::map<MobCategory, int64_t> _lastCategoryPopulateTime;
  std::vector<Pass> _passes;
  bool _areSeasonalWaiting = false;  // records of creatures that came before the service had named the season
  std::set<EntityId> _reported;
  std::vector<std::pair<int64_t, LivingCreature*>> _near;  // scratch buffer, kept to reuse its memory

  Core::Subscriptions _phase, _subscriptions;
};

}  // namespace Qel::Quarvo
