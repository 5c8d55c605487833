// The screen that lies over the world while the player plays. Main thread.
#pragma once

#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

class PlayerHUDPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::PlayerHUDPanel;
  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Empty; }
  bool PlayerCanMoveWhileOpen() const override { return true; }
  void OpenInnerPanels() override {}
};

}  // namespace Qel::Quarvo
