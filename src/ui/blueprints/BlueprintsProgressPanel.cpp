/*
 * Shows how much of the current guide is built, and lets the player finish or remove it. Events of
 * the BlueprintManager choose the guide and refresh its counts, while the bar follows the placed
 * count frame by frame. Finishing goes in rounds: CompleteBlueprint starts a fill,
 * RemovedFromWaitlist hears of its end, and CompleteSoon starts the next. The buttons are off
 * during a round; Activate turns them on again, or DetectActivity if nothing happens.
 */
#include "ui/blueprints/BlueprintsProgressPanel.h"

#include <algorithm>

#include "blueprints/guides/BlueprintManager.h"
#include "engine/ui/Button.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "helpers/game/LocalPlayer.h"
#include "kitlo/records/PlayerData.h"
#include "shell/EventManager.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "ui/blueprints/InstantBuild.h"
#include "ui/dialogs/AskToDelete.h"
#include "ui/framework/UIManager.h"
#include "ui/widgets/ProgressBar.h"

namespace Qel::Quarvo {

using Self = BlueprintsProgressPanel;

Engine::ObjectRef Self::Part(const char* name) const { return Engine::FindPart(Engine::ObjectRef(&Object()), name); }

// Looks at the whole tree, so it is false under a hidden parent even while "Frame" itself is
// active.
bool Self::IsSeen() const { return Object().IsActiveInTree(); }

void Self::OnCreate() {
  _progressBar = Part("Progress")->Add<ProgressBar>();
  _progressBar->Init(ProgressBarType::TiledHorizontal);
  const auto listen = [this](const char* button, void (Self::*run)()) {
    _presses.push_back(Part(button)->Find<Engine::Button>()->Clicked.Subscribe([this, run] { (this->*run)(); }));
  };
  listen("FinishAllButton", &Self::OnBuyAllButtonClicked);
  listen("RemoveButton", &Self::OnRemoveBlueprintButtonClicked);
  // The same test lets OnBuyAllButtonClicked build without a purchase, so no price is shown where
  // none is asked.
  Part("Price")->SetActive(HasCoins(_container));
  Part("Cost")->Find<Engine::Label>()->SetText(std::to_string(Blueprint::InstantPlacePrice));
  Part("Frame")->SetActive(false);
  _phases.Add<&Self::OnInjectedGame>(_container.InjectedGame, this);
  _phases.Add<&Self::OnEjectedGame>(_container.EjectedGame, this);
}

void Self::OnInjectedGame() {
  BlueprintManager* manager = _container.BlueprintManager();
  // Without a manager nothing is subscribed, and the frame stays hidden for that game.
  if (!manager) return;
  const auto listen = [this](Engine::Event<const BlueprintDimensions&>& event,
                             void (Self::*run)(const BlueprintDimensions&)) {
    _events.push_back(event.Subscribe([this, run](const BlueprintDimensions& guide) { (this->*run)(guide); }));
  };
  listen(manager->BlueprintInstanceCreated, &Self::BlueprintInstanceCreated);
  listen(manager->BlueprintOnSightChanged, &Self::BlueprintOnSightChanged);
  listen(manager->BlueprintInstanceChanged, &Self::BlueprintInstanceChanged);
  listen(manager->BlueprintInstanceRemoved, &Self::BlueprintInstanceRemoved);
  listen(manager->RemovedFromWaitlist, &Self::RemovedFromWaitlist);
  _events.push_back(
      _container.EventManager()->DisableUiRequested.Subscribe([this](bool state) { OnDisableUiRequested(state); }));
}

// --- Events of guides

void Self::BlueprintInstanceCreated(const BlueprintDimensions& guide) {
  // Cleared first, so that the call below hides the previous guide at once and does not hold its
  // full count for a second.
  _animateOnFinish = false;
  Activate(false);
  _current = guide;
  Activate(true);
  RefreshData(guide);
}

void Self::BlueprintOnSightChanged(const BlueprintDimensions& guide) {
  const bool isShown = Part("Frame")->IsActive();
  // The guide already shown is left alone, which keeps a running count and the state of its
  // buttons.
  if (isShown && guide == _current) return;
  _animateOnFinish = false;
  _current = guide;
  // A default value means that no guide is in sight.
  const bool isAny = guide != BlueprintDimensions();
  Activate(isAny);
  if (isAny) RefreshData(guide);
}

void Self::BlueprintInstanceChanged(const BlueprintDimensions& guide) {
  if (!Part("Frame")->IsActive() || guide != _current) return;
  // Tells a waiting DetectActivity that blocks are changing, so it leaves the buttons off.
  _activityDetected = true;
  RefreshData(guide);
}

void Self::BlueprintInstanceRemoved(const BlueprintDimensions& guide) {
  if (guide.Guid != _current.Guid) return;
  // `_animateOnFinish` is left as it is, so a guide that was being finished still shows its full
  // count before it goes.
  _current = {};
  Activate(false);
}

// A fill of many blocks has ended. If it was to finish the guide, another one follows, until one builds nothing.
void Self::RemovedFromWaitlist(const BlueprintDimensions& guide) {
  if (guide.Guid != _current.Guid || !IsSeen()) return;
  const CountBlocksData now = _container.BlueprintManager()->CountBlocks(guide.Guid);
  if (!now.BuildAll || now.IsEmpty() || now.Completed()) {
    // No real count is -1, so the next series of rounds starts without a match.
    _lastCount = -1;
    return;
  }
  _animateOnFinish = false;
  // Compares the blocks left now with those left after the round before. With 500, 200 and 200
  // left, the first two rounds pass false and the third passes true: it built nothing, so the
  // guide is just finished.
  StartRoutine(CompleteSoon(guide.Guid, now.Count == std::exchange(_lastCount, now.Count)));
}

// Goes on in the next frame, since the guide is still at work in this one.
Engine::Routine Self::CompleteSoon(KitloCore::Guid guid, bool justFinishIt) {
  // `guid` is a copy, because a reference could dangle while the routine waits.
  co_await Engine::NextFrame();
  CompleteBlueprint(guid, justFinishIt);
}

// Enables the buttons again when no block could be built.
Engine::Routine Self::DetectActivity() {
  co_await Engine::Seconds(5);
  if (!_activityDetected) EnableButtons(true);
}

void Self::OnDisableUiRequested(bool state) {
  // When the UI comes back, a pending finish is dropped; the flag is cleared before Activate, so
  // the frame hides at once.
  if (!state && std::exchange(_animateOnFinish, false)) Activate(false);
}

// --- The progress bar

void Self::Activate(bool state) {
  // Also keeps a DetectActivity that is still waiting from changing the buttons later.
  _activityDetected = true;
  if (!state && _animateOnFinish && IsSeen()) {  // shows the full count for a moment
    // Stopped before ShowCount, which would otherwise draw the bar at the animation's cursor and
    // not at the full count.
    _counting.Stop();
    ShowCount(_countBlocksData.InitialBlockCount);
    if (!_hiding.IsRunning()) _hiding = StartRoutine(HideSoon());
    return;
  }
  _counting.Stop();
  _hiding.Stop();
  _animateOnFinish = false;
  // Makes the next RefreshData start the bar at the placed count, without counting up from another
  // guide's value.
  _animationCursor = -1;
  EnableButtons(true);
  Part("Frame")->SetActive(state);
}

Engine::Routine Self::HideSoon() {
  co_await Engine::Seconds(1);
  _animateOnFinish = false;
  // Not done through Activate, which would stop this very routine.
  Part("Frame")->SetActive(false);
}

void Self::RefreshData(const BlueprintDimensions& guide) {
  const CountBlocksData now = _container.BlueprintManager()->CountBlocks(guide.Guid);
  if (now.IsEmpty()) return;
  const bool isNew = _animationCursor < 0 || !IsSeen();
  _countBlocksData = now;
  Part("Title")->Find<Engine::Label>()->SetPlainText(now.Name);
  // With 120 blocks at the start and 45 left, 75 are placed.
  const int placed = now.InitialBlockCount - now.Count;
  if (isNew) _animationCursor = placed;
  ShowCount(placed);
  // A running routine reads the counts anew in each frame, so it needs no restart.
  if (!_counting.IsRunning() && _animationCursor != placed) _counting = StartRoutine(AnimateCount());
}

void Self::ShowCount(int placed) {
  const int total = _countBlocksData.InitialBlockCount;
  Part("Count")->Find<Engine::Label>()->SetText(FillText(ProgressTextMask, {placed, total}));
  // The label shows the true count at once, while the bar follows the cursor as long as the
  // routine runs.
  _progressBar->SetProgress(float(_counting.IsRunning() ? _animationCursor : placed), float(total));
}

// Counts up block by block; many blocks at once go by in some seconds.
Engine::Routine Self::AnimateCount() {
  constexpr int SLOW = 300;
  for (;;) {
    const int placed = _countBlocksData.InitialBlockCount - _countBlocksData.Count;
    const int left = placed - _animationCursor;
    // The step is 1/300 of the total, but at least 1: 3000 blocks go by 10 a frame, 150 by 1.
    // `min` keeps it from passing the target. If blocks were taken away, `left` is negative and
    // the bar drops back in one step.
    _animationCursor += left > 0 ? std::min(left, std::max(_countBlocksData.InitialBlockCount / SLOW, 1)) : left;
    _progressBar->SetProgress(float(_animationCursor), float(_countBlocksData.InitialBlockCount));
    if (_animationCursor == placed) co_return;
    co_await Engine::NextFrame();
  }
}

// --- Buttons

void Self::EnableButtons(bool on) {
  for (const char* button : {"FinishAllButton", "RemoveButton"})
    Part(button)->Find<Engine::Button>()->SetInteractable(on);
}

void Self::Press(const char* button) const {
  const auto control = Part(button)->Find<Engine::Button>();
  // Does nothing for a hidden or disabled button, as a player could not press it either.
  if (control->Object().IsActive() && control->IsInteractable()) control->Press();
}

void Self::OnBuyAllButtonClicked() {
  const BlueprintData* guide = _container.BlueprintManager()->TryGetBlueprintData(_current.Guid);
  IClientPlayerController* player = LocalPlayer(_container);
  if (!guide || !player) return;
  const Vector3i feet = player->CurrentPosWorld();
  // Refuses to build while the player stands in the guide's box in the same dimension, testing the
  // block at the feet and the one above.
  if (guide->DimType == player->PlayerData().DimensionType &&
      (guide->QueryBlueprintInRange(feet) || guide->QueryBlueprintInRange(feet + Vector3i::Up)))
    return UIManager::Instance().Show(
        PanelType::AlertPanel,
        AlertPanelOptions(_container.LocalizationController()->GetDescription(UIElement::CanNotMurePlayer)));
  // A guide that is already bought is not paid for twice.
  if (!HasCoins(_container) || guide->IsBought) return CompleteBlueprint(_current.Guid);
  const Engine::ObjectRef self(&Object());
  // Turned off before buying starts, so a second press cannot buy again while the first is under
  // way.
  EnableButtons(false);
  const bool isBuying = BuyInstantBuild(
      _container, guide->Uid,
      [this, self, guid = _current.Guid] {
        if (self) CompleteBlueprint(guid);
      },
      [this, self] {
        if (self) EnableButtons(true);
      });
  if (!isBuying) EnableButtons(true);
}

void Self::CompleteBlueprint(const KitloCore::Guid& guid, bool justFinishIt) {
  BlueprintManager& manager = *_container.BlueprintManager();
  BlueprintData* guide = manager.TryGetBlueprintData(guid);
  if (!guide) return;
  if (IClientPlayerController* player = LocalPlayer(_container); player && guide->IsLoaded()) player->EnableFly(true);
  // A negative result ends the attempt before the buttons or flags change. With `justFinishIt` no
  // further fill is tried.
  if (!justFinishIt && manager.TryFinishBlueprint(guid) < 0) return;
  // Only the guide on show may hold its full count when it goes.
  _animateOnFinish = guid == _current.Guid;
  EnableButtons(false);
  _activityDetected = false;
  // An earlier round's timer would see the flag just cleared and turn the buttons on too soon.
  _detecting.Stop();
  if (!justFinishIt) {
    _detecting = StartRoutine(DetectActivity());
    return;
  }
  if (IAnalyticsReporter* reporter = guide->IsBought ? nullptr : _container.AnalyticsReporter())
    reporter->SendBlueprintBuildFinish({guide->BpCategory(), guide->Uid}, guide->InitialBlockCount(),
                                       guide->TotalBlockCount(), "Buy", Blueprint::InstantPlacePrice);
  manager.FinishWhenLoaded(*guide);
}

// Everything in the guide's box goes with it, also what was built there by hand.
void Self::OnRemoveBlueprintButtonClicked() {
  if (_current.Guid == KitloCore::Guid::Empty) return;
  const BlueprintData* guide = _container.BlueprintManager()->TryGetBlueprintData(_current.Guid);
  // With no blocks to lose, or no data for the guide, it goes without a question.
  if (!guide || !guide->HoldsBlocks()) return Remove(_current.Guid);
  AskToDelete(UIElement::DeleteText, guide->Name, [this, self = Engine::ObjectRef(&Object()), guid = _current.Guid] {
    if (self) Remove(guid);
  });
}

void Self::Remove(const KitloCore::Guid& guid) {
  BlueprintManager& manager = *_container.BlueprintManager();
  BlueprintData* guide = manager.TryGetBlueprintData(guid);
  std::string category = guide ? guide->BpCategory() : "";
  if (category.empty()) category = "NoInfo";  // its plan was deleted
  // Read before the wipe, so that the report has the numbers from before it. If the guide's data
  // is gone, the counts shown last are used.
  const CountBlocksData counts = guide ? guide->CountBlocks() : _countBlocksData;
  // A removed guide was not completed, so its frame must hide at once without showing a full
  // count.
  _animateOnFinish = false;
  manager.WipeBlueprintBlocks(guid);
  if (IAnalyticsReporter* reporter = _container.AnalyticsReporter())
    reporter->SendBlueprintDeleted({category, counts.BpId}, counts.InitialBlockCount, counts.Count);
}

}  // namespace Qel::Quarvo
