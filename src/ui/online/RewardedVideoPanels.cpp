/*
 * Runs a rewarded video from the offer to the coins. The offer notes when a video starts, and the
 * advert events then decide whether it was watched; the start time doubles as the mark that a
 * video is playing. A watched video leads to the claim screen, or to the caller's callback if the
 * offer was opened with its own options. The claim screen collects by button, by timer or on
 * closing, and a flag lets only the first of these through.
 */
#include "ui/online/RewardedVideoPanels.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "engine/assets/Resources.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Sprite.h"
#include "helpers/values/Constants.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "ui/framework/UIManager.h"
#include "ui/online/CoinsPanel.h"
#include "ui/online/Requests.h"

namespace Qel::Quarvo {

// --- The offer. Only the first event of a video counts.

void RewardedVideoWatchPanel::OnCreate() {
  AddInnerPanels({PanelType::CoinsPanel});
  IAdvertisingController& adverts = *_container.AdvertisingController();
  WhileThere(adverts.OnRewardVideoShown.Subscribe([this] { _hasAppeared = true; }));
  WhileThere(adverts.OnRewardVideoWatch.Subscribe([this] { OnEnd(true); }));
  // A closing event does not say whether the video was seen to its end, so the time decides.
  WhileThere(adverts.OnRewardVideoClosed.Subscribe([this] { OnEnd(IsLongEnough()); }));
  WhileThere(adverts.OnRewardVideoFinished.Subscribe([this](bool isWhole) { OnEnd(isWhole || IsLongEnough()); }));
  OnClick("Watch", [this] { OnWatchButtonClicked(); });
}

void RewardedVideoWatchPanel::Open(PanelParams options) {
  Panel::Open(std::move(options));
  SetPlaying(false);
  SetText("RewardCost", std::to_string(_container.AdvertisingController()->RewardCost()));
}
void RewardedVideoWatchPanel::Close(bool bySystemButton) {
  // Cleared before the base class closes the screen, because OnEnd ignores every event while this
  // is below 0.
  _startTime = -1;  // later events of the video pay nothing
  Panel::Close(bySystemButton);
}

void RewardedVideoWatchPanel::OnWatchButtonClicked() {
  if (_startTime >= 0) Core::DebugQel::LogError("OnRewardVideoShown() Rewarded video is being played!");
  // Marked before the call, so that an event raised during it already finds a video playing. If no
  // video could be shown, the mark is taken back below.
  SetPlaying(true);
  if (_container.AdvertisingController()->ShowRewardVideo()) return;
  SetPlaying(false);
  ShowNotConnected();
  UIManager::Instance().RaiseBackClicked(false);
}

// Marks a video as playing. It covers the screen, but not from keys: they could begin another one.
void RewardedVideoWatchPanel::SetPlaying(bool isPlaying) {
  _startTime = isPlaying ? Engine::Time::Real() : -1;
  _hasAppeared = false;
  SetInteractable("Watch", !isPlaying);
}

bool RewardedVideoWatchPanel::IsLongEnough() const {
  // Loading alone earns nothing: the video must have appeared. The time runs from the press on the
  // button, so 12 s pass and exactly 10 s do not.
  return _hasAppeared && _startTime >= 0 && Engine::Time::Real() - _startTime > MinRewardedVideoDuration;
}

void RewardedVideoWatchPanel::OnEnd(bool isWatched) {
  if (_startTime < 0 || !IsOpen()) return;
  // Resets the state before anything else is called, so a second event for the same video stops at
  // the check above. The caller has worked out isWatched beforehand, while the start time was
  // still set.
  SetPlaying(false);
  const auto told = As<RewardedVideoWatchPanelOptions>(Options());
  // Without options of its own the offer leads to the claim screen. With them the callback, if
  // set, takes over the reward, and the offer just goes back.
  if (isWatched && !told) return UIManager::Instance().Show(PanelType::RewardedVideoClaimPanel);
  if (isWatched && told->Watched) told->Watched(*told);
  UIManager::Instance().RaiseBackClicked(false);
}

// --- The reward

void RewardedVideoClaimPanel::OnCreate() {
  AddInnerPanels({PanelType::CoinsPanel});
  OnClick("Collect", [this] { CollectReward(); });
  _flyingCoinSettings.Sprite = Engine::Resources::Load<Engine::Sprite>("Ui/Coins");
  _coinsLanded = _flyingSpriteController.OnComplete.Subscribe([this] {
    if (IsOpen()) UIManager::Instance().RaiseBackClicked(false);
  });
}

void RewardedVideoClaimPanel::Open(PanelParams options) {
  Panel::Open(std::move(options));
  _isCollected = false;
  SetInteractable("Collect", true);
  SetText("RewardCost", std::to_string(_container.AdvertisingController()->RewardCost()));
  StartRoutine(CollectLater());
}

void RewardedVideoClaimPanel::Close(bool bySystemButton) {
  Panel::Close(bySystemButton);
  // Leaving without pressing the button still collects. If the reward was collected before, or the
  // screen was never opened, the flag is already true and nothing happens.
  CollectReward();
  _flyingSpriteController.FinishFly();
}

Engine::Routine RewardedVideoClaimPanel::CollectLater() {
  constexpr float AUTO_COLLECT_AFTER = 5;  // s
  co_await Engine::Seconds(AUTO_COLLECT_AFTER);
  CollectReward();
}

void RewardedVideoClaimPanel::CollectReward() {
  // The button, the timer and Close all come here; the exchange lets one of them through for each
  // opening.
  if (std::exchange(_isCollected, true)) return;
  SetInteractable("Collect", false);
  CoinsController& coins = *_container.CoinsController();
  const int32_t promised = _container.AdvertisingController()->RewardCost();
  // The coins come also when the screen has gone.
  auto book = [this, self = Root(), &container = _container](const CoinsViewModel& now) {
    const int32_t before = container.CoinsController()->Coins();
    container.CoinsController()->SyncCoinsAmount(now);
    // Measured around the update, so the report and the animation use the real change: from 120 to
    // 150 gives 30, whatever was promised.
    const int32_t gained = container.CoinsController()->Coins() - before;
    container.AnalyticsReporter()->SendRewardCollect("Coins", Analytics::RewardSource::RewardedVideo, gained);
    if (self && IsOpen()) ShowCoins(gained);
  };
  // If the transaction fails, the promised reward is added to the balance held here: 100 coins and
  // 20 promised are booked as 120.
  coins.CreateTransaction({.Type = TransactionType::RequestCoinsForVideoAds}, book,
                          [book, &coins, promised](int64_t) { book({coins.Coins() + promised}); });
}

void RewardedVideoClaimPanel::ShowCoins(int32_t gained) {
  // The number of sprites is only for show and stays within its limits; the balance has been
  // updated already.
  _flyingCoinSettings.SpritesCount =
      std::clamp(gained, Constants::MinFlyingCoinsAmount, Constants::MaxFlyingCoinsAmount);
  Engine::ObjectRef start;
  Bind("RewardCost", start);
  _flyingSpriteController.ReleaseSprites(Root(), start, CoinsPanel::CoinTransformIn(*this, start), _flyingCoinSettings);
}

}  // namespace Qel::Quarvo
