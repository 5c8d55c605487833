/*
 * Carries the player's input to the blueprint camera while a plan is marked out or placed. Screen
 * arrows, the pad area and scripted play all raise and release buttons in one shared object, to
 * which the player's input controller subscribes on opening. Closing undoes this in turn: the
 * pointer hold goes, held buttons are released, the listener leaves and the camera is switched
 * off. Alongside, a routine looks for the accept and turn keys each frame, and a change of device
 * rearranges the pointer, the finger controls and the key captions.
 */
#include "ui/blueprints/PlanCameraPanel.h"

#include "blueprints/camera/IBlueprintCameraController.h"
#include "engine/input/Input.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "helpers/game/LocalPlayer.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IInputController.h"
#include "ui/hud/HudButtons.h"

namespace Qel::Quarvo {

namespace Input = Engine::Input;

namespace {

struct KeyOfButton {
  const char *Button, *Action;
};
// A panel need not have both buttons: MakeBlueprintPanel wires no "Rotate". Those who use this
// table therefore look for the part first.
constexpr KeyOfButton KEYS[] = {{"Accept", "PlanAccept"}, {"Rotate", "PlanTurn"}};

// Null without a player, and also when his input controller is missing or does not take these
// buttons. Open() and Close() then skip the listener.
IMoveContolButtons* ListenerOf(IClientPlayerController* player) {
  return player ? dynamic_cast<IMoveContolButtons*>(player->InputController()) : nullptr;
}

}  // namespace

void PlanCameraPanel::OnCreate() {
  _buttons = Root()->Add<MakeBlueprintControlButtons>();
  Engine::ObjectRef pad;
  Bind("Pad", pad);
  _pad.Follow(pad, _buttons);
  Hold("Up", [this](bool on) { Press(MoveButton::Up, on); });
  Hold("Down", [this](bool on) { Press(MoveButton::Down, on); });
  OnClick("Back", [this] { OnBackButtonClicked(); });
}

// A missing control is passed over without an error, so a layout may leave a button out.
void PlanCameraPanel::Hold(std::string_view button, std::function<void(bool)> run) {
  Engine::Ref<Engine::Control> control;
  Bind(button, control);
  if (!control) return;
  WhileThere(control->Down.Subscribe([run](int, Engine::Vec2) { run(true); }));
  WhileThere(control->Up.Subscribe([run](int, Engine::Vec2) { run(false); }));
}

IBlueprintCameraController& PlanCameraPanel::Camera() const {
  if (!_container.BlueprintCamera()) throw SubjectGone("There is no camera for building plans");
  return *_container.BlueprintCamera();
}

void PlanCameraPanel::Open(PanelParams options) {
  // Called for its exception alone: without a camera the panel must not open.
  Camera();
  Panel::Open(std::move(options));
  if (IMoveContolButtons* listener = ListenerOf(LocalPlayer(_container))) listener->Subscribe(*_buttons);
  FollowDevice();
  WhileOpen(Input::DeviceChanged.Subscribe([this](Engine::InputDevice) { FollowDevice(); }));
  StartRoutine(Watch());
}

void PlanCameraPanel::Close(bool bySystemButton) {
  // A second call ends here, so the camera is not disabled again and no second cancel is reported.
  if (!IsOpen()) return;
  Panel::Close(bySystemButton);
  _freePointer = {};
  // Released while the listener is still subscribed, so that it can hear about a button that was
  // held as the screen closed.
  _buttons->ReleaseAll();
  _pad.Forget();
  if (IMoveContolButtons* listener = ListenerOf(LocalPlayer(_container))) listener->Unsubscribe(*_buttons);
  if (IBlueprintCameraController* camera = _container.BlueprintCamera()) camera->Disable();
  // Other ways of closing, such as after a plan was placed, must not be reported as a cancel.
  if (bySystemButton) OnBackButtonClicked();
}

// Frees the pointer for the buttons. With a pad it stays captured: else the button that lowers the box would go back.
void PlanCameraPanel::FollowDevice() {
  const Engine::InputDevice device = Input::ActiveDevice();
  IClientPlayerController* player = LocalPlayer(_container);
  if (device == Engine::InputDevice::Pad || !player || !player->InputController())
    _freePointer = {};
  else
    _freePointer = player->InputController()->FreePointer();
  Engine::Ref<Engine::Canvas> fingers;
  Bind("Fingers", fingers);
  if (fingers) fingers->Enabled = device == Engine::InputDevice::Touch;
  for (const KeyOfButton& key : KEYS) {
    const Engine::ObjectRef cap = Engine::FindPart(Engine::FindPart(Root(), key.Button), "Key");
    if (!cap) continue;
    const std::string name = KeyFor(key.Action);
    // An action without a key name on the present device hides its cap instead of showing an empty
    // one.
    cap->SetActive(!name.empty());
    if (const auto label = cap->Find<Engine::Label>(true)) label->SetText(name);
  }
}

Engine::Routine PlanCameraPanel::Watch() {
  for (;;) {
    // The wait stands at the top so that `continue` passes through it too; at the end of the loop,
    // a frame outside gameplay would spin here forever.
    co_await Engine::NextFrame();
    const IInputController* input = _container.InputController();
    if (!input || !input->InGameplay()) continue;  // keys and pad move the mark on the HUD's buttons
    for (const KeyOfButton& key : KEYS)
      if (Input::WentDown(Input::Action(key.Action)) && Engine::FindPart(Root(), key.Button)) PressPart(key.Button);
  }
}

// Directions are compared exactly: (0, 1, 0) with `state` true holds Forward until the same call
// with false, while (1, 1, 0) is in no row and does nothing.
void PlanCameraPanel::MoveBluePrint(Engine::Vec3 direction, bool state) {
  constexpr std::pair<Engine::Vec3, MoveButton> BUTTONS[] = {
      {{0, 1, 0}, MoveButton::Forward}, {{0, -1, 0}, MoveButton::Back},  {{1, 0, 0}, MoveButton::Right},
      {{-1, 0, 0}, MoveButton::Left},   {{0, 0, 1}, MoveButton::Up},     {{0, 0, -1}, MoveButton::Down},
      {{1, 0, 1}, MoveButton::UpRight}, {{1, 0, -1}, MoveButton::UpLeft}};
  for (const auto& [way, button] : BUTTONS)
    if (way == direction) Press(button, state);
}

}  // namespace Qel::Quarvo
