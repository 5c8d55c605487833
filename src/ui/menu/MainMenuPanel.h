// The bar of the menu, in the screens that have a place for it: outfits, settings, the gift of the day, news. A button
// shows only while its screen has something to show. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "shell/ports/IPromoManager.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Quarvo {

class IServiceLocator;
class PromoIcon;
struct DailyRewardViewModel;

class MainMenuPanel final : public Panel, public IPlayTestMainMenuPanel {
 public:
  static constexpr PanelType TYPE = PanelType::MainMenuPanel;
  explicit MainMenuPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  bool IsInnerPanel() const override { return true; }
  void Open(PanelParams options) override;  // does nothing while it is open

  // For scripted play.
  IPlayTestFreeCoinsButton& FreeCoins() const override;
  void ClickSkins() override { PressPart("Skins"); }
  void ClickSettings() override { PressPart("Settings"); }
  void ClickInformation() override { PressPart("Info"); }
  void ClickNews() override { PressPart("News"); }
  void ClickDailyReward() override;
  void ClickPromo() override;

 protected:
  void OnCreate() override;
  void OnDestroy() override { _subscriptions.Clear(); }

 private:
  void OnMenuInjected();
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
