// A promotion of something else from the makers of the service, and the sign in the menu that leads to it. Main thread.
#pragma once

#include "engine/anim/Tween.h"
#include "engine/ui/Image.h"
#include "shell/ports/IPromoManager.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Quarvo {

class IServiceLocator;

class PromoPanel final : public Panel, public IPlayTestPromoPanel {
 public:
  static constexpr PanelType TYPE = PanelType::PromoPanel;
  explicit PromoPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Image; }
  Engine::ObjectRef AdjustForSafeArea() const override { return {}; }
  bool AddToOpeningHistory() const override { return false; }
  void Open(PanelParams options) override;  // ValueOptions<PromoPtr>
  void Close(bool bySystemButton) override;

  // For scripted play.
  void ClickClose() override { PressPart("Back"); }
  void ClickRedirect() override { PressPart("Promo"); }

 protected:
  void OnCreate() override;

 private:
  IServiceLocator& _container;
  PromoPtr _promoData;
};

// The sign of a promotion. On a button of the menu's bar, which it shows when there is something to recommend.
class PromoIcon : public Engine::Component {
 public:
  void Show(const PromoPtr& promoData, bool isEnabled);
  void Click();

 protected:
  void OnCreate() override;

 private:
  void EnablePromoIcon(bool isEnabled);

  PromoPtr _promoData;
  Engine::Ref<Engine::Image> _image;
  Engine::Tween _appearing;
  Engine::Subscription _click;
};

}  // namespace Qel::Quarvo
