// The name over the player at this device, while others can be there. He sees it himself only from outside. On his
// body. Main thread.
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
