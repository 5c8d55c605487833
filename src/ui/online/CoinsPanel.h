// How many coins the player has, in the screens that have a place for it. The number runs to a new balance.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/frame/RoutineRunner.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Quarvo {

class IServiceLocator;

class CoinsPanel final : public Panel, public IPlayTestCoinsPanel {
 public:
  static constexpr PanelType TYPE = PanelType::CoinsPanel;
  explicit CoinsPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  bool IsInnerPanel() const override { return true; }
  bool IsDestroyable() const override { return false; }
  void Open(PanelParams options) override;

  Engine::ObjectRef CoinTransform() const;  // where flying coins land
  // Where flying coins land in a screen that has a CoinsPanel; without one they stay at `start`.
  static Engine::ObjectRef CoinTransformIn(Panel& screen, const Engine::ObjectRef& start);
  std::string CoinsString() const override { return std::to_string(_shown); }

 protected:
  void OnCreate() override;
  void OnDestroy() override { _subscriptions.Clear(); }

 private:
  void RequestBalance();
  void OnCoinsCountChanged(int32_t before, int32_t now);
  void UpdateCoinsAmount(int32_t coins);
  Engine::Routine CountTo(int32_t coins);
  void Print(int32_t coins);

  IServiceLocator& _container;
  int32_t _shown = 0;
  bool _isBalanceMissing = false;  // the service did not tell it: to be asked again once there is a connection
  Engine::RunRef _coinsChanging;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
