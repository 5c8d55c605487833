// The button for what the player can do just now: cast a rod, ride, feed. Main thread.
#pragma once

#include "shell/ports/GamePanelOptions.h"
#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

class ActionButtonPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::ActionButtonPanel;
  PanelType Type() const override { return TYPE; }
  bool IsInnerPanel() const override { return true; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Empty; }

  void Open(PanelParams options) override;  // ActionButtonPanelOptions; others leave it without an action

 protected:
  void OnCreate() override;

 private:
  void ShowKey();

  std::shared_ptr<ActionButtonPanelOptions> _action;
};

}  // namespace Qel::Quarvo
