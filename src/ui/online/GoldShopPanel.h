// Where coins come from, for somebody who has too few. Main thread.
#pragma once

#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

class GoldShopPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::GoldShopPanel;

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Transparent; }
  bool CanOverlay() const override { return true; }

 protected:
  void OnCreate() override {
    AddInnerPanels({PanelType::CoinsPanel});
    OnClickShow("DailyReward", PanelType::DailyRewardPanel);
  }
};

}  // namespace Qel::Quarvo
