// The offer to come back to life in a round: of what the player died, and a button that works after some seconds. Main
// thread.
#pragma once

#include "engine/frame/RoutineRunner.h"
#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

class IServiceLocator;
struct MinigameResurrectPanelOptions;

class MinigameResurrectPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::MinigameResurrectPanel;
  explicit MinigameResurrectPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Empty; }
  bool IsInnerPanel() const override { return true; }
  void Open(PanelParams options) override;  // MinigameResurrectPanelOptions; the same ones again keep the countdown

 protected:
  void OnCreate() override;

 private:
  static constexpr int DEATH_MESSAGE_TIME = 5;  // s
  static constexpr std::string_view REPLACING_MARK = "NICKNAME";

  Engine::Routine CountDown();
  void ShowReason() const;
  void OnInterstitialClosed();
  void OnResurrectButtonClicked();

  IServiceLocator& _container;
  std::shared_ptr<MinigameResurrectPanelOptions> _offer;  // null: none, or it was taken
  double _readyAt = 0;  // game time at which the countdown ends, also while other screens cover it
  bool _canResurrect = false;
};

}  // namespace Qel::Quarvo
