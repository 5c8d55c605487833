/*
 * Takes a captured plan through two steps, a picture and a name, and then saves it. During the
 * first step swipes and keys turn the snapshot camera, whose image is shown live; accepting the
 * picture stops both and brings up the name field. An accepted name goes onto a copy of the plan,
 * which is serialized before its picture is saved, and the panel goes back when that is done. The
 * options object holds the state that passes between the steps, and it also tells a late picture
 * callback whether this is still the same opening.
 */
#include "ui/blueprints/SetBlueprintNamePanel.h"

#include <algorithm>

#include "blueprints/camera/IBlueprintCameraController.h"
#include "blueprints/files/BlueprintSerializationExtentions.h"
#include "core/DebugQel.h"
#include "engine/base/Utf8.h"
#include "engine/base/Words.h"
#include "engine/frame/Time.h"
#include "engine/input/Input.h"
#include "engine/platform/Device.h"
#include "engine/ui/Image.h"
#include "engine/ui/InputField.h"
#include "helpers/game/LocalPlayer.h"
#include "input/camera/CameraController.h"
#include "input/camera/ScreenshotCamera.h"
#include "kitlo/Guid.h"
#include "kitlo/Utils.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IControllable.h"
#include "simulation/DayNightTimeManager.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

using Engine::Vec2;

namespace {

// Works on whole letters, not bytes, so names beyond ASCII stay intact; TakeLetter() moves `at`
// on. Each forbidden letter becomes a space and the ends are trimmed: if # were forbidden, "a#b#"
// would give "a b". A name of nothing but forbidden letters comes back empty.
std::string WithoutForbidden(std::string_view text) {
  std::string allowed;
  for (size_t at = 0; at < text.size();) {
    const char32_t letter = Engine::TakeLetter(text, at);
    const bool isForbidden = std::ranges::count(KitloCore::ForbiddenChars::Chars, letter) > 0;
    Engine::AddLetter(allowed, isForbidden ? U' ' : letter);
  }
  return std::string(Engine::Trim(allowed));
}

}  // namespace

void SetBlueprintNamePanel::OnCreate() {
  Bind("Picture", _picture);
  Bind("Name/Input", _name);
  OnClick("AcceptPicture", [this] { AcceptScreenshot(); });
  OnClick("AcceptName", [this] { AcceptName(); });
  WhileThere(_name->TextChanged.Subscribe([this](const std::string& text) { OnNameInputFieldChanged(text); }));
  Engine::Ref<Engine::Control> area;
  Bind("Swipes", area);
  WhileThere(area->Down.Subscribe([this](int, Vec2) {
    if (!_screenshotAccepted) _swipes.OnPointerDown();
  }));
  WhileThere(area->Dragged.Subscribe([this](int, Vec2, Vec2 delta) {
    if (!_screenshotAccepted) _swipes.OnDrag(true, delta);
  }));
  // Not tied to `_screenshotAccepted`, unlike the two above: a drag that began before the picture
  // was accepted must still end.
  WhileThere(area->DragEnded.Subscribe([this](int, Vec2) { _swipes.OnDrag(false, {}); }));
  // The vertical part only waits here until the horizontal one arrives, so that both turn the
  // camera in one call. After 3 and then 5 degrees the call is Turn({-5, 3}), and the stored part
  // is 0 again, so it is not used twice.
  WhileThere(_swipes.VerticalRotationChanged.Subscribe([this](float degrees) { _lookDeltaY = degrees; }));
  WhileThere(_swipes.HorizontalRotationChanged.Subscribe([this](float degrees) {
    Turn({-degrees, std::exchange(_lookDeltaY, 0.0f)});
  }));
  WhileThere(_swipes.ZoomChanged.Subscribe([this](float change) {
    // The sign alone counts: a change of 0.2 or of 5 zooms by 1, anything not above 0 by -1.
    if (_container.BlueprintCamera()) _container.BlueprintCamera()->Zoom(change > 0 ? 1 : -1);
  }));
}

std::string SetBlueprintNamePanel::TextForSocialSharing() const {
  return FillText(_container.LocalizationController()->GetDescription(UIElement::ShareTextSetBlueprintNamePanel),
                  {Engine::Device::Info().PackageId});
}

void SetBlueprintNamePanel::Turn(Vec2 degrees) const {
  if (_container.BlueprintCamera()) _container.BlueprintCamera()->Controls().Turn(degrees);
}

void SetBlueprintNamePanel::Open(PanelParams options) {
  const auto given = As<SetBlueprintNamePanelOptions>(options);
  // All conditions are tested before the panel opens, so the code below can use the camera and the
  // plan without asking again.
  if (!given || !given->Blueprint || !_container.BlueprintCamera()) throw SubjectGone("There is no plan to be named");
  Panel::Open(std::move(options));
  _panelOptions = given;
  _container.BlueprintCamera()->EnableSnapshotCamera(
      [this](const Engine::TexturePtr& picture) { _picture->SetTexture(picture); });
  _swipes.Enable();
  _screenshotAccepted = false;
  SetInteractable("AcceptName", true);
  _name->SetSilently(given->BlueprintName);
  ShowGroup(given->MakeScreenshot);
  // Options whose picture was already accepted go straight to the name. The field is filled before
  // this, as accepting may give it the focus.
  if (!given->MakeScreenshot) AcceptScreenshot();
  StartRoutine(FollowKeys());
}

void SetBlueprintNamePanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  Panel::Close(bySystemButton);
  if (DayNightTimeManager* clock = _container.DayNightTime()) clock->ChangeAlwaysDayTmp(false);
  if (IBlueprintCameraController* camera = _container.BlueprintCamera()) camera->Disable();
  _swipes.Disable();
  _picture->SetTexture(nullptr);
  // From here on text changes are ignored, and a picture callback that still waits finds other
  // options than its own.
  _panelOptions = nullptr;
}

// --- The picture

void SetBlueprintNamePanel::ShowGroup(bool isPicture) const {
  SetShown("AcceptPicture", isPicture);
  SetShown("NameGroup", !isPicture);
}

void SetBlueprintNamePanel::AcceptScreenshot() {
  // Stored in the options, not just in the panel, so that opening again with the same ones does
  // not ask for the picture a second time.
  _panelOptions->MakeScreenshot = false;
  ShowGroup(false);
  _swipes.OnReset();
  _swipes.DisableZoom();
  _screenshotAccepted = true;
  // Focus is given with a keyboard only; with touch or pad the player picks the field himself.
  if (Engine::Input::ActiveDevice() == Engine::InputDevice::Keyboard) _name->Focus();
}

// Ends by itself once the picture is accepted, and at once if Open() has already done so.
Engine::Routine SetBlueprintNamePanel::FollowKeys() {
  constexpr float SPEED = 90;  // degrees a second
  const Engine::ActionId turn = Engine::Input::Action("TurnModel"), up = Engine::Input::Action("LookY");
  while (!_screenshotAccepted) {
    const Vec2 way(Engine::Input::Value(turn), Engine::Input::Value(up));
    if (way != Vec2(0)) {
      _swipes.OnPointerDown();
      // Scaled by the frame time, so the speed does not depend on the frame rate: a full input of
      // 1 over a frame of 0.02 s turns by 1.8 degrees.
      Turn(way * (SPEED * Engine::Time::Delta()));
    }
    co_await Engine::NextFrame();
  }
}

// --- The name

void SetBlueprintNamePanel::ChangeBluePrintName(const std::string& name) { _name->SetText(name); }

void SetBlueprintNamePanel::OnNameInputFieldChanged(const std::string& text) {
  if (_panelOptions) _panelOptions->BlueprintName = text;
}

// Saves only a name that needs no correction. Otherwise the corrected text is put into the field
// and the player has to accept again, so that he sees what the plan will be called; the second
// press then passes, or reports an empty name if nothing was left.
void SetBlueprintNamePanel::AcceptName() {
  const auto tell = [this](UIElement what) {
    UIManager::Instance().Show(PanelType::AlertPanel,
                               AlertPanelOptions(_container.LocalizationController()->GetDescription(what)));
  };
  const std::string typed(Engine::Trim(_name->Text()));
  if (typed.empty()) return tell(UIElement::NameCantBeEmpty);
  std::string name = WithoutForbidden(typed);
  if (name != typed) {
    _name->SetText(name);
    return tell(UIElement::BlueprintNameWasCorrected);
  }
  // A failure while saving is logged and goes no further than this click.
  try {
    Save(std::move(name));
  } catch (const std::exception& failure) {
    Core::DebugQel::LogError(std::string("Error while saving new blueprint:\n") + failure.what());
  }
}

void SetBlueprintNamePanel::Save(std::string name) {
  // Name, id and category are set on a copy, so the plan in the options stays as it was captured.
  // Each attempt gets a fresh id.
  Blueprint plan = _panelOptions->Blueprint->Copy();
  plan.SetName(std::move(name));
  plan.LocalId = KitloCore::Guid::NewGuid().ToString();
  plan.SharedInfo.Category = "Local";
  // The name is captured by value, since this may run from the picture callback, long after `plan`
  // is gone. The skip is requested before the back click that it is meant for.
  const auto end = [this, name = plan.Name()](UIElement result) {
    PopUpNotificationPanelOptions notice;
    notice.Text = FillText(_container.LocalizationController()->GetDescription(result), {name});
    UIManager::Instance().Show(PanelType::PopUpNotificationPanel, std::move(notice));
    UIManager::Instance().SkipPreviousPanel();
    UIManager::Instance().RaiseBackClicked();
  };
  if (!BlueprintSerializationExtentions::Serialize(plan, false).Success) {
    // Removes what a failed write may have left behind. The panel goes back in this case too, with
    // the notice of the failure, but the typed name stays in the options.
    BlueprintSerializationExtentions::Delete(plan, false);
    return end(UIElement::MadeBlueprintSaveFailed);
  }
  _panelOptions->BlueprintName.clear();
  if (IAnalyticsReporter* reporter = _container.AnalyticsReporter())
    reporter->SendBlueprintMakeFinish(plan.GetSolidBlocksCount(), "Completed");
  // The list that opens next shows the picture, so it has to be there.
  SetInteractable("AcceptName", false);
  // The picture may be ready only after the panel has closed or opened for another plan; going
  // back then would hit the wrong screen. Holding `options` also keeps the old object alive, so a
  // new one cannot share its address and pass the comparison.
  const auto close = [this, self = Root(), options = _panelOptions, end] {
    if (self && _panelOptions == options) end(UIElement::MadeBlueprintCongratulationText);
  };
  const Engine::Ref<CameraController> eye = CameraController::Instance();
  const auto camera = eye ? eye->Object().Find<ScreenshotCamera>() : nullptr;
  // Without a screenshot camera the plan is kept without a picture and the panel goes back at
  // once.
  if (!camera) return close();
  camera->SaveScreenshotBlueprint(plan.Uid(), _container.BlueprintCamera()->Camera(), close);
}

}  // namespace Qel::Quarvo
