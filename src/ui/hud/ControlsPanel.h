// The controls under the thumbs: the pad or stick that moves the player, jump, fly and sneak. They show only while the
// screen is touched; with keys or a pad their hooks still work. A component of the HUD. Main thread.
#pragma once

#include <functional>

#include "engine/base/Event.h"
#include "engine/scene/SceneObject.h"
#include "input/buttons/MoveControlButtonsBase.h"
#include "ui/hud/MovePad.h"

namespace Qel::Engine {
class Control;
class RectNode;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;

class ControlsPanel final : public Engine::Component {
 public:
  static constexpr float MovementControlXShift = 80, JumpControlXShift = 100;  // units from the edge of the screen

  explicit ControlsPanel(IServiceLocator& container) : _container(container) {}

  const Engine::Ref<MoveControlButtonsPlayer>& ControlButtons() const { return _buttons; }
  void Open(IClientPlayerController& player);
  void Forget();         // called when the player leaves
  void CheckFly();       // shows the buttons for flying; also when he begins or ends to steer a quadcopter
  void CheckSneak();     // shows the button for sneaking; also when he mounts or leaves something
  void ShiftControls();  // places the controls for the chosen hand and the shape of the screen

  // What they leave free, in units.
  float HeightAtLeft() const;  // from the upper edge of the screen down to the control at the left
  float WidthBetween() const;  // between the controls at the left and at the right
  float WidthBelow() const;    // in the middle of the lower edge, beside the lowest buttons

 protected:
  void OnCreate() override;
  void OnUpdate() override;
  void OnDisable() override;
  void OnDestroy() override { Forget(); }

 private:
  using Rect = Engine::Ref<Engine::RectNode>;

  void Adapt();  // to the settings
  void Resize();
  float WidthBeside(float shareOfPad) const;
  void FollowStick();
  void Hold(const char* path, std::function<void(bool)> run);
  Engine::ObjectRef Part(const char* path) const;
  void SetShown(const char* path, bool on) const;

  IServiceLocator& _container;
  IClientPlayerController* _player = nullptr;
  Engine::Ref<MoveControlButtonsPlayer> _buttons;
  Rect _movement, _jump;
  std::vector<Engine::Subscription> _presses, _playerEvents;
  MovePad _pad;
  bool _leftHand = false, _joystick = false, _flying = false;
  int _stickFinger = -1;  // on the joystick; -1: none
  bool _isTap = false;    // the finger has not left the joystick's handle: a tap sneaks
  float _scale = 1;
};

}  // namespace Qel::Quarvo
