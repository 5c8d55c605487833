/*
 * Holds a dead player back until a countdown ends, then lets him accept the offer to return. Open
 * stores the offer and the end time, and starts a routine that compares that time with the clock
 * in each frame. The close of an interstitial moves the end time. Accepting clears the offer,
 * which also ends the routine.
 */
#include "ui/rounds/MinigameResurrectPanel.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "engine/frame/Time.h"
#include "engine/input/Input.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/DisplayTexts.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IAdvertisingController.h"
#include "ui/hud/HudButtons.h"

namespace Qel::Quarvo {

void MinigameResurrectPanel::OnCreate() {
  OnClick("Resurrect", [this] { OnResurrectButtonClicked(); });
  WhileThere(_container.AdvertisingController()->OnInterstitialClose.Subscribe([this] { OnInterstitialClosed(); }));
}

void MinigameResurrectPanel::Open(PanelParams options) {
  const auto offer = As<MinigameResurrectPanelOptions>(options);
  if (!offer) throw std::invalid_argument("There is nothing to come back from");
  Panel::Open(std::move(options));
  _container.AdvertisingController()->ShowWithTimeCheckInterstitial(false, {});
  // Offers are compared by pointer: the same one again keeps its end time and goes on where it
  // was.
  if (_offer != offer) {
    _offer = offer;
    _canResurrect = false;
    _readyAt = Engine::Time::Now() + offer->ResurrectTimeout;
    ShowReason();
    SetShown("Resurrect", true);
  }
  StartRoutine(CountDown());
}

void MinigameResurrectPanel::ShowReason() const {
  const ILocalizationController& texts = *_container.LocalizationController();
  std::string reason;
  if (_offer->IsSelfInflictedDeath) {
    reason = GetCauseOfDeath(texts, _offer->CauseOfDeath);
  } else {
    reason = texts.GetDescription(UIElement::SlainByTheEggWarsPlayer);
    // A text without the mark stays as it is; otherwise only its first mark is replaced.
    if (const size_t at = reason.find(REPLACING_MARK); at != std::string::npos)
      reason.replace(at, REPLACING_MARK.size(), _offer->HitterNickname);
  }
  SetPlainText("Reason", reason);
  SetShown("Reason", true);
}

// Counts down until the button works. The key for actions in the world presses it, too: there the pointer is hidden.
Engine::Routine MinigameResurrectPanel::CountDown() {
  const auto action = Engine::Input::Action("Action");
  for (; _offer; co_await Engine::NextFrame()) {
    const double left = _readyAt - Engine::Time::Now();
    const bool isReady = left <= 0 || _offer->ShouldBeCanceled;
    SetInteractable("Resurrect", isReady);
    const std::string key = KeyFor("Action");
    SetShown("Resurrect/Key", isReady && !key.empty());
    SetText("Resurrect/Key/Text", key);
    if (!isReady) {
      // Rounded up: 2.3 s left shows 3 and 0.4 s shows 1, so 0 never appears. With a timeout of 10
      // the reason goes once less than 5 s are left; with 5 or less it stays.
      SetText("Resurrect/Text", std::to_string(int(std::ceil(left))));
      if (left < _offer->ResurrectTimeout - DEATH_MESSAGE_TIME) SetShown("Reason", false);
    } else if (!std::exchange(_canResurrect, true)) {
      SetText("Resurrect/Text", "@RespawnButton");
    } else if (Engine::Input::WentDown(action)) {
      OnResurrectButtonClicked();
    }
  }
}

void MinigameResurrectPanel::OnInterstitialClosed() {
  // Seconds of real time since the death count as waited, in whole numbers. With a timeout of 10
  // and 7.6 s gone, floor gives 7 and 3 s remain.
  if (_offer)
    _readyAt = Engine::Time::Now() + _offer->ResurrectTimeout - std::floor(Engine::Time::Real() - _offer->DeathTime);
}

// Accepts the offer. Its button works once.
void MinigameResurrectPanel::OnResurrectButtonClicked() {
  SetShown("Resurrect", false);
  // Emptied before the call, so a second press finds no offer, and a new offer opened by the
  // callback isn't wiped afterwards.
  if (const auto offer = std::exchange(_offer, nullptr); offer && offer->ResurrectActivated)
    std::function(offer->ResurrectActivated)();
}

}  // namespace Qel::Quarvo
