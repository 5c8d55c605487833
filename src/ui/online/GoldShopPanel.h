// Offers coins to a player who has too few. Main thread.
#pragma once

#include "shell/IServiceLocator.h"
#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

// Fits its look to where it is opened: an image without effect while the menu is injected,
// otherwise a transparent background with blur. The phase is asked on each call and not stored, so
// both answers follow the same test.
class GoldShopPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::GoldShopPanel;

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override {
    return IsInMenu() ? Quarvo::BackgroundType::Image : Quarvo::BackgroundType::Transparent;
  }
  Quarvo::BackgroundEffectType BackgroundEffectType() const override {
    return IsInMenu() ? Quarvo::BackgroundEffectType::None : Quarvo::BackgroundEffectType::Blur;
  }

 protected:
  void OnCreate() override {
    AddInnerPanels({PanelType::CoinsPanel});
    OnClickShow("DailyReward", PanelType::DailyRewardPanel);
  }

 private:
  static bool IsInMenu() { return IServiceLocator::Instance->MenuInjected(); }
};

}  // namespace Qel::Quarvo
