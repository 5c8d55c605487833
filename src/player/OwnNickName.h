// The nickname over the head of the player at this device, in games with other players. He sees it only in third
// person. A component of his body. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/scene/Component.h"

namespace Qel::Quarvo {

class INetworkPlayer;
class INickNameViewer;
class IServiceLocator;

class OwnNickName final : public Engine::Component {
 public:
  OwnNickName(IServiceLocator& container, INetworkPlayer& player) : _container(container), _player(player) {}

 protected:
  void OnCreate() override;

 private:
  void OnNicknameChanged(INetworkPlayer&) { Show(); }
  void Show();

  IServiceLocator& _container;
  INetworkPlayer& _player;
  Engine::Ref<INickNameViewer> _viewer;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
