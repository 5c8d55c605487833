#include "input/devices/CompositeInputController.h"

#include <utility>

#include "engine/base/FlagScope.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/input/Input.h"
#include "engine/input/Mouse.h"
#include "engine/input/PressMoment.h"
#include "engine/scene/SceneObject.h"
#include "input/camera/CameraController.h"
#include "input/devices/KeyboardInputController.h"
#include "input/devices/TouchInputController.h"
#include "player/FreeCamera.h"
#include "player/stats/IPlayerStats.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IControllable.h"
#include "shell/ports/IUIManager.h"
#include "shell/settings/PrefsManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

class CompositeInputController::Driver final : public Engine::Component {
 public:
  explicit Driver(CompositeInputController& owner) : _owner(owner) {}

 protected:
  void OnUpdate() override { _owner.Update(); }

 private:
  CompositeInputController& _owner;
};

CompositeInputController::CompositeInputController(IServiceLocator& container, IClientPlayerController& player)
    : _container(container),
      _player(player),
      _touch(std::make_unique<TouchInputController>(*this)),
      _keyboard(std::make_unique<KeyboardInputController>(*this, container, player)),
      _freePointer(std::make_shared<Engine::HoldList>()) {
  _object = Engine::SceneObject::Create("PlayerInput");
  _object->Add<Driver>(*this);
  _subscriptions.Add<&CompositeInputController::OnFocusChanged>(Engine::Application::Current().FocusChanged, this);
  _subscriptions.Add<&CompositeInputController::OnPadConnected>(Engine::Input::PadConnected, this);
}

CompositeInputController::~CompositeInputController() {
  if (_object) Engine::Destroy(_object);
  Engine::Mouse::Capture(false);
  ReportPad("By_Exit");
}

void CompositeInputController::ReportPad(const char* end) {
  const double since = std::exchange(_padSince, -1);
  if (IAnalyticsReporter* statistic = _container.AnalyticsReporter())
    statistic->SendGamepadConnected(since < 0 ? 0 : int(Engine::Time::Real() - since), end);
}

// Tells the player that a gamepad has come or gone; that one has come only once, until one goes again.
void CompositeInputController::OnPadConnected(bool isThere) {
  if (_padSince >= 0) ReportPad("By_User");
  if (isThere) _padSince = Engine::Time::Real();
  bool& isNews = PrefsManager::I().NeedToShowJoystickMessage;
  const bool wasNews = std::exchange(isNews, !isThere);
  if (isThere && !wasNews) return;
  if (IUIManager* screens = _container.UIManager(); screens && screens->Has(PanelType::PopUpNotificationPanel))
    screens->ShowNotice(isThere ? UIElement::JoystickAttached : UIElement::JoystickDetached);
}

bool CompositeInputController::Acts() const {
  const IUIManager* screens = _container.UIManager();
  const IWorld* world = _container.World();
  IPlayerStats* stats = _player.PlayerStats();
  return _inGameplay && _hasFocus && _controllee && world && world->IsWorldBuilded() && screens &&
         screens->PlayerCanMove() && !(stats && stats->IsDead());
}

void CompositeInputController::Update() {
  if (FreeCamera::IsOn) return;  // it reads the same keys
  const bool acts = Acts(), hasEnded = std::exchange(_didAct, acts) && !acts;
  if (hasEnded) ResetInput();
  const bool isTouch = Engine::Input::ActiveDevice() == Engine::InputDevice::Touch;
  const bool isCaptured = acts && !isTouch && _freePointer->IsEmpty() && !_keyboard->WantsFreePointer();
  if (isCaptured != Engine::Mouse::IsCaptured()) {
    const Engine::FlagScope isCapturing(_isCapturing);
    Engine::Mouse::Capture(isCaptured);
    if (_keyboard->GivesPointerBack()) Engine::Mouse::EndPause();  // that is for clicks which have closed a screen
  }
  if (!acts) {
    // Whoever still holds what led him into a portal, or presses it already, would walk off the floor behind it.
    // Whoever throws a pearl far, which only loads land, runs on.
    const IWorld* world = _container.World();
    const bool swallows = _player.IsEnteringPortal() || (hasEnded && world && world->IsWorldBuilded());
    if (swallows) _touch->SwallowHeld();
    return _keyboard->Wait(swallows);
  }
  // Either touch or keyboard shows the cursor: a finger while it does something, or while the pointer is free.
  const bool isByTouch = !isCaptured || _touch->HasRole();
  _touch->Update(*_controllee, isByTouch);
  if (_controllee) _keyboard->Update(*_controllee, isCaptured && !isByTouch);
}

// A minimised window runs no frames: when it is back, a bow that is still drawn would shoot.
void CompositeInputController::OnFocusChanged(bool focus) {
  _hasFocus = focus;
  if (!focus && _didAct) ResetInput();
}

void CompositeInputController::ResetInput() {
  const bool wasDigging = _touch->IsDigging() || _keyboard->IsDigging();
  _touch->Release(_controllee);
  _keyboard->Release(_controllee);
  if (wasDigging) _player.StopDig();  // the cursor, which else ends a dig, is not updated any more
}

void CompositeInputController::SetControllee(IControllable* target) {
  if (target == _controllee) return;
  ResetInput();
  _controllee = target;
}

// The second press switches flight to the opposite of what it was at the first: somebody else may switch it, too. Slow
// hands have more time to take off than to land, or whoever rises by single presses would fall.
void CompositeInputController::PressJump(IControllable& target, bool jumps) {
  constexpr double TAKES_OFF = 0.45;  // s; as in the lesson on flying
  const double now = Engine::Time::Now();
  const bool isSecond = now - _lastJump < (_wasFlying ? Engine::DOUBLE_PRESS : TAKES_OFF);
  if (isSecond) {
    target.EnableFly(!_wasFlying);
    jumps = jumps && target.InSoarState() == _wasFlying;  // flight is forbidden: jumps instead
  } else {
    _wasFlying = target.InSoarState();
  }
  _lastJump = isSecond ? -1 : now;
  if (jumps) target.Jump();
}

Engine::Vec3 CompositeInputController::Look() const {
  const CameraController* camera = _player.Camera();
  return camera ? camera->LookDirection() : Engine::Vec3(0, 0, 1);
}

Engine::Vec2 CompositeInputController::PointerPosition() const { return _touch->PointerPosition(); }
Engine::Hold CompositeInputController::FreePointer() { return _freePointer->Take("free pointer"); }
void CompositeInputController::Subscribe(MoveControlButtonsBase& buttons) { _touch->Subscribe(buttons); }
void CompositeInputController::Unsubscribe(MoveControlButtonsBase& buttons) { _touch->Unsubscribe(buttons); }

}  // namespace Qel::Quarvo
