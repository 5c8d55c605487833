// Shown while a season has things to gather: how many of them the player has, and how long it goes on. A press shows
// what the season's trader gives for them. On the button of the HUD. Main thread.
#pragma once

#include <vector>

#include "engine/scene/Component.h"
#include "shell/ports/IClientPlayerController.h"

namespace Qel::Engine {
class Label;
}

namespace Qel::Quarvo {

class IServiceLocator;

class SeasonEventsTradeButton final : public Engine::Component {
 public:
  explicit SeasonEventsTradeButton(IServiceLocator& container) : _container(container) {}

  void Init(IClientPlayerController& player);  // hidden when there is nothing to gather
  void Forget();                               // called when the player leaves

 protected:
  void OnUpdate() override;

 private:
  void ShowCount();
  void Trade();

  IServiceLocator& _container;
  IClientPlayerController* _player = nullptr;
  Engine::Ref<Engine::Label> _itemsCount, _endEventTimer;
  int64_t _shownMinutes = -1;
  std::vector<Engine::Subscription> _subscriptions;
};

}  // namespace Qel::Quarvo
