// A gift of coins every day: a chest that waits to be opened, and then the days of the row with the time until the
// next.
#pragma once

#include <functional>
#include <vector>

#include "engine/anim/Tween.h"
#include "shell/ports/IRestApiClient.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"
#include "ui/widgets/FlyingSprites.h"

namespace Qel::Quarvo {

class IServiceLocator;

class DailyRewardPanel final : public Panel, public IPlayTestDailyRewardPanel {
 public:
  static constexpr PanelType TYPE = PanelType::DailyRewardPanel;
  explicit DailyRewardPanel(IServiceLocator& container);

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Image; }
  std::string TextForSocialSharing() const override;
  void Open(PanelParams options) override;
  void Close(bool bySystemButton) override;

  void ClickClaim() override { PressPart("Claim"); }  // for scripted play

 protected:
  void OnCreate() override;
  void OnDestroy() override { _closedChestAnim.Kill(); }

 private:
  void RequestState(std::function<void()> failed = {});
  void OnDailyRewardReceived(const DailyRewardViewModel& state);
  void ShowState();
  void ShowClaim();
  void ShowDays();
  void OnClaimClicked();
  void OnClaimed(const CoinsViewModel& answer);
  void StartTimer(int64_t seconds);
  Engine::Routine UpdateTimeLeft(int64_t seconds);
  void StartClosedChestJumping();
  void StopClosedChestJumping();  // and puts the chest back on the ground
  void OnCoinsFlyingFinished();
  void ReleaseTheCoins();

  IServiceLocator& _container;
  DailyRewardViewModel _dailyRewardViewModel;
  double _receivedTime = 0;  // real time, s
  bool _hasState = false, _isClaiming = false, _isClaimed = false;
  RestRequest _request;
  Engine::RunRef _updateTimeLeft;
  std::vector<Engine::ObjectRef> _dailyRewardBanners;
  FlyingSpritesSettings _flyingCoinsSettings;
  FlyingSpriteController _flyingSpriteController;
  Engine::Tween _closedChestAnim;
  Engine::Subscription _coinsLanded;
};

}  // namespace Qel::Quarvo
