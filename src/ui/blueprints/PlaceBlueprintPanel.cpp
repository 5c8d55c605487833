/*
 * Finds a spot for a plan and hands it to the blueprint camera to be built. Accept and instant
 * build share one path: the place is fixed, a building in the way is asked about, and then the
 * plan is finished as a guide or at once. Where coins exist, the instant way goes through a
 * purchase first, and the box is held until the service answers. That answer can come after the
 * screen has closed, so what builds the plan does not depend on the panel.
 */
#include "ui/blueprints/PlaceBlueprintPanel.h"

#include "blueprints/camera/BlueprintPanelOptions.h"
#include "blueprints/camera/IBlueprintCameraController.h"
#include "blueprints/camera/IBlueprintMarker.h"
#include "building/shapes/SpecialBuildManager.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/INetRoot.h"
#include "shell/settings/IGameSettings.h"
#include "ui/blueprints/InstantBuild.h"
#include "ui/dialogs/AskToDelete.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void PlaceBlueprintPanel::OnCreate() {
  PlanCameraPanel::OnCreate();
  if (HasCoins(_container)) AddInnerPanels({PanelType::CoinsPanel});
  OnClick("Rotate", [this] {
    if (!_isHeld) Camera().Marker().Rotate();
  });
  OnClick("Accept", [this] { Place(false); });
  OnClick("InstantPlace", [this] { Place(true); });
  SetText("Cost", std::to_string(Blueprint::InstantPlacePrice));
  SetShown("Price", HasCoins(_container));
}

void PlaceBlueprintPanel::Open(PanelParams options) {
  const auto given = As<PlaceBlueprintOptions>(options);
  // Checked before anything opens or changes, so a refused call leaves the earlier plan in place.
  if (!given || !given->Blueprint || given->Blueprint->Items.empty()) throw SubjectGone("There is no plan to place");
  _blueprint = given->Blueprint;
  PlanCameraPanel::Open(std::move(options));
  Camera().StartPlace(_blueprint);
  _isHeld = false;
  // A purchase from an earlier opening may still wait for its answer; `_isBuying` is therefore not
  // reset here, and the button stays off until then.
  SetInteractable("InstantPlace", !_isBuying);
  if (IAnalyticsReporter* reporter = _container.AnalyticsReporter())
    reporter->SendBlueprintPlaceStart({_blueprint->SharedInfo.Category, _blueprint->Uid()},
                                      _blueprint->GetSolidBlocksCount());
}

void PlaceBlueprintPanel::OnBackButtonClicked() {
  if (IAnalyticsReporter* reporter = _container.AnalyticsReporter())
    reporter->SendBlueprintPlaceFinish({_blueprint->SharedInfo.Category, _blueprint->Uid()}, "Cancel",
                                       _blueprint->GetSolidBlocksCount());
  _container.AdvertisingController()->ShowWithTimeCheckInterstitial(false, {});
}

void PlaceBlueprintPanel::Place(bool instant) {
  if (_isHeld) return;
  IBlueprintCameraController& camera = Camera();
  const std::optional<BlueprintPlace> place = camera.FixPlace();
  if (!place) {
    // Over water the player gets the reason as a notice in addition to the general alert.
    if (camera.Marker().IsInWater()) UIManager::Instance().ShowNotice(UIElement::BlueprintOnWater);
    return UIManager::Instance().Show(
        PanelType::AlertPanel,
        AlertPanelOptions(_container.LocalizationController()->GetDescription(UIElement::CannotBuildHere)));
  }
  if (!camera.Marker().IsOverBuilding()) return Build(*place, instant);
  // The place is copied into the callback, because the player answers after Place() has returned
  // and its local is gone.
  AskToDelete(UIElement::BlueprintOverBuilding, {}, [this, place = *place, instant] { Build(place, instant); });
}

void PlaceBlueprintPanel::Build(const BlueprintPlace& place, bool instant) {
  // With coins, nothing is finished here: Buy() does it when the payment has gone through. Without
  // them the instant build goes on below for free.
  if (instant && HasCoins(_container)) return Buy(place);
  Camera().FinishPlace(_blueprint, place, instant);
  if (instant) return;  // the show of the instant build has closed this screen
  // Else a tap on a block of the plan would begin a line or a box.
  _container.GameSettings()->SetBuildMode(int(BuildMode::SingleBlock));
  UIManager::Instance().CloseIfActive(TYPE);
  UIManager::Instance().ShowNotice(UIElement::TutorialBuild);  // which button fills the plan
  _container.AdvertisingController()->ShowWithTimeCheckInterstitial(false, {});
}

// Asks for the camera directly, not through Camera(), which throws when there is none: the answer
// to a purchase may arrive after the camera has gone.
void PlaceBlueprintPanel::HoldBox(bool isHeld) {
  _isHeld = isHeld;
  if (IBlueprintCameraController* camera = _container.BlueprintCamera()) camera->HoldBox(isHeld);
}

// Buys an instant build. The answer counts also when this screen has gone: the building then stands where it was bought
// for.
void PlaceBlueprintPanel::Buy(const BlueprintPlace& place) {
  if (_isBuying) return;
  // The first callback captures the container, the plan and a copy of the place, and so works
  // without the panel. The second changes the panel and therefore looks at its root first.
  _isBuying = BuyInstantBuild(
      _container, _blueprint->Uid(),
      [&container = _container, plan = _blueprint, place] {
        if (IBlueprintCameraController* camera = container.BlueprintCamera()) camera->FinishPlace(plan, place, true);
      },
      [this, self = Root()] {
        if (!self) return;
        _isBuying = false;
        HoldBox(false);
        SetInteractable("InstantPlace", true);
      });
  // With too few coins `_isBuying` is false here, so these two calls leave the button on and the
  // box free.
  SetInteractable("InstantPlace", !_isBuying);
  HoldBox(_isBuying);
}

}  // namespace Qel::Quarvo
