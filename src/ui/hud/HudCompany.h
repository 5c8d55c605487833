// What the HUD shows besides while one plays with others: the teams and values of a round, the offer to come back to
// life in it, and the last lines of the chat. Each joins as soon as its screen exists. On the group at the upper left,
// below which the chat lies. Main thread.
#pragma once

#include <functional>
#include <memory>

#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"
#include "engine/frame/RoutineRunner.h"
#include "engine/scene/Component.h"

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;
enum class MinigameStatsState : int32_t;
struct MinigameResurrectPanelOptions;

class HudCompany final : public Engine::Component {
 public:
  explicit HudCompany(IServiceLocator& container) : _container(container) {}

  bool IsRound() const;  // of a mini-game
  void Open(IClientPlayerController& player);
  void Close(bool bySystemButton);
  void OnChatStatusChange() { ShowMiniChat(); }

 protected:
  void OnCreate() override;

 private:
  void ShowStats(MinigameStatsState state) const;
  void OnResurrectRequest(const std::shared_ptr<MinigameResurrectPanelOptions>& offer);
  void OnDeceasedChanged(bool isDeceased);
  void EndOffer();
  void ShowMiniChat();
  Engine::Routine ShowMiniChatBelow();

  IServiceLocator& _container;
  IClientPlayerController* _player = nullptr;  // while the HUD is open
  Engine::RunRef _showing;
  Engine::Subscription _chat;
  std::shared_ptr<MinigameResurrectPanelOptions> _offer;  // to come back to life; null: none
  std::function<void()> _accept;                          // the offer's own action
  Core::Subscriptions _round, _life;                      // while the world is there; while the HUD is open
};

}  // namespace Qel::Quarvo
