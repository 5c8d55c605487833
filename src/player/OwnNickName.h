// The nickname over the head of the player at this device, in games with other players. He sees it only from the front:
// from behind it would hide what he aims at. A component of his body. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/scene/Component.h"

namespace Qel::Quarvo {

class CameraController;
class INetworkPlayer;
class INickNameViewer;
class IServiceLocator;

class OwnNickName final : public Engine::Component {
 public:
  OwnNickName(IServiceLocator& container, INetworkPlayer& player, Engine::Ref<CameraController> camera)
      : _container(container), _player(player), _camera(camera) {}

 protected:
  void OnCreate() override;

 private:
  void OnNicknameChanged(INetworkPlayer&) { Show(); }
  void OnCamTypeChanged(int) { Show(); }
  void Show();

  IServiceLocator& _container;
  INetworkPlayer& _player;
  Engine::Ref<CameraController> _camera;
  Engine::Ref<INickNameViewer> _viewer;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
