// One player of a shared game, as the session knows him: his id, his player here, and the object that carries his
// state. It outlives that object, and then keeps where he was last. Main thread.
#pragma once

#include <memory>
#include <string>

#include "kitlo/enums/DamageType.h"
#include "kitlo/enums/DevicePerformance.h"
#include "network/players/DisconnectTask.h"
#include "network/players/NetworkBehaviour.h"

namespace Qel::Quarvo {

class INetworkPlayer;
class IServiceLocator;
class Peer2PeerManager;

// A NetworkBehaviour that may have gone: then calls do nothing, and its last pose stays.
class NetworkBehaviourProxy {
 public:
  NetworkBehaviourProxy() = default;
  explicit NetworkBehaviourProxy(Engine::Ref<NetworkBehaviour> entity) { UpdateEntity(entity); }

  void UpdateEntity(Engine::Ref<NetworkBehaviour> entity);
  NetworkBehaviour* GetEntity() const { return _entity.Get(); }
  bool IsOwner() const { return _entity && _entity->IsOwner; }
  bool Equals(const NetworkBehaviour& entity) const { return !_entity || _entity.Get() == &entity; }  // may take it

  Engine::Vec3 GetPosition();
  Engine::Quat GetRotation();
  Engine::Vec3 GetHeadRotation();  // the point that he looks at

  void InitializeDummyState() { Tell(&NetworkBehaviour::InitializeDummyState); }
  void UpdateStatePlayerData(const KitloCore::PlayerData& data) {
    Tell(&NetworkBehaviour::UpdateStatePlayerData, data);
  }
  void UpdateItemInHand(const std::shared_ptr<Item>& item) { Tell(&NetworkBehaviour::UpdateItemInHand, item); }
  void UpdateArmors() { Tell(&NetworkBehaviour::UpdateArmors); }
  void UpdateNickname(const std::string& nickname) { Tell(&NetworkBehaviour::UpdateNickname, nickname); }
  void SendDig() { Tell(&NetworkBehaviour::SendDig); }
  void SendAttack() { Tell(&NetworkBehaviour::SendAttack); }
  void SendPutBlock() { Tell(&NetworkBehaviour::SendPutBlock); }
  void SendBowChanged(bool isShooting, float charge) { Tell(&NetworkBehaviour::SendBowChanged, isShooting, charge); }
  void SendCameraInverseMode(bool value) { Tell(&NetworkBehaviour::SendCameraInverseMode, value); }
  void SendHeadRotation(Engine::Vec3 position) { Tell(&NetworkBehaviour::SendHeadRotation, position); }
  void SendHit(float damage, Engine::Vec3 direction, KitloCore::DamageType type) {
    Tell(&NetworkBehaviour::SendHit, damage, direction, type);
  }

 private:
  template <class... P, class... A>
  void Tell(void (NetworkBehaviour::*what)(P...), A&&... arguments) {
    if (NetworkBehaviour* entity = _entity.Get()) (entity->*what)(std::forward<A>(arguments)...);
  }

  Engine::Ref<NetworkBehaviour> _entity;
  Engine::Vec3 _position{0}, _headRotation{0};
  Engine::Quat _rotation = Engine::NO_ROTATION;
};

class NetworkPlayerProxy final : public DisconnectTask::IDisconectTaskCallbackListener {
 public:
  NetworkPlayerProxy(Peer2PeerManager& manager, std::string playerId)
      : PlayerId(std::move(playerId)), _manager(manager) {}
  NetworkPlayerProxy(const NetworkPlayerProxy&) = delete;

  const std::string PlayerId;
  KitloCore::DevicePerformance Performance = KitloCore::DevicePerformance::Low;  // as his greeting said
  NetworkBehaviourProxy Entity;
  bool IsOwner = false;  // he plays at this device
  bool IsWorldOwner = false;
  bool IsAttached = false;

  INetworkPlayer* Player() const { return _player; }  // null: he has none here yet
  void SetPlayer(INetworkPlayer* player);             // the one at this device learns of this proxy

  // Makes the object that tells others of the player here. False, with a line in the log, when that fails.
  bool TryCreateEntity(const std::string& nickname, int gender, int skin, bool isWorldOwner);
  void AttachEntity(NetworkBehaviour& entity);
  void DetachEntity(NetworkBehaviour& entity);
  void InitializeDummyPlayer(const std::string& playerName, int gender, int skin);
  void Leave();  // he is no longer part of the game; a player elsewhere goes from the list of players, too

 private:
  void HardDisconnect();
  void OnDisconnectTaskCompleted() override { HardDisconnect(); }

  Peer2PeerManager& _manager;
  INetworkPlayer* _player = nullptr;
  std::unique_ptr<DisconnectTask> _disconnect;  // of a guest at this device, once his line was lost
  Engine::ObjectRef _dummy;                     // holds the player when he is elsewhere
};

}  // namespace Qel::Quarvo
