/*
 * Puts the quadcopter manager's preview picture on the screen and hands presses on to that
 * manager. OnCreate binds the parts, keeps their template places and ties the buttons to manager
 * methods; Open lays the parts out for the hand in use and asks for the preview, and Close ends
 * it. Whether AutoPilot or Exit is shown follows the manager's view, on opening and at each
 * ViewportChanged.
 */
#include "ui/hud/QuadCopterPreviewPanel.h"

#include "engine/gfx/RenderTarget.h"
#include "engine/ui/Image.h"
#include "engine/ui/RectNode.h"
#include "player/quadcopter/QuadCoptersManager.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"
#include "ui/widgets/RectExtensions.h"

namespace Qel::Quarvo {

void QuadCopterPreviewPanel::OnCreate() {
  Bind("Picture", _cameraViewportImage);
  Bind("Viewport", _viewport);
  Bind("Exit", _exit);
  // Kept before any layout moves the parts: each opening starts from these places, so changing
  // hands back and forth does not add up.
  _viewportPlace = _viewport->AnchoredPosition();
  _exitPlace = _exit->AnchoredPosition();
  const auto call = [this](const char* button, void (QuadCoptersManager::*run)()) {
    OnClick(button, [this, run] {
      // The manager is asked for at the press, and a press without one does nothing.
      if (QuadCoptersManager* copters = _container.QuadCoptersManager()) (copters->*run)();
    });
  };
  call("Previous", &QuadCoptersManager::SelectPreviousCopter);
  call("Next", &QuadCoptersManager::SelectNextCopter);
  call("Switch", &QuadCoptersManager::SwitchBetweenQuadCopters);
  call("AutoPilot", &QuadCoptersManager::ActivateAutoPilot);
  call("Exit", &QuadCoptersManager::ReturnActiveCopterToPlayerInventory);
}

void QuadCopterPreviewPanel::Open(PanelParams options) {
  Panel::Open(std::move(options));
  UpdateLayoutByHandDirection();
  QuadCoptersManager* copters = _container.QuadCoptersManager();
  // UpdateControlsAvailability uses the manager unchecked, so it and the subscription must stay
  // behind this test.
  if (!copters) return;
  UpdateControlsAvailability();
  if (copters->PreviewViewport()) _cameraViewportImage->SetTexture(copters->PreviewViewport()->Picture());
  SetChangeActiveCopterControlsEnabled(copters->InstancesCount() > 1);
  copters->ShowPreview(true);
  WhileOpen(copters->ViewportChanged.Subscribe([this] { UpdateControlsAvailability(); }));
}

void QuadCopterPreviewPanel::Close(bool bySystemButton) {
  // Asked before the base class closes the panel; a Close while it is not open leaves the preview
  // alone.
  if (QuadCoptersManager* copters = IsOpen() ? _container.QuadCoptersManager() : nullptr) copters->ShowPreview(false);
  Panel::Close(bySystemButton);
}

void QuadCopterPreviewPanel::UpdateLayoutByHandDirection() {
  constexpr float GUIDE = 152;  // units by which a guide reaches farther than the buttons at the other side
  const bool isLeft = _container.GameSettings()->LeftHand();
  const auto place = [&](Engine::RectNode& part, Engine::Vec2 position, bool atRight) {
    SetPivotAndAnchors(part, {atRight ? 1.0f : 0.0f, 1});
    part.SetAnchoredPosition({isLeft ? -position.x : position.x, position.y});
  };
  // With x = -20 in the template, the right hand gets -20 from the right edge, the left hand -(-20
  // - 152) = 172 from the left one.
  place(*_viewport, _viewportPlace - Engine::Vec2(isLeft ? GUIDE : 0, 0), !isLeft);
  place(*_exit, _exitPlace, isLeft);
}

void QuadCopterPreviewPanel::UpdateControlsAvailability() {
  const bool isFlying = _container.QuadCoptersManager()->IsViewOnQuadCopter();
  SetAutoPilotControlsEnabled(!isFlying);
  SetExitCopterControlsEnabled(isFlying);
}

void QuadCopterPreviewPanel::SetChangeActiveCopterControlsEnabled(bool value) {
  for (const char* button : {"Previous", "Next"}) SetShown(button, value);
}

}  // namespace Qel::Quarvo
