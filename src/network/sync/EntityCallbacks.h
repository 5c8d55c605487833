// Creatures, boats, carts and rockets of a shared world. The host has the originals, and guests have replicas that
// follow them. A guest sends which entity he has hit or placed, and the host decides what happens. Main thread.
#pragma once

#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "core/Budgets.h"
#include "core/signals/Subscriptions.h"
#include "kitlo/math/Chunk2i.h"
#include "network/wire/LumvexListeners.h"

namespace Qel::KitloCore {
struct NetHitData;
}

namespace Qel::Quarvo {

class DamageableEntity;
class Entity;
class INetworkPlayer;
class Item;
class LivingCreature;
class Peer2PeerManager;
struct EntityData;

class EntityCallbacks final : public ILumvexMessageListener<SpawnEntityEvent>,
                              public ILumvexMessageListener<DisposeEntityEvent>,
                              public ILumvexMessageListener<UpdatePositionEvent>,
                              public ILumvexMessageListener<MoveCreatureEvent>,
                              public ILumvexMessageListener<HitEntityEvent>,
                              public ILumvexMessageListener<ShootEvent>,
                              public ILumvexMessageListener<DeathEntityEvent> {
 public:
  static constexpr int MOST_SPAWNS = 20, MOST_SHOTS = 20;  // of one guest in a second
  // Entities that are loaded, or that guests have set out anywhere since the world was shared and that still exist.
  // From then on guests set out no more: strangers could fill the host's world, and it would stay slow.
  static constexpr size_t MOST_WITH_GUESTS = 500;
  // In 2.5 s, because slow connections deliver several at once. An arrow can pierce a herd, or come with others.
  static constexpr int MOST_BLOWS = 6, MOST_SHOT_HITS = 30;
  static constexpr float FARTHEST_HIT = 12, FARTHEST_SHOT = 128;  // blocks
  static constexpr float HARDEST_HIT = 30;                        // points

  explicit EntityCallbacks(Peer2PeerManager& manager);

  void Begin();  // after the world was entered
  // Sends a guest what the column that he has just got does not hold: where exactly its entities are, where creatures
  // are going, and the pets that follow the host, which are saved with him.
  void SendEntities(const Chunk2i& column, int64_t guest);

 private:
  using Guid = KitloCore::Guid;
  static constexpr double GONE = 60;  // s in which an older column may bring back a removed entity

  void SendSpawnEntity(Entity& entity);
  static SpawnEntityEvent CreateSpawnEntityEvent(const Chunk2i& column, const EntityData& data, bool isClientSpawn);
  void SendDisposeEntity(Entity& entity);
  void SendUpdateEntityPosition(Entity& entity);
  void SendNear(LumvexMessageEvent& evnt, Engine::Vec3 place);
  void SendMoveCreature(LivingCreature& creature, Engine::Vec3 target, bool needRun);
  void SendDeathEntity(LivingCreature& creature);
  void SendHit(DamageableEntity& entity, const KitloCore::NetHitData& hit);  // by anybody if this is the host
  void SendHitPlayer(INetworkPlayer& player, float damage, Engine::Vec3 direction, KitloCore::DamageType type);
  // Other players see the projectile fly. This device decides whom it hits.
  void SendShoot(const std::shared_ptr<Item>& item, Engine::Vec3 place, Engine::Vec3 angle, Engine::Vec3 direction,
                 float speed);
  static void Complete(Entity& replica, const std::vector<int32_t>& data);
  void Place(const SpawnEntityEvent& evnt);  // once its column is loaded
  void Refuse(const SpawnEntityEvent& evnt, SpawnAllowanceResult why);
  void GiveBack(const Entity& refused, Vector3i place);
  void OnTick(int64_t tick);
  void FollowIntoColumns();
  void TellPlaces(float step);
  void RemoveReturned();
  void CarryStragglers();
  void OnEntityInited(Entity& entity);
  void ListenToHits(Entity& entity);
  Entity* Find(const Guid& guid) const;
  bool IsFromHost(const LumvexMessageEvent& evnt) const;

  void OnEvent(SpawnEntityEvent& evnt) override;
  void OnEvent(DisposeEntityEvent& evnt) override;
  void OnEvent(UpdatePositionEvent& evnt) override;
  void OnEvent(MoveCreatureEvent& evnt) override;
  void OnEvent(HitEntityEvent& evnt) override;
  void OnEvent(ShootEvent& evnt) override;
  void OnEvent(DeathEntityEvent& evnt) override;

  struct Replica {                      // of a creature
    std::optional<Engine::Vec3> Place;  // where its original was when the host last told it
    bool IsAside = false;               // it was far from that place
    Engine::Vec3 Last{0};               // where it was a second ago
    int Seconds = 0;                    // for which it has been stuck
  };
  struct Awaited {  // an entity whose column is still to come
    std::optional<Engine::Vec3> Place, Goal;
  };
  Awaited& Await(const Guid& guid);
  void OnTold(LivingCreature& creature, Engine::Vec3 place);

  Peer2PeerManager& _manager;
  Core::Budgets _spawns{MOST_SPAWNS}, _blows{MOST_BLOWS, 2.5}, _shots{MOST_SHOTS}, _shotHits{MOST_SHOT_HITS, 2.5};
  std::unordered_set<Guid> _ofGuests;            // for the host: what guests have set out
  std::unordered_map<Guid, Chunk2i> _columns;    // for the host: the column in which guests know each entity
  std::unordered_map<Guid, Engine::Vec3> _told;  // for the host: where guests know each creature to be
  std::unordered_map<Guid, double> _gone;        // for a guest: removed entities, with the time in s
  std::unordered_map<Guid, Vector3i> _asked;     // for a guest: places of entities that the host has not confirmed
  std::unordered_map<Guid, Replica> _replicas;   // for a guest
  std::unordered_map<Guid, Awaited> _awaited;    // for a guest
  // For a guest: subscriptions to hits on replicas. By object, because pooled ones are used again with another Guid.
  std::unordered_map<const Entity*, Engine::Subscription> _struck;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
