/*
 * Moves the local player's eyes and look directly, once per update, while IsOn is set. OnUpdate
 * first finds out whether he is in play and captures or frees the mouse to match, then lets Mark
 * handle the keys for marked places. While a flight along them runs, Fly sets place and look and
 * the update ends there. Otherwise Look turns the view before Move carries the eyes on, because
 * Move takes its directions from the look just set.
 */
#include "player/FreeCamera.h"

#include <cmath>

#include "engine/frame/Time.h"
#include "engine/input/Mouse.h"
#include "engine/scene/SceneObject.h"
#include "input/camera/CameraController.h"
#include "player/ClientPlayerController.h"
#include "player/WaypointController.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/IUIManager.h"
#include "shell/settings/IGameSettings.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;
namespace Input = Engine::Input;

namespace {

constexpr float SPEED = 11, FAST_SPEED = 33;  // blocks a second
// After 0.09 s exp(-1), about 37 percent, of the difference is left.
constexpr float EASE = 0.09f;                 // s until two thirds of a change of speed are done
constexpr float MOUSE_TURN = 0.25f;           // degrees a pixel at the highest sensitivity
constexpr float STICK_TURN = 240;             // degrees a second, likewise
constexpr float FLIGHT_TURN = 360;            // degrees a second, while it flies along marked places
constexpr float LOWEST = -16, HIGHEST = 200;  // heights between which the camera may move

}  // namespace

FreeCamera::FreeCamera(IServiceLocator& container)
    : _container(container),
      _moveX(Input::Action("MoveX")),
      _moveY(Input::Action("MoveY")),
      _lookX(Input::Action("LookX")),
      _lookY(Input::Action("LookY")),
      _up(Input::Action("Jump")),
      _down(Input::Action("Sneak")),
      _fast(Input::Action("Run")) {
  _subscriptions.Add<&FreeCamera::OnUpdate>(_container.VantorEvents()->OnUpdate, this);
}

FreeCamera::~FreeCamera() {
  if (IsOn) Engine::Mouse::Capture(false);
}

bool FreeCamera::IsInPlay() const {
  const IUIManager* screens = _container.UIManager();
  return _container.World()->IsWorldBuilded() && screens && screens->PlayerCanMove();
}

void FreeCamera::OnUpdate() {
  if (!IsOn) return;
  auto* player = dynamic_cast<ClientPlayerController*>(_container.Network()->PlayerManager().GetLocalPlayer());
  const bool isInPlay = player && IsInPlay();
  if (isInPlay != Engine::Mouse::IsCaptured()) Engine::Mouse::Capture(isInPlay);
  if (!isInPlay) {
    // Without this he would drift on with the old speed once the screen closes.
    _velocity = Vec3(0);
    return;
  }
  const float delta = Engine::Time::Delta();
  Mark(*player);
  if (Fly(*player)) return;
  Look(*player);
  Move(*player, delta);
}

void FreeCamera::Mark(ClientPlayerController& player) {
  using Engine::Key;
  // Read before the keys, so that one press of Home either starts or stops, never both.
  const bool isFlying = _way && _way->IsRunning();  // meanwhile the marked places cannot be changed
  // The press that creates the controller also reaches AddWaypoint below, so the first mark is not
  // lost.
  if (!_way && Input::WentKeyDown(Key::Insert)) {
    _way = Engine::SceneObject::Create("WaypointController")->Add<WaypointController>();
    _way->MaxMoveSpeed = SPEED;
    _way->MaxRotationSpeed = FLIGHT_TURN;
    _way->FollowPathRotation = false;
    _way->Init();
    _subscriptions.Add<&FreeCamera::StopFlight>(_way->LapFinished, this);
  }
  if (!_way) return;
  if (!isFlying && Input::WentKeyDown(Key::Insert)) _way->AddWaypoint(player.Eyes(), player.Camera()->LookRotation());
  if (!isFlying && Input::WentKeyDown(Key::Delete)) _way->DeleteWaypoint();
  if (!Input::WentKeyDown(Key::Home)) return;
  if (isFlying)
    StopFlight();
  else
    _way->StartMove({.Loop = Input::IsCtrlDown(), .CustomSpeed = {}});
}

bool FreeCamera::Fly(ClientPlayerController& player) const {
  if (!_way || !_way->IsRunning()) return false;
  _way->UpdatePosition();
  player.CarryEyesTo(_way->TrPosition());
  const Vec3 angles = Engine::ToEuler(_way->TrRotation());
  // DeltaAngle makes the pitch signed: 350 degrees become -10.
  player.PutLook(angles.y, Engine::DeltaAngle(0, angles.x));
  return true;
}

// Needs _way: Mark calls it after its null check, and the signal comes from _way itself.
void FreeCamera::StopFlight() const { _way->StopMove(); }

void FreeCamera::Look(ClientPlayerController& player) const {
  const IGameSettings& settings = *_container.GameSettings();
  const Engine::Vec2 stick(Input::Value(_lookX), Input::Value(_lookY));
  // The mouse reports a way, the stick a rate, so only the stick is multiplied by time. At
  // sensitivity 1, 100 pixels turn 25 degrees, and a full stick turns 4 degrees in 1/60 s.
  const Engine::Vec2 turn =
      (Engine::Mouse::Delta() * MOUSE_TURN + stick * STICK_TURN * Engine::Time::Delta()) * settings.Sensivity();
  player.PutLook(player.Camera()->GetLook() + turn.x,
                 player.Camera()->Pitch() + (settings.InversionY() ? turn.y : -turn.y));
}

void FreeCamera::Move(ClientPlayerController& player, float delta) {
  const float yaw = player.Camera()->GetLook() * Engine::DEGREES_TO_RADIANS;
  // Pitch is left out, so looking down does not sink him. Yaw 0 gives ahead (0, 0, 1) and right
  // (1, 0, 0).
  const Vec3 ahead(std::sin(yaw), 0, std::cos(yaw)), right(ahead.z, 0, -ahead.x);
  Vec3 wish = ahead * Input::Value(_moveY) + right * Input::Value(_moveX);
  // Two keys at once give length 1.41 and are cut to 1; a half tilted stick stays slower.
  if (Engine::SquaredLength(wish) > 1) wish = Engine::Normalize(wish);
  wish.y = Input::Value(_up) - Input::Value(_down);
  wish *= Input::IsDown(_fast) ? FAST_SPEED : SPEED;

  // The speed approaches the wished one by the same share in the same time, so that the way does not depend on the
  // length of frames.
  const float rest = std::exp(-delta / EASE);
  // The exact integral of the easing speed, so it needs the old _velocity and must precede the
  // next line. From rest towards 11, 0.09 s give a way of 0.36 blocks and a speed of 6.95.
  const Vec3 way = wish * delta + (_velocity - wish) * (EASE * (1 - rest));
  _velocity = wish + (_velocity - wish) * rest;
  Vec3 eyes = player.Eyes() + way;
  eyes.y = std::clamp(eyes.y, LOWEST, HIGHEST);
  player.CarryEyesTo(eyes);
}

}  // namespace Qel::Quarvo
