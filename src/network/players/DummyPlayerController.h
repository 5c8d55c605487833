// Another player in a shared game: follows the position that his device sends, and shows what he holds, wears and does.
// Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/scene/Component.h"
#include "input/body/SpectatorGO.h"
#include "kitlo/enums/ItemTypes.h"
#include "shell/ports/INetworkPlayer.h"

namespace Qel::Quarvo {

class IServiceLocator;
class NetworkPlayerProxy;

class DummyPlayerController final : public Engine::Component, public INetworkPlayer {
 public:
  explicit DummyPlayerController(NetworkPlayerProxy& proxy) : _proxy(proxy) {}

  void Init(IServiceLocator& container, const std::string& id, const std::string& nickName, int gender, int skin);

  const std::string& PlayerId() const override { return _playerId; }
  const std::string& Nickname() const override { return _nickname; }
  void SetNickname(const std::string& name) override;
  uint8_t Gender() const override { return _gender; }
  void SetGender(uint8_t gender) override { _gender = gender; }
  Vector3i CurrentPosChunk() const override { return _currentChunkPos; }
  Vector3i CurrentPosWorld() const override { return _currentWorldPos; }
  int WorldSize() const override { return 5; }
  Engine::Vec3 TrPosition() const override;
  glm::quat TrRotation() const override;
  KitloCore::PlayerData& PlayerData() override { return *_record; }
  void SavePlayer() override {}  // his own device sends what the host saves
  void TakeItemInHand(std::shared_ptr<Item> item) override;

  void UpdateArmor(int index, const std::shared_ptr<Item>& item);  // `index`: an IArmor::Slot; the first four are shown
  static KitloCore::ArmorType GetArmorTypeFromIndex(int index);
  void ShowMessage(const std::string& message);
  void PlayDigAnimation();
  void PlayAttackAnimation();
  void PlayPutAnimation();
  void EnableBow(bool isShooting, float charge);
  void EnableQuiver(bool enable);
  void SetCameraInverseMode(bool value);

  Engine::ObjectRef CameraTransform() const { return _cameraTransform; }
  SpectatorGO* Body() const { return _body.Get(); }

 protected:
  void OnDestroy() override;

 private:
  void UpdateViewData();
  void AttachWorldEvents();
  void DetachWorldEvents() { _world.Clear(); }
  void OnEjectedGame();
  void OnTick(int64_t tick);
  // Once a frame, as the way since the last call decides whether he walks. Not named OnLateUpdate: the scene would call
  // it, too.
  void FollowFriend();
  void FollowWorldPos();
  void FollowChunkPos();
  bool IsAroundCamera() const;

  NetworkPlayerProxy& _proxy;
  IServiceLocator* _container = nullptr;
  std::string _playerId, _nickname;
  uint8_t _gender = 0;
  int _skin = 0;
  std::shared_ptr<KitloCore::PlayerData> _record;
  Engine::Ref<SpectatorGO> _body;
  Engine::ObjectRef _cameraTransform;
  Vector3i _currentChunkPos, _currentWorldPos;
  Engine::Vec3 _prevPosition{0};
  double _digsUntil = 0;  // s
  bool _isShown = true;
  Core::Subscriptions _world, _subscriptions;
};

}  // namespace Qel::Quarvo
