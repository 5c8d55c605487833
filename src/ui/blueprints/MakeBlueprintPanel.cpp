/*
 * Turns the part of the world inside a marker box into a plan. Buttons on the screen and scripted
 * play both go through the shared control buttons, whose size events come back as steps that
 * resize the camera's marker. Accepting checks the box, captures its blocks and hands the plan to
 * the naming screen, together with the wish for a picture. The box is kept in the options, from
 * which the next opening starts it.
 */
#include "ui/blueprints/MakeBlueprintPanel.h"

#include "blueprints/camera/BlueprintPanelOptions.h"
#include "blueprints/camera/IBlueprintCameraController.h"
#include "blueprints/camera/IBlueprintMarker.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void MakeBlueprintPanel::OnCreate() {
  PlanCameraPanel::OnCreate();
  constexpr std::pair<const char*, SizeButton> SIZES[] = {
      {"Deeper", SizeButton::IncreaseWidth},  {"Flatter", SizeButton::DecreaseWidth},
      {"Taller", SizeButton::IncreaseHeight}, {"Lower", SizeButton::DecreaseHeight},
      {"Wider", SizeButton::IncreaseDepth},   {"Narrower", SizeButton::DecreaseDepth}};
  for (const auto& [name, button] : SIZES)
    Hold(name, [this, button = button](bool on) { on ? _buttons->RaiseDown(button) : _buttons->RaiseUp(button); });
  OnClick("Accept", [this] { Make(); });
}

void MakeBlueprintPanel::Open(PanelParams options) {
  _panelOptions = As<MakeBlueprintOptions>(options);
  // Without options the panel makes its own, since StartMake() reads the box from them and Make()
  // writes it back.
  if (!_panelOptions) options = _panelOptions = std::make_shared<MakeBlueprintOptions>();
  PlanCameraPanel::Open(std::move(options));
  WhileOpen(_buttons->ChangeSizeDown.Subscribe([this](Vector3i step) { OnChangeSizeDown(step); }));
  Camera().StartMake(_panelOptions->Box);
  if (IAnalyticsReporter* reporter = _container.AnalyticsReporter()) reporter->SetBlueprintMakeStartTime();
}

// The finish with the real block count is reported by SetBlueprintNamePanel after the plan has
// been written.
void MakeBlueprintPanel::OnBackButtonClicked() {
  if (IAnalyticsReporter* reporter = _container.AnalyticsReporter()) reporter->SendBlueprintMakeFinish(0, "Cancel");
}

// One axis changes for each step, with y before z before x: a step of (1, 0, 1) resizes along z
// and leaves x alone.
void MakeBlueprintPanel::OnChangeSizeDown(Vector3i step) {
  IBlueprintMarker& box = Camera().Marker();
  if (step.y != 0)
    box.SizeY(step.y);
  else if (step.z != 0)
    box.SizeXZ(step.z, true);
  else if (step.x != 0)
    box.SizeXZ(step.x, false);
}

void MakeBlueprintPanel::Make() {
  IBlueprintMarker& box = Camera().Marker();
  box.CheckVolume();
  if (!box.Valid()) return;
  const BlueprintPtr plan = box.CaptureBlueprint();
  // Solid blocks count here, so a box that holds other blocks alone is refused like an empty one.
  if (plan->GetSolidBlocksCount() == 0)
    return UIManager::Instance().Show(PanelType::AlertPanel,
                                      AlertPanelOptions(_container.LocalizationController()->GetDescription(
                                          UIElement::BlueprintBlockCountCantBeEmpty)));
  _panelOptions->Box = Camera().Marked();  // for the way back
  SetBlueprintNamePanelOptions options;
  options.Blueprint = plan;
  options.MakeScreenshot = true;
  UIManager::Instance().Show(PanelType::SetBlueprintNamePanel, std::move(options));
}

// The axes differ from those of OnChangeSizeDown(): here y is width, x is depth and z is height,
// so (0, 0, 1) holds the same button as "Taller". The match is exact; (0, 2, 0) or a diagonal does
// nothing. A button stays down until the same direction comes with `state` false.
void MakeBlueprintPanel::RecizeBlueprint(Engine::Vec3 direction, bool state) {
  constexpr std::pair<Engine::Vec3, SizeButton> BUTTONS[] = {
      {{0, 1, 0}, SizeButton::IncreaseWidth},  {{0, -1, 0}, SizeButton::DecreaseWidth},
      {{1, 0, 0}, SizeButton::IncreaseDepth},  {{-1, 0, 0}, SizeButton::DecreaseDepth},
      {{0, 0, 1}, SizeButton::IncreaseHeight}, {{0, 0, -1}, SizeButton::DecreaseHeight}};
  for (const auto& [way, button] : BUTTONS)
    if (way == direction) state ? _buttons->RaiseDown(button) : _buttons->RaiseUp(button);
}

}  // namespace Qel::Quarvo
