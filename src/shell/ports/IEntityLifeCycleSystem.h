// All entities of the loaded world: who is there, who comes, who goes. Main thread.
//
// A spawn is whole when the call returns. A disposed entity leaves every list at once and its object late in the frame.
// Lists are good until an entity comes or goes; whoever remembers an entity holds a checked handle.
#pragma once

#include <vector>

#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "kitlo/Guid.h"
#include "kitlo/enums/DamageType.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/enums/EntityId.h"
#include "kitlo/enums/Enum.h"
#include "kitlo/math/Vector3i.h"
#include "shell/ports/SpawnResult.h"

namespace Qel::KitloCore {
struct NetHitData;
}

namespace Qel::Quarvo {

class BlueprintEntity;
class Boat;
class Cart;
class Chunk;
class DamageableEntity;
class Entity;
class INetworkPlayer;
class LivingCreature;
struct EntityData;

// Which checks a spawn must pass.
enum class EntitySpawnPolicy {
  Normal,                 // all
  SpawnedByPlayer,        // all, except for a ready column and the ground that the kind needs
  OnlyPeacefulChecks,     // the kind is allowed, also on this difficulty
  OnlySpawnDisableChecks  // the column is ready, and spawning is not switched off
};
enum class EntitySpawnRules : uint32_t {
  None = 1,
  CheckEntityCap = 2,
  SendAnalytics = 4,
  SendToServer = 8,  // peers hear of it
  Dummy = 16,        // driven by a peer
  ComesBack = 32     // it has lived here before, perhaps as another kind: the limit of a shared game is for newcomers
};
QEL_ENUM_FLAGS(EntitySpawnRules)

enum class MobEventRequirement : uint8_t;

class IEntityLifeCycleSystem {
 public:
  virtual ~IEntityLifeCycleSystem() = default;

  Engine::Event<Entity&> EntityInited, EntityDisposed;
  Engine::Event<Entity&> EntitySpawnSent, EntityDisposeSent, EntityPositionSent;  // what peers must hear
  Engine::Event<LivingCreature&, Engine::Vec3, bool> CreatureMoveSent;  // peers hear where it goes and whether it runs
  Engine::Event<LivingCreature&> CreatureDeathSent;                     // peers hear of its death; its body still falls
  Engine::Event<DamageableEntity&, const KitloCore::NetHitData&> EntityHitSent;  // peers hear that it was hurt
  // A blast has hit a player on another device: its strength, its direction and the sort of damage.
  Engine::Event<INetworkPlayer&, float, Engine::Vec3, KitloCore::DamageType> PlayerHitSent;

  // --- Spawning. The record's position is that of a block in the world.
  virtual SpawnResult SpawnEntity(Chunk& chunk, const EntityData& data, EntitySpawnPolicy policy,
                                  EntitySpawnRules rules) = 0;
  virtual SpawnResult SpawnEntityByPlayer(Chunk& chunk, const EntityData& data, Vector3i normal,
                                          EntitySpawnRules rules) = 0;  // against that face of the tapped block
  // What a guest of this shared game sets out. His record may hold nonsense.
  virtual SpawnResult SpawnForGuest(Chunk& chunk, const EntityData& record) = 0;
  virtual void AddEntity(Entity& entity) = 0;  // one that was made elsewhere
  virtual void RaiseEntityInited(Entity& entity) = 0;

  // --- Disposing. `chunk` may be null.
  virtual void DisposeEntity(Chunk* chunk, Entity& entity) = 0;
  virtual void MarkDisposed(Chunk* chunk, Entity& entity) = 0;  // its death sequence disposes of the body later
  virtual void DisposeAllEntities() = 0;                        // at once

  // --- Saving, loading and unloading the entities of a column
  virtual void Save(const Chunk& chunk, std::vector<EntityData>& records) const = 0;
  // False: the entity cannot live yet, and its record must wait.
  virtual bool Load(Chunk& chunk, const EntityData& record) = 0;
  virtual void DisposeEntities(Chunk& chunk) = 0;     // the column leaves, and all of it is saved
  Engine::Event<const EntityData&> FollowingPetLeft;  // with its column, which does not save it: its owner does

  // --- The entities that are there, in the order in which they came
  virtual const std::vector<Entity*>& GetEntities() const = 0;
  virtual const std::vector<DamageableEntity*>& GetDamageableEntities() const = 0;
  virtual const std::vector<LivingCreature*>& GetLivingCreatureEntities() const = 0;
  virtual const std::vector<Boat*>& GetBoatEntities() const = 0;
  virtual const std::vector<Cart*>& GetCartEntities() const = 0;
  virtual const std::vector<BlueprintEntity*>& GetBlueprintEntities() const = 0;  // the marks of guides
  virtual Entity* GetEntity(const KitloCore::Guid& guid) const = 0;               // null: none
  virtual std::vector<Entity*> GetNearbyEntities(DimensionType dimension, Vector3i worldPos) const = 0;
  virtual std::vector<Entity*> GetChunkEntities(const Chunk& chunk) const = 0;
  virtual int GetTradersCount() const = 0;

  // A creature has entered another block, fallen in love or died, or the player holds something else.
  virtual void UpdateEntityPosition(Vector3i position, LivingCreature& creature) = 0;

  // --- Which entity may live where. Positions are local to the column.
  virtual bool IsEntityAllowed(EntityId id) const = 0;
  virtual bool IsEntityCanStand(EntityId id, const Chunk& chunk, Vector3i localPosition) const = 0;
  virtual bool IsEntityCanFit(EntityId id, const Chunk& chunk, Vector3i localPosition) const = 0;
  virtual EntityId GetRandomEntityForMonsterSpawner(DimensionType dimension) const = 0;  // NotSet: none
  virtual double GetImmediateDespawnDistance() const = 0;                                // blocks; unseen creatures go

  // --- The system itself
  virtual void Start() = 0;  // entities are ticked and moved
  virtual void Stop() = 0;
  virtual void EnablePopulateWorld() = 0;  // creatures come by themselves
  virtual void DisablePopulateWorld() = 0;
  virtual bool IsSpawnDisabled() const = 0;
  virtual void SetEventMobAvailability(MobEventRequirement event, bool isAvailable) = 0;
  // In a shared game, as its slowest device can take: no more creatures come by themselves then. What players set out
  // follows INetworkPlayer::MostEntitiesAround.
  virtual void SetMaxEntitiesToSpawn(int count) = 0;
  virtual void Peer2PeerDispose() = 0;  // sets aside fish and flying creatures before a game is shared
};

}  // namespace Qel::Quarvo
