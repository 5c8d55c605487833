/*
 * Shows the daily gift as a chest to claim, or as a grid of days with a countdown once it is
 * taken. Open requests the state, and ShowState picks the view. A claim syncs the balance, lets
 * the chest open and sends coins flying; when they have landed, the state is requested again and
 * the view follows it. The end of the countdown requests it too. Both views index the rewards by
 * day, which RequestState makes possible by turning away states without rewards or with a day
 * below 1.
 */
#include "ui/online/DailyRewardPanel.h"

#include <algorithm>
#include <cmath>

#include "core/RandomManager.h"
#include "engine/assets/Resources.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Sprite.h"
#include "engine/platform/Device.h"
#include "engine/scene/Template.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"
#include "helpers/values/Constants.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/ISoundManager.h"
#include "ui/framework/UIManager.h"
#include "ui/online/CoinsPanel.h"
#include "ui/online/Requests.h"

namespace Qel::Quarvo {

namespace {

using Engine::Vec3;

constexpr int MANY_COINS = 500;  // coins that fill a bag

// How the closed chest hops: units, degrees, seconds.
struct Span {
  float Min, Max;
  float At(float share) const { return Min + (Max - Min) * share; }
  // The reverse of At, held within 0 and 1. Max must exceed Min, or this divides by zero.
  float ShareOf(float value) const { return std::clamp((value - Min) / (Max - Min), 0.0f, 1.0f); }
};
constexpr Span JUMP_DELAY{0.25f, 0.75f}, JUMP_STRENGTH{150, 250}, JUMP_TURN{20, 30};
constexpr float JUMP_DURATION = 0.5f, TURN_DURATION = 0.75f, TURN_ASIDE = 15, SHADOW_SCALING = 0.2f;
constexpr float LANDING_TILT = 15, LANDING_DURATION = 0.25f;

float Random(Span span) { return span.At(Core::RandomManager::NextFloat()); }

std::string PrintTime(int64_t seconds) {
  // The day part appears from 24 hours on: 93784 seconds give "1.02:03:04", 3599 give "00:59:59".
  const std::string days = seconds >= 86400 ? std::to_string(seconds / 86400) + "." : "";
  return days + FillText("{0:D2}:{1:D2}:{2:D2}", {int(seconds / 3600 % 24), int(seconds / 60 % 60), int(seconds % 60)});
}

}  // namespace

DailyRewardPanel::DailyRewardPanel(IServiceLocator& container) : _container(container) {}

void DailyRewardPanel::OnCreate() {
  AddInnerPanels({PanelType::CoinsPanel});
  OnClick("Claim", [this] { OnClaimClicked(); });
  OnClick("ClosedChest", [this] { OnClaimClicked(); });
  _flyingCoinsSettings.Sprite = Engine::Resources::Load<Engine::Sprite>("Ui/Coins");
  _coinsLanded = _flyingSpriteController.OnComplete.Subscribe([this] { OnCoinsFlyingFinished(); });
}

std::string DailyRewardPanel::TextForSocialSharing() const {
  return FillText(_container.LocalizationController()->GetDescription(UIElement::ShareTextDailyRewardPanel),
                  {Engine::Device::Info().PackageId});
}

void DailyRewardPanel::Open(PanelParams options) {
  Panel::Open(std::move(options));
  // A claim from an earlier opening may still be running or have been answered while the panel was
  // closed, so both flags start anew.
  _isClaiming = _isClaimed = false;
  SetShown("ClaimContainer", false);
  SetShown("RewardsContainer", false);
  SetShown("NoConnection", false);
  RequestState([this] {
    ShowNotConnected();
    // _hasState survives closing, so without a connection the state of an earlier opening is shown
    // again.
    _hasState ? ShowState() : SetShown("NoConnection", true);  // an empty screen says why
  });
  // Comes after RequestState, which sets the _request that the spinner is given.
  UIManager::Instance().SpinnerPanel.Open({_request, Spinner::VisibilityMode::WithUnblockedHeader});
}

void DailyRewardPanel::Close(bool bySystemButton) {
  // Read before Panel::Close changes it, so closing a closed panel stops here.
  const bool wasOpen = IsOpen();
  Panel::Close(bySystemButton);
  if (!wasOpen) return;
  UIManager::Instance().SpinnerPanel.Close();
  if (_request) _request->Cancel();
  _request = nullptr;
  _updateTimeLeft.Stop();
  StopClosedChestJumping();
  // By now the panel counts as closed, so OnCoinsFlyingFinished would request nothing if it were
  // called from here.
  _flyingSpriteController.FinishFly();
}

// --- The state of the gifts

void DailyRewardPanel::RequestState(std::function<void()> failed) {
  _request = _container.RestApiClient()->RequestDailyReward(
      [this, self = Root(), failed](int64_t, const DailyRewardViewModel& state) {
        if (!self || !IsOpen()) return;
        // Guards the views: no rewards would mean a remainder by zero, and day 0 would wrap to a
        // huge index. Such an answer counts as a failure.
        const bool hasDay = !state.Rewards.empty() && state.CurrentDay >= 1;
        if (hasDay)
          OnDailyRewardReceived(state);
        else if (failed)
          failed();
      },
      [this, self = Root(), failed](int64_t status, const ErrorViewModel&) {
        // An aborted request, as after Close, is not a failure to report. Without `failed` the
        // screen just stays as it is.
        if (failed && status != IRestApiClient::AbortedErrorCode && self && IsOpen()) failed();
      });
}

void DailyRewardPanel::OnDailyRewardReceived(const DailyRewardViewModel& state) {
  _dailyRewardViewModel = state;
  _hasState = true;
  // Set before ShowState, because ShowDays subtracts the time that has passed since.
  _receivedTime = Engine::Time::Real();
  ShowState();
}

void DailyRewardPanel::ShowState() {
  const bool canClaim = _dailyRewardViewModel.CanClaim;
  SetShown("NoConnection", false);
  SetShown("ClaimContainer", canClaim);
  SetShown("RewardsContainer", !canClaim);
  _updateTimeLeft.Stop();
  canClaim ? ShowClaim() : ShowDays();
}

void DailyRewardPanel::ShowClaim() {
  _isClaimed = false;  // the last claim may have been answered while no chest was shown
  const std::vector<int32_t>& rewards = _dailyRewardViewModel.Rewards;
  // Days count from 1 and start over after the last reward: with 7 rewards, day 7 takes index 6
  // and day 8 index 0.
  const int32_t amount = rewards[size_t(_dailyRewardViewModel.CurrentDay - 1) % rewards.size()];
  const auto [least, most] = std::ranges::minmax(rewards);
  // Places today's gift between the smallest and the largest: with rewards from 50 to 250, a gift
  // of 100 gives 0.25, and so a quarter of the way from the fewest to the most flying coins,
  // rounded up. Equal rewards give 0.
  const float share = most > least ? float(amount - least) / float(most - least) : 0;
  const Span coins{float(Constants::MinFlyingCoinsAmount), float(Constants::MaxFlyingCoinsAmount)};
  _flyingCoinsSettings.SpritesCount = int(std::ceil(coins.At(share)));
  SetText("ClaimAmount", std::to_string(amount));
  SetShown("Claim", true);
  SetShown("ClosedChest", true);
  SetShown("OpenedChest", false);
  StartClosedChestJumping();
}

void DailyRewardPanel::ShowDays() {
  const ILocalizationController& texts = *_container.LocalizationController();
  const std::vector<int32_t>& rewards = _dailyRewardViewModel.Rewards;
  const auto source = Engine::Resources::Load<Engine::Template>("UI/DailyRewardBanner");
  Engine::ObjectRef grid;
  Bind("Grid", grid);
  // Banners are reused between calls and only missing ones are made. The loop below hides those
  // beyond the rewards.
  while (source && _dailyRewardBanners.size() < rewards.size())
    _dailyRewardBanners.push_back(Engine::Instantiate(*source, grid));
  const size_t today = size_t(_dailyRewardViewModel.CurrentDay - 1) % rewards.size();
  for (size_t i = 0; i < _dailyRewardBanners.size(); ++i) {
    const Engine::ObjectRef& banner = _dailyRewardBanners[i];
    banner->SetActive(i < rewards.size());
    if (i >= rewards.size()) continue;
    // Today counts as collected, because the grid is shown only when nothing can be claimed.
    const bool isCollected = i <= today;
    auto show = [&](const char* part, bool isOn) { banner->Child(part)->SetActive(isOn); };
    show("Today", i == today);
    show("Check", isCollected);
    show("Coins", !isCollected && rewards[i] < MANY_COINS);
    show("Bag", !isCollected && rewards[i] >= MANY_COINS);
    banner->Child("Day")->Find<Engine::Label>()->SetText(
        i == today ? texts.GetDescription(UIElement::Today)
                   : FillText("{0} {1}", {texts.GetDescription(UIElement::DailyRewardDay), int(i) + 1}));
    banner->Child("Amount")->Find<Engine::Label>()->SetText(std::to_string(rewards[i]));
  }
  // TimeLeft was true on receipt. If 100 seconds were left then and 30 have passed, the timer
  // starts at 70.
  StartTimer(_dailyRewardViewModel.TimeLeft / Engine::Time::TICKS_PER_SECOND -
             int64_t(Engine::Time::Real() - _receivedTime));
}

void DailyRewardPanel::StartTimer(int64_t seconds) {
  _updateTimeLeft.Stop();
  // An overdue state starts at 0: the label shows zero for a second, then the state is requested.
  _updateTimeLeft = StartRoutine(UpdateTimeLeft(std::max<int64_t>(seconds, 0)));
}
Engine::Routine DailyRewardPanel::UpdateTimeLeft(int64_t seconds) {
  const std::string text = _container.LocalizationController()->GetDescription(UIElement::DailyRewardNextRewardText);
  // Measuring against a fixed end keeps late frames from adding up. From 10 seconds, a wait of
  // 1.02 leaves 8.98, shown as 9.
  const double end = Engine::Time::Real() + double(seconds);
  // Each wait is a little too long, so that rounding down would leave out the first second.
  for (int64_t left = seconds; left >= 0; left = std::llround(end - Engine::Time::Real())) {
    SetText("TimeToNextReward", FillText(text, {PrintTime(left)}));
    co_await Engine::RealSeconds(1);
  }
  RequestState();
}

// --- The chest

void DailyRewardPanel::OnClaimClicked() {
  // The exchange marks the claim as running, so a second click, on the button or the chest, sends
  // nothing until an answer clears it.
  if (_isClaimed || std::exchange(_isClaiming, true)) return;
  const int32_t before = _container.CoinsController()->Coins();
  _container.RestApiClient()->ClaimDailyReward(
      [this, self = Root(), &container = _container, before](int64_t, const CoinsViewModel& answer) {
        // The reward is reported as the growth of the balance: 120 before and 170 after give 50. A
        // negative balance is not reported.
        if (answer.Coins >= 0)
          container.AnalyticsReporter()->SendRewardCollect("Coins", Analytics::RewardSource::DailyBonus,
                                                           answer.Coins - before);
        // Done even when the panel has gone, since the coins were paid. Close does not cancel a
        // claim, as it is not stored in _request.
        container.CoinsController()->SyncCoinsAmount(answer);
        if (self && IsOpen()) OnClaimed(answer);
      },
      [this, self = Root(), &container = _container](int64_t status, const ErrorViewModel& error) {
        // A lost answer does not tell whether the gift was paid, so the balance is asked for, with
        // or without the panel.
        if (status != IRestApiClient::AbortedErrorCode) RequestBalance(container);
        if (!self) return;
        _isClaiming = false;
        if (status != 400) return TellNotConnected(self)(status, error);
        if (IsOpen()) RequestState();  // the gift was taken already, perhaps on another device
      });
}

// The gift was paid. The chest finishes its hop before it opens.
void DailyRewardPanel::OnClaimed(const CoinsViewModel&) {
  _isClaiming = false;
  _isClaimed = true;
  SetShown("Claim", false);
  // Hangs on the end of the hop, the same event with which StartClosedChestJumping begins the next
  // one.
  _closedChestAnim.OnComplete([this] { ReleaseTheCoins(); });
}

void DailyRewardPanel::StopClosedChestJumping() {
  // Rewound before it is killed, because the jump is relative: a chest left in mid-air would start
  // its next hop from there.
  _closedChestAnim.Rewind(false);
  _closedChestAnim.Kill();
}

void DailyRewardPanel::OnCoinsFlyingFinished() {
  // Only a landing that follows a claim requests the state, and only once.
  if (IsOpen() && std::exchange(_isClaimed, false)) RequestState();
}

void DailyRewardPanel::StartClosedChestJumping() {
  Engine::ObjectRef chest, picture, shadow;
  Bind("ClosedChest", chest);
  Bind("ClosedChest/Picture", picture);
  Bind("ChestShadow", shadow);
  StopClosedChestJumping();
  // Two draws make high hops rarer: the ceiling lies between 200 and 250, the power between 150
  // and that ceiling. A power of 185 gives a share of 185 / 250 = 0.74 for shadow and tilt, and a
  // turn of 20 + 0.35 * 10 = 23.5 degrees to a random side.
  const float most = Random({0.8f * JUMP_STRENGTH.Max, JUMP_STRENGTH.Max});
  const float power = Random({JUMP_STRENGTH.Min, most}), share = power / JUMP_STRENGTH.Max;
  const float turn = JUMP_TURN.At(JUMP_STRENGTH.ShareOf(power)) * (Core::RandomManager::Next(0, 2) ? 1.0f : -1.0f);
  _closedChestAnim = Engine::Tween();
  _closedChestAnim.Delay(Random(JUMP_DELAY))
      .Append(Engine::JumpTo(chest, Vec3(0), power, 1, JUMP_DURATION).SetRelative())
      .Join(Engine::PunchRotation(chest, {0, TURN_ASIDE, turn}, TURN_DURATION, 1, 0))
      .Join(Engine::PunchScale(shadow, Vec3(-SHADOW_SCALING * share), JUMP_DURATION, 1, 1))
      .Insert(JUMP_DURATION, Engine::PunchRotation(picture, {LANDING_TILT * share, 0, 0}, LANDING_DURATION, 1, 1))
      .SetOwner(chest)
      .OnComplete([this] { StartClosedChestJumping(); })
      .Play();
}

void DailyRewardPanel::ReleaseTheCoins() {
  if (!IsOpen()) return;
  _container.SoundsManager()->PlayClaimReward();
  SetShown("ClosedChest", false);
  SetShown("OpenedChest", true);
  Engine::ObjectRef chest, sparkles;
  Bind("OpenedChest", chest);
  Bind("Sparkles", sparkles);
  Engine::PunchScale(chest, Vec3(0.2f), 0.6f, 2);
  constexpr int SPARKLES = 8;
  for (int i = 0; i < SPARKLES && i < sparkles->ChildCount(); ++i) {
    const Engine::ObjectRef sparkle = sparkles->ChildAt(i);
    // Spreads the sparkles evenly over a circle: number 2 gets a quarter turn and flies along y by
    // 260. A template with fewer than 8 leaves gaps.
    const float angle = float(i) * 6.2832f / SPARKLES;
    sparkle->SetActive(true);
    Engine::RectNode::Of(*sparkle).SetAnchoredPosition({});  // the last gift left it at the edge
    Engine::MoveTo(sparkle, Vec3(std::cos(angle), std::sin(angle), 0) * 260.0f, 0.7f)
        .SetEase(Engine::Ease::OutQuad)
        .SetRelative()
        .OnComplete([sparkle] {
          // The sparkle may have been destroyed before its flight ends.
          if (sparkle) sparkle->SetActive(false);
        });
  }
  // The coins fly to the counter of the inner CoinsPanel, in the number that ShowClaim chose.
  // Their landing calls OnCoinsFlyingFinished.
  _flyingSpriteController.ReleaseSprites(Root(), chest, CoinsPanel::CoinTransformIn(*this, chest),
                                         _flyingCoinsSettings);
}

}  // namespace Qel::Quarvo
