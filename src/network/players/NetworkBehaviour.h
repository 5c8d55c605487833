// The scene object that sends a player's state to all devices of a shared game. On his own device it follows him and
// collects what he does. On the others it moves a DummyPlayerController, and on the host's device it also updates the
// record that is saved. Main thread.
#pragma once

#include <memory>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "entities/views/IHeadController.h"
#include "kitlo/enums/DamageType.h"
#include "kitlo/enums/PlayerTypes.h"
#include "network/link/NetworkObject.h"

namespace Qel::KitloCore {
struct PlayerData;
}

namespace Qel::Quarvo {

class DummyPlayerController;
class IClientPlayerController;
class INetworkPlayer;
class Item;
class NetworkPlayerProxy;
class Peer2PeerManager;

class NetworkBehaviour final : public NetworkPlayer {
 public:
  // The index at which the shield of the left hand is sent. No backpack has that many slots.
  static constexpr int SHIELD_PLACE = 39;

  explicit NetworkBehaviour(Peer2PeerManager& manager);
  ~NetworkBehaviour() override;

  // --- For the player at this device
  void UpdateStatePlayerData(const KitloCore::PlayerData& data);
  void UpdateItemInHand(const std::shared_ptr<Item>& item);
  void UpdateArmors();
  void UpdateNickname(const std::string& nickname) { State().Nickname.SetValue(nickname); }
  void SendDig() { State().OnDig.Send(); }
  void SendAttack() { State().OnAttack.Send(); }
  void SendPutBlock() { State().OnPutBlock.Send(); }
  void SendBowChanged(bool isShooting, float charge);
  void SendCameraInverseMode(bool value) { State().CameraInverseMode.SetValue(value); }
  void SendHeadRotation(Engine::Vec3 position) { State().HeadRotation.SetValue(position); }

  // --- For another player
  void SendHit(float damage, Engine::Vec3 direction, KitloCore::DamageType type);  // tells him of damage or a push
  void InitializeDummyState();                                                     // after he has got his body
  void OnItemInHandChanged();  // this and the next ones show what his state says, once he has a body
  void InitArmorsFromState();
  void OnInverseModeChanged();
  void ShowNickname();
  void ShowBow();
  std::shared_ptr<KitloCore::PlayerData> SavedRecord() const;  // null unless this device is the host

 protected:
  void Attached() override;
  void Detached() override;
  void OnUpdate() override;

 private:
  std::shared_ptr<NetworkPlayerProxy> GetProxy(const std::string& playerId) const;
  DummyPlayerController* Dummy() const;
  void Listen();
  void PlayDigAnimation();
  void PlayAttackAnimation();
  void PlayPutAnimation();
  void Follow(IClientPlayerController& player);
  void OnItemTaken(const std::shared_ptr<Item>&, const std::shared_ptr<Item>& now) { UpdateItemInHand(now); }
  void OnArmorEquiped(const std::shared_ptr<Item>&, const std::shared_ptr<Item>&, bool, bool) { UpdateArmors(); }
  void OnNicknameChanged(INetworkPlayer& player);
  void OnAnimationChanged(KitloCore::AnimantionType type, bool isOn);
  void OnCamTypeChanged(int type);

  Peer2PeerManager& _manager;
  std::shared_ptr<NetworkPlayerProxy> _proxy;
  std::vector<std::shared_ptr<void>> _listeners;  // to fields of the state of another player
  Engine::Ref<IHeadController> _head;             // of the player at this device
  bool _isDigging = false;                        // he digs
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
