// Something else that the makers of the service recommend, and the sign in the menu that leads to it. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/anim/Tween.h"
#include "shell/ports/IPromoManager.h"
#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

class IServiceLocator;

class PromoPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::PromoPanel;
  explicit PromoPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Image; }
  bool AddToOpeningHistory() const override { return false; }
  void Open(PanelParams options) override;  // ValueOptions<PromoPtr>
  void Close(bool bySystemButton) override;

  // For scripted play.
  void ClickClose() { PressPart("Back"); }
  void ClickRedirect() { PressPart("Promo"); }

 protected:
  void OnCreate() override;

 private:
  IServiceLocator& _container;
  PromoPtr _promoData;
};

// On a button of the menu's bar: hidden until there is something to recommend. Asks whenever the bar opens.
class PromoIcon : public Engine::Component {
 public:
  void Click();

 protected:
  void OnCreate() override;
  void OnDestroy() override { _subscriptions.Clear(); }

 private:
  void OnInjectedMenu();
  void OnEjectedMenu() { _promos.Clear(); }
  void Show(const PromoPtr& promoData);

  PromoPtr _promoData;
  Engine::Tween _appearing;
  Engine::Subscription _click;
  Core::Subscriptions _subscriptions, _promos;
};

}  // namespace Qel::Quarvo
