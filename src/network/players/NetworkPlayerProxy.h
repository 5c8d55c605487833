// A player of a shared game: his id, his player object on this device, and the network object with his state. Exists
// longer than that object, and remembers its last position. Main thread.
#pragma once

#include <memory>
#include <string>

#include "engine/base/Maths.h"
#include "kitlo/enums/DamageType.h"
#include "kitlo/enums/DevicePerformance.h"
#include "network/players/DisconnectTask.h"
#include "network/players/NetworkBehaviour.h"

namespace Qel::Quarvo {

class INetworkPlayer;
class IServiceLocator;
class Peer2PeerManager;

// Refers to a NetworkBehaviour that may be destroyed. Then calls do nothing, and the last position is kept.
class NetworkBehaviourProxy {
 public:
  NetworkBehaviourProxy() = default;
  explicit NetworkBehaviourProxy(Engine::Ref<NetworkBehaviour> entity) { UpdateEntity(entity); }

  void UpdateEntity(Engine::Ref<NetworkBehaviour> entity);
  NetworkBehaviour* GetEntity() const { return _entity.Get(); }
  bool IsOwner() const { return _entity && _entity->IsOwner; }
  bool Equals(const NetworkBehaviour& entity) const { return !_entity || _entity.Get() == &entity; }  // true if no body

  Engine::Vec3 GetPosition();
  Engine::Quat GetRotation();
  Engine::Vec3 GetHeadRotation();                                   // the point at which the player looks
  void ParentEntity(Engine::Vec3 position, Engine::Quat rotation);  // moves the network object to its player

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
  NetworkPlayerProxy(Peer2PeerManager& manager, std::string playerId);
  NetworkPlayerProxy(const NetworkPlayerProxy&) = delete;

  const std::string PlayerId;
  KitloCore::DevicePerformance Performance = KitloCore::DevicePerformance::Low;  // from his greeting
  NetworkBehaviourProxy Entity;
  bool IsOwner = false;  // he plays at this device
  bool IsWorldOwner = false;
  bool IsAttached = false;
  bool IsRecordNew = false;  // his greeting has made his record here, and no state of his has come yet

  INetworkPlayer* Player() const { return _player; }  // null: he has no player object yet
  void SetPlayer(INetworkPlayer* player);             // the player at this device is told of this proxy

  // Makes the network object of the player at this device. False if that fails, with a line in the log.
  bool TryCreateEntity(const std::string& nickname, int gender, int skin, bool isWorldOwner);
  // Takes the network object along with the player at this device. In every frame, because his body is no scene object.
  void ParentEntityToPlayer();
  void SetInitialSettigns(const PlayerInitialSetting& initialSetting, bool isOwner);
  void AttachEntity(NetworkBehaviour& entity);
  void DetachEntity(NetworkBehaviour& entity);
  void InitializeDummyPlayer(const std::string& playerName, int gender, int skin);
  void Leave();  // ends his part in the game; another player is also removed from the list of players

 private:
  void HardDisconnect();
  void OnDisconnectTaskCompleted() override { HardDisconnect(); }

  Peer2PeerManager& _manager;
  INetworkPlayer* _player = nullptr;
  std::unique_ptr<DisconnectTask> _disconnect;  // for a guest at this device who lost his connection
  Engine::ObjectRef _dummy;                     // the scene object of another player
};

}  // namespace Qel::Quarvo
