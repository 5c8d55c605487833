// Coins for a video: the offer, and after it the reward.
#pragma once

#include <functional>

#include "ui/framework/PlayTests.h"
#include "ui/online/AnywherePanel.h"
#include "ui/widgets/FlyingSprites.h"

namespace Qel::Quarvo {

struct RewardedVideoWatchPanelOptions : PanelOptions {
  std::function<void(const RewardedVideoWatchPanelOptions&)> Watched;  // the screen then gives no reward itself
};

class RewardedVideoPanel : public AnywherePanel {  // the base of both screens
 public:
  using AnywherePanel::AnywherePanel;
  bool AddToOpeningHistory() const override { return false; }
};

class RewardedVideoWatchPanel final : public RewardedVideoPanel, public IPlayTestRewardedVideoWatchPanel {
 public:
  static constexpr PanelType TYPE = PanelType::RewardedVideoWatchPanel;
  static constexpr float MinRewardedVideoDuration = 10;  // s, after which a video that was closed counts as watched
  using RewardedVideoPanel::RewardedVideoPanel;

  PanelType Type() const override { return TYPE; }
  bool SystemBackButtonEnabled() const override { return _startTime < 0; }
  void Open(PanelParams options) override;
  void Close(bool bySystemButton) override;

  // For scripted play.
  void ClickWatch() override { PressPart("Watch"); }
  void ClickExit() override { PressPart("Back"); }

 protected:
  void OnCreate() override;

 private:
  void OnWatchButtonClicked();
  void SetPlaying(bool isPlaying);
  void OnEnd(bool isWatched);
  bool IsLongEnough() const;

  double _startTime = -1;     // of the video that plays, real time in s; below 0: none does
  bool _hasAppeared = false;  // whether the video was shown: a failed one counts as unwatched, however long it loaded
};

class RewardedVideoClaimPanel final : public RewardedVideoPanel {
 public:
  static constexpr PanelType TYPE = PanelType::RewardedVideoClaimPanel;
  using RewardedVideoPanel::RewardedVideoPanel;

  PanelType Type() const override { return TYPE; }
  void Open(PanelParams options) override;
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

 private:
  Engine::Routine CollectLater();
  void CollectReward();
  void ShowCoins(int32_t gained);

  bool _isCollected = true;
  FlyingSpritesSettings _flyingCoinSettings;
  FlyingSpriteController _flyingSpriteController;
  Engine::Subscription _coinsLanded;
};

}  // namespace Qel::Quarvo
