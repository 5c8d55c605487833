// Shows the view that does not fill the screen: a quadcopter's, or the player's own while he steers it. Its buttons
// switch between the two, send the quadcopter up and call it back. Main thread.
#pragma once

#include "engine/base/Vec.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Engine {
class RawImage;
class RectNode;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class IServiceLocator;
class QuadCoptersManager;

class QuadCopterPreviewPanel final : public Panel, public IPlayTestQuadCopterPreviewPanel {
 public:
  static constexpr PanelType TYPE = PanelType::QuadCopterPreviewPanel;
  explicit QuadCopterPreviewPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  bool IsInnerPanel() const override { return true; }

  void Open(PanelParams options) override;
  void Close(bool bySystemButton) override;

  // --- Its buttons, where they are of use
  void SetChangeActiveCopterControlsEnabled(bool value);
  void SetAutoPilotControlsEnabled(bool value) { SetShown("AutoPilot", value); }
  void SetExitCopterControlsEnabled(bool value) { SetShown("Exit", value); }

  // --- Scripted play
  void ClickSwitch() const override { PressPart("Switch"); }
  void ClickAutoPilot() const override { PressPart("AutoPilot"); }
  void ClickPrev() const override { PressPart("Previous"); }
  void ClickNext() const override { PressPart("Next"); }
  void ClickExitCopter() const override { PressPart("Exit"); }

 protected:
  void OnCreate() override;

 private:
  void UpdateLayoutByHandDirection();
  void UpdateControlsAvailability();

  IServiceLocator& _container;
  Engine::Ref<Engine::RawImage> _cameraViewportImage;
  Engine::Ref<Engine::RectNode> _viewport, _exit;
  Engine::Vec2 _viewportPlace{0}, _exitPlace{0};  // for the right hand
};

}  // namespace Qel::Quarvo
