// Creatures, boats, carts and rockets of a shared world. They live at the host's; guests have replicas, which follow
// what he tells. A guest says whom he has hit and what he has placed, and the host what comes of it. Main thread.
#pragma once

#include <unordered_map>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "kitlo/math/Chunk2i.h"
#include "network/sync/Authors.h"
#include "network/wire/LumvexListeners.h"

namespace Qel::Quarvo {

class Entity;
class Item;
class LivingCreature;
class Peer2PeerManager;
struct EntityData;

class EntityCallbacks final : public ILumvexMessageListener<SpawnEntityEvent>,
                              public ILumvexMessageListener<DisposeEntityEvent>,
                              public ILumvexMessageListener<UpdatePositionEvent>,
                              public ILumvexMessageListener<MoveCreatureEvent>,
                              public ILumvexMessageListener<HitEntityEvent>,
                              public ILumvexMessageListener<ShootEvent> {
 public:
  static constexpr int MOST_SPAWNS = 20, MOST_HITS = 20;       // a second, of one guest
  static constexpr float FARTHEST_HIT = 12, HARDEST_HIT = 30;  // blocks, points

  explicit EntityCallbacks(Peer2PeerManager& manager);

  void Begin();  // the world stands

 private:
  using Guid = KitloCore::Guid;
  static constexpr double GONE = 60;  // s in which a column that was sent before may bring somebody back

  void SendSpawn(Entity& entity);
  void SendDispose(Entity& entity);
  void SendPosition(Entity& entity);
  void SendMove(LivingCreature& creature, Engine::Vec3 target, bool needRun);
  // Others see it fly, and it harms nobody there.
  void SendShoot(const std::shared_ptr<Item>& item, Engine::Vec3 place, Engine::Vec3 angle, Engine::Vec3 direction);
  void OnTick(int64_t tick);
  void FollowIntoColumns();
  void RemoveReturned();
  void ListenToHits(Entity& entity);
  Entity* Find(const Guid& guid) const;
  bool IsFromHost(const LumvexMessageEvent& evnt) const;

  void OnEvent(SpawnEntityEvent& evnt) override;
  void OnEvent(DisposeEntityEvent& evnt) override;
  void OnEvent(UpdatePositionEvent& evnt) override;
  void OnEvent(MoveCreatureEvent& evnt) override;
  void OnEvent(HitEntityEvent& evnt) override;
  void OnEvent(ShootEvent& evnt) override;

  Peer2PeerManager& _manager;
  Budgets _spawns{MOST_SPAWNS}, _hits{MOST_HITS}, _shots{MOST_HITS};
  std::unordered_map<Guid, Chunk2i> _columns;              // host: where guests have last heard of them
  std::unordered_map<Guid, double> _gone;                  // guest: s, when
  std::unordered_map<Guid, Engine::Subscription> _struck;  // guest: replicas that he may hit
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
