// What the screens that mark out a plan and place one have in common: the player moves the blueprint camera and its box
// with keys, pad, fingers or the arrows on the screen. The pointer is free for the buttons. Main thread.
#pragma once

#include "engine/frame/Hold.h"
#include "input/buttons/MakeBlueprintControlButtons.h"
#include "ui/framework/Panel.h"
#include "ui/hud/MovePad.h"

namespace Qel::Quarvo {

class IBlueprintCameraController;
class IServiceLocator;

class PlanCameraPanel : public Panel {
 public:
  explicit PlanCameraPanel(IServiceLocator& container) : _container(container) {}

  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Empty; }
  bool PlayerCanMoveWhileOpen() const override { return true; }

  void Open(PanelParams options) override;
  void Close(bool bySystemButton) override;
  void MoveBluePrint(Engine::Vec3 direction, bool state);  // for scripted play

 protected:
  void OnCreate() override;
  virtual void OnBackButtonClicked() = 0;  // he goes back without a plan
  IBlueprintCameraController& Camera() const;
  void Press(MoveButton button, bool state) { state ? _buttons->RaiseDown(button) : _buttons->RaiseUp(button); }
  void Hold(std::string_view button, std::function<void(bool)> run);

  IServiceLocator& _container;
  Engine::Ref<MakeBlueprintControlButtons> _buttons;

 private:
  void FollowDevice();
  Engine::Routine Watch();

  MovePad _pad;
  Engine::Hold _freePointer;
};

}  // namespace Qel::Quarvo
