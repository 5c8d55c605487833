/*
 * Shows the balance of the CoinsController and follows its changes. An open panel counts towards
 * the new number in a routine, a closed one prints it at once. The service is asked on creation,
 * and again after a failure when the connection returns.
 */
#include "ui/online/CoinsPanel.h"

#include <algorithm>
#include <utility>

#include "engine/anim/Tween.h"
#include "engine/base/Vec.h"
#include "engine/frame/Time.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/INetRoot.h"
#include "ui/online/Requests.h"

namespace Qel::Quarvo {

void CoinsPanel::OnCreate() {
  CoinsController& coins = *_container.CoinsController();
  Print(coins.Coins());
  _subscriptions.Add<&CoinsPanel::OnCoinsCountChanged>(coins.OnCoinsCountChanged, this);
  WhileThere(_container.NetRoot()->InternetConnectionStatusChanged.Subscribe([this](bool isThere) {
    // The flag is cleared before asking, so that another failure can set it again.
    if (isThere && std::exchange(_isBalanceMissing, false)) RequestBalance();
  }));
  RequestBalance();
}

void CoinsPanel::RequestBalance() {
  // The qualifier is needed: the method hides the free function of the same name.
  Quarvo::RequestBalance(_container, [this, self = Root()](int64_t, const ErrorViewModel&) {
    if (self) _isBalanceMissing = true;
  });
}

void CoinsPanel::Open(PanelParams options) {
  Panel::Open(std::move(options));
  UpdateCoinsAmount(_container.CoinsController()->Coins());
}

Engine::ObjectRef CoinsPanel::CoinTransform() const {
  Engine::ObjectRef coin;
  Bind("Coin", coin);
  return coin;
}

Engine::ObjectRef CoinsPanel::CoinTransformIn(Panel& screen, const Engine::ObjectRef& start) {
  const InnerPanelContainer* counter = screen.FindInner(TYPE);
  const auto* coins = counter ? dynamic_cast<const CoinsPanel*>(counter->Panel) : nullptr;
  return coins ? coins->CoinTransform() : start;
}

void CoinsPanel::OnCoinsCountChanged(int32_t, int32_t now) { UpdateCoinsAmount(now); }

void CoinsPanel::UpdateCoinsAmount(int32_t coins) {
  // Two runs at once would both write _shown. The new run starts from the number now on screen.
  _coinsChanging.Stop();
  if (IsOpen())
    _coinsChanging = StartRoutine(CountTo(coins));
  else
    Print(coins);
}

// Runs the shown number to a new balance. Every frame closes a part of what is left.
Engine::Routine CoinsPanel::CountTo(int32_t coins) {
  constexpr float TIME_SCALE = 4;  // s
  for (float t = 0; t <= 1 && _shown != coins; co_await Engine::NextFrame()) {
    t += Engine::Time::Delta() / TIME_SCALE;
    const float share = std::clamp(Engine::Eased(Engine::Ease::InOutCubic, std::min(t, 1.0f)), 0.0f, 1.0f);
    // The share applies to the rest: from 100 to 200, a share of 0.1 prints 110, and another 0.1
    // prints 119.
    Print(_shown + Engine::RoundToInt(share * float(coins - _shown)));
  }
  // Prints the exact balance, also when the loop did not run because it was shown already.
  Print(coins);
}

void CoinsPanel::Print(int32_t coins) {
  _shown = coins;
  SetText("Amount", CoinsString());
}

}  // namespace Qel::Quarvo
