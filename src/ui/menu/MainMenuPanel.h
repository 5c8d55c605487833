// The bar of the menu, in the screens that have a place for it: outfits, settings, the gift of the day, news. A button
// shows while there is what it leads to. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "shell/ports/IPromoManager.h"
#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

class IServiceLocator;
class FreeCoinsButton;
class PromoIcon;
struct DailyRewardViewModel;

class MainMenuPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::MainMenuPanel;
  explicit MainMenuPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  bool IsInnerPanel() const override { return true; }
  void Open(PanelParams options) override;  // does nothing while it is open

  // For scripted play.
  void ClickSkins() { PressPart("Skins"); }
  void ClickSettings() { PressPart("Settings"); }
  void ClickInformation() { PressPart("Info"); }
  void ClickNews() { PressPart("News"); }
  void ClickDailyReward();
  void ClickPromo();
  FreeCoinsButton& FreeCoins() const;

 protected:
  void OnCreate() override;
  void OnDestroy() override { _subscriptions.Clear(); }

 private:
  void OnMenuEjected() { _promos.Clear(); }
  void ShowPromoIcon(const PromoPtr& promoData);
  void OnPause(bool isPaused);
  void RequestDailyReward();
  void OnDailyRewardReceived(const DailyRewardViewModel& reward);
  Engine::Routine UpdateTimeLeft(double seconds);
  Engine::Routine WarnOfLittleRoom();

  IServiceLocator& _container;
  Engine::RunRef _updateTimeLeft;
  bool _showMemoryMessage = true;  // once for each visit to the menu
  Engine::Ref<PromoIcon> _promoIcon;
  Core::Subscriptions _subscriptions, _promos;
};

}  // namespace Qel::Quarvo
