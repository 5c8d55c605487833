/*
 * Fills the menu bar with what the online services answer: news, the promotion and the daily
 * reward. OnCreate ties buttons to screens and listens for the menu's services and for pauses;
 * Open then sends the requests. The reward runs in a loop: an answer sets the buttons and, if
 * nothing can be claimed yet, starts a wait that ends in the next request. The answers come later,
 * so each handler that acts on one first checks that its target is still there.
 */
#include "ui/menu/MainMenuPanel.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IGameServicesController.h"
#include "shell/ports/IRestApiClient.h"
#include "shell/settings/PrefsManager.h"
#include "ui/framework/UIManager.h"
#include "ui/online/FreeCoinsButton.h"
#include "ui/online/PromoPanel.h"

namespace Qel::Quarvo {

namespace {

// Compared with whole megabytes, rounded down: 5.9 MB free counts as 5 and still warns, 6 MB does
// not.
constexpr int64_t LITTLE_ROOM = 5;  // MB on the disk
constexpr int64_t FRESH = 200;      // HTTP status of a new answer; others come from the cache, or are empty

}  // namespace

void MainMenuPanel::OnCreate() {
  OnClickShow("Skins", PanelType::SkinsPanel);
  OnClickShow("Settings", PanelType::SettingsPanel, [] { return std::make_shared<SettingsPanelOptions>(); });
  OnClickShow("Info", PanelType::InfoPanel);
  OnClickShow("News", PanelType::NewsPanel);
  OnClickShow("RewardReady", PanelType::DailyRewardPanel);
  OnClickShow("RewardNotReady", PanelType::DailyRewardPanel);
  // Two buttons lead to the same screen, and one of them is shown at a time. Until the first
  // answer the reward counts as not ready.
  SetShown("RewardReady", false);
  Bind("Promotion", _promoIcon);
  _subscriptions.Add<&MainMenuPanel::OnMenuInjected>(_container.InjectedMenu, this);
  _subscriptions.Add<&MainMenuPanel::OnMenuEjected>(_container.EjectedMenu, this);
  _container.AdvertisingController()->Init(true, true, true, true);
  _subscriptions.Add<&MainMenuPanel::OnPause>(Engine::Application::Current().PauseChanged, this);
}

void MainMenuPanel::Open(PanelParams options) {
  // A second call would send all requests again and could start another warning.
  if (IsOpen()) return;
  Panel::Open(std::move(options));
  IRestApiClient& service = *_container.RestApiClient();
  service.RequestNews(
      PrefsManager::I().NewsId.Get(),
      [&container = _container](int64_t status, const NewsViewModel&) {
        // Holds the container rather than the panel, so the answer may come after the panel is
        // gone. The news opens by itself just for a new answer, and not when the player has left
        // the menu meanwhile.
        if (status == FRESH && container.MenuInjected() && UIManager::Instance().Has(PanelType::NewsPanel))
          UIManager::Instance().Show(PanelType::NewsPanel);
      },
      [](int64_t, const ErrorViewModel&) {}, false);
  RequestDailyReward();
  // The manager may be null this early; OnMenuInjected then asks once it is there.
  if (IPromoManager* promos = _container.PromoManager()) promos->GetPromoData();
  const bool isFull = Engine::Files::FreeBytes(PathHelper::WorldsSavePath()) >> 20 <= LITTLE_ROOM;
  // The flag is used up only when the disk is full. An opening with enough room leaves it set, so
  // a later one can still warn.
  if (isFull && std::exchange(_showMemoryMessage, false)) StartRoutine(WarnOfLittleRoom());
}

void MainMenuPanel::ClickDailyReward() {
  Engine::ObjectRef ready;
  Bind("RewardReady", ready);
  // Presses the button that the last answer left showing, as a player would.
  PressPart(ready->IsActive() ? "RewardReady" : "RewardNotReady");
}

void MainMenuPanel::ClickPromo() { _promoIcon->Click(); }

IPlayTestFreeCoinsButton& MainMenuPanel::FreeCoins() const {
  Engine::Ref<FreeCoinsButton> button;
  Bind("FreeCoins", button);
  return *button;
}

// Asks for a promotion once the menu's services are there, which may be after the bar has opened.
void MainMenuPanel::OnMenuInjected() {
  IPromoManager* promos = _container.PromoManager();
  if (!promos || !UIManager::Instance().Has(PanelType::PromoPanel)) return;
  // Dropping the earlier subscription keeps a second injection from showing each promotion twice.
  // The new one is made before the data is asked for, so that an early answer is not missed.
  _promos.Clear();
  _promos.Add<&MainMenuPanel::ShowPromoIcon>(promos->CheckPromoCompleted, this);
  promos->GetPromoData();
}

void MainMenuPanel::ShowPromoIcon(const PromoPtr& promoData) {
  if (!promoData || !_promoIcon) return;  // the menu may be closing
  if (!promoData->Icon) return Core::DebugQel::LogError("Promo icon is null");
  _promoIcon->Show(promoData, true);
}

void MainMenuPanel::OnPause(bool isPaused) {
  // The reward may have become ready while the program was paused, so coming back asks again.
  if (!isPaused && IsOpen()) RequestDailyReward();
}

// --- The gift of the day

void MainMenuPanel::RequestDailyReward() {
  if (!UIManager::Instance().Has(PanelType::DailyRewardPanel)) return;
  // `self` is tested before IsOpen(), because `this` may no longer exist when the answer comes.
  _container.RestApiClient()->RequestDailyReward(
      [this, self = Root()](int64_t, const DailyRewardViewModel& reward) {
        if (self && IsOpen()) OnDailyRewardReceived(reward);
      },
      [](int64_t, const ErrorViewModel&) {});
}

void MainMenuPanel::OnDailyRewardReceived(const DailyRewardViewModel& reward) {
  const double secondsLeft = double(reward.TimeLeft) / Engine::Time::TICKS_PER_SECOND;
  // Names the day that the notification is for: with CurrentDay 3 it is "3" while that gift can be
  // claimed, otherwise "4".
  _container.GameServicesController()->ScheduleNotification(
      NotificationType::DailyReward, secondsLeft, std::to_string(reward.CurrentDay + (reward.CanClaim ? 0 : 1)));
  SetShown("RewardReady", reward.CanClaim);
  SetShown("RewardNotReady", !reward.CanClaim);
  // Opening and resuming can both bring an answer. Stopping the old wait first leaves at most one
  // running, and none once the gift can be claimed.
  _updateTimeLeft.Stop();
  if (!reward.CanClaim) _updateTimeLeft = StartRoutine(UpdateTimeLeft(secondsLeft));
}

Engine::Routine MainMenuPanel::UpdateTimeLeft(double seconds) {
  co_await Engine::Seconds(std::max(seconds, 1.0));  // an answer without time must not ask again at once
  RequestDailyReward();
}

Engine::Routine MainMenuPanel::WarnOfLittleRoom() {
  do co_await Engine::NextFrame();
  while (!UIManager::Instance().ActivePanel());  // the first screen of the menu would close the dialog
  const ILocalizationController& texts = *_container.LocalizationController();
  OneButtonPanelOptions warning;
  warning.MessageText = texts.GetDescription(UIElement::NotEnoughMemory);
  warning.OkButtonText = texts.GetDescription(UIElement::Accept);
  UIManager::Instance().Show(PanelType::DialogPanel, std::move(warning));
}

}  // namespace Qel::Quarvo
