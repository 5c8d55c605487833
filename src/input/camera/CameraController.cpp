/*
 * Steers the player's camera: input changes the wanted yaw and pitch, and once a frame
 * OnLateUpdate turns them into a pose. There a spiral goes before an orbit, an orbit before the
 * bed, and the bed before the ordinary view that Place sets up. The wanted angles are kept apart
 * from the shown ones, which may lag behind them, and from the body's yaw, by which a vehicle's
 * turns are noticed. Init must come first, since the other methods use the player, services and
 * camera it stores; Dispose lets go of them.
 */
#include "input/camera/CameraController.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "building/BuildManager.h"
#include "engine/audio/AudioSource.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Camera.h"
#include "engine/platform/Screen.h"
#include "engine/scene/SceneObject.h"
#include "entities/movement/MovementController.h"
#include "entities/views/EntityGOUpdater.h"
#include "entities/views/EntityGo.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraHelper.h"
#include "input/camera/ScreenshotCamera.h"
#include "input/hands/HandsController.h"
#include "player/GameCamerasManager.h"
#include "shell/EventManager.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IInputController.h"
#include "shell/ports/IUIManager.h"
#include "shell/settings/IGameSettings.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Quat;
using Engine::Vec2;
using Engine::Vec3;

namespace {

constexpr float STEEPEST = 89;      // degrees, for whoever aims with the middle of the picture
constexpr float FORCED_TURN = 180;  // degrees a second
constexpr float NEAREST = 0.1f;     // nearer, vines far away would flicker on their walls
// UpdateLens divides this by the distance to a corner of a plane one block away, to find how near
// the picture has to begin.
constexpr float CORNER = 0.17f;     // most blocks from the eye to a corner of the near plane

Engine::Ref<CameraController> instance;

constexpr uint32_t Bit(LayerType layer) { return 1u << int(layer); }
// A setting outside the enum is brought to its nearest end: 7 gives SC, -1 gives FPC.
CamType WantedType(const IGameSettings& settings) { return CamType(std::clamp(settings.CamType(), 0, 2)); }

// Euler angles come as 0 to 360, while limits and steps here need a sign: 350 becomes -10.
float SignedPitch(float pitch) { return pitch > 180 ? pitch - 360 : pitch; }
// Makes a share meant for a 60th of a second fit any length of frame. For 0.02 it gives 0.02 at 60
// frames a second and 1 - 0.98 * 0.98 = 0.0396 at 30, so both glide equally fast.
float Share(float inFrame, float delta) { return 1 - std::pow(1 - inFrame, 60 * delta); }

}  // namespace

Engine::Ref<CameraController> CameraController::Instance() { return instance; }

// Player and services are kept as bare pointers and must live until Dispose.
void CameraController::Init(IClientPlayerController& player, IServiceLocator& container) {
  _player = &player;
  _container = &container;
  instance = this;
  _camera = Object().Find<Engine::Camera>();
  if (!_camera) _camera = Object().Add<Engine::Camera>();
  _camera->Near = NEAREST;
  Engine::Audio::SetListener(&Object());
  if (!Object().Find<ScreenshotCamera>()) Object().Add<ScreenshotCamera>(container);
  if (GameCamerasManager* cameras = container.GameCamerasManager()) cameras->RegisterCamera(_camera);
  _subscriptions.Add<&CameraController::OnCamTypeSetting>(container.GameSettings()->OnCamTypeChange, this);
  if (EventManager* events = container.EventManager())
    _subscriptions.Add<&CameraController::OnDisableUiRequested>(events->DisableUiRequested, this);
  // Called although the type is the same, to set the layers, tell the player and raise the event
  // for the first time. It needs both _camera and _player, so it comes last.
  ChangeType(_camType);
}

void CameraController::Dispose() {
  // _container marks whether there is anything to undo, so a second call, as from OnDestroy, does
  // nothing.
  if (!_container) return;
  _subscriptions.Clear();
  if (GameCamerasManager* cameras = _container->GameCamerasManager()) cameras->UnRegisterCamera(_camera);
  _container = nullptr;
  _player = nullptr;
}

void CameraController::OnDestroy() { Dispose(); }

// --- Looking

bool CameraController::MayTurn() const { return _player && !_forcedLook && !_spiral && !_orbit && !_player->InBed(); }

Vec3 CameraController::LookDirection() const { return LookRotation() * Vec3(0, 0, 1); }

void CameraController::TurnBody() const {
  if (PlayerMob* body = _player ? _player->PlayerMob() : nullptr) body->SetLook(_yaw);
}

void CameraController::SetLook(float yaw) {
  if (!std::isfinite(yaw)) return;
  // All three yaws are set together: the view does not glide to the new one, and TakeOver does not
  // take the jump for a turn of the vehicle. 370 becomes 10.
  _yaw = _shownYaw = _bodyYaw = Engine::Repeat(yaw, 360);
  TurnBody();
}

void CameraController::SetPitch(float pitch) {
  if (std::isfinite(pitch)) _pitch = _shownPitch = std::clamp(SignedPitch(pitch), -90.0f, 90.0f);
}

void CameraController::Turn(Vec2 degrees) {
  if (!MayTurn() || !std::isfinite(degrees.x) || !std::isfinite(degrees.y)) return;
  const float steepest = _camType == CamType::SC ? CameraHelper::VerticalAngleRange(_camType) : STEEPEST;
  const float up = _container->GameSettings()->InversionY() ? degrees.y : -degrees.y;
  // _bodyYaw follows at once, or TakeOver would add this turn a second time for whoever sits in a
  // vehicle.
  _yaw = _bodyYaw = Engine::Repeat(_yaw + degrees.x, 360);
  _pitch = std::clamp(_pitch + up, -steepest, steepest);
  TurnBody();
  // Whoever clicks as soon as the mouse rests means what comes to the middle of the picture in this frame.
  if (_camType == CamType::SC || _container->GameSettings()->CinematographicCameraMode()) return;
  // The camera turns around a point this far ahead of it. From behind, at a distance of 4, it
  // swings around the point 4 blocks in front and stays 4 blocks from it; with his own eyes the
  // distance is 0 and only the rotation changes.
  const float distance = _camType == CamType::TPC ? _outside.Distance() : 0;
  const Vec3 middle = Pose().Position() + Pose().Forward() * distance;
  Pose().SetRotation(LookRotation());
  Pose().SetPosition(middle - Pose().Forward() * distance);
  // Remembered as the camera's own doing, or TakeOver would read it as a turn made by someone
  // else.
  _placed = Pose().Rotation();
}

void CameraController::Look(Vec2 deltaPixels) {
  if (!MayTurn() || deltaPixels == Vec2(0)) return;
  const IGameSettings& settings = *_container->GameSettings();
  const float inversion = settings.InversionY() ? 1.0f : -1.0f;
  // With split controls he aims with the middle of the picture, too, and builds bridges backwards.
  const float range = CameraHelper::VerticalAngleRange(_camType),
              steepest = settings.SplitControls() ? STEEPEST : range;
  const Vec2 look = CameraHelper::CalculateLookRotation(deltaPixels, {_yaw, _pitch}, range, steepest, inversion,
                                                        settings.Sensivity());
  _yaw = _bodyYaw = look.x;
  _pitch = inversion * look.y;
  TurnBody();
}

Vec3 CameraController::AimAngle() const {
  constexpr float SIGHT = 64;  // blocks
  // From in front the camera faces against his look, so its pitch is reversed, while the yaw is
  // already his.
  if (_camType != CamType::TPC) return {_camType == CamType::SC ? -_pitch : _pitch, _yaw, 0};
  const Engine::PixelSize size = Engine::Screen::Size();
  const Vec2 middle = Vec2(size.Width, size.Height) * 0.5f;
  const BuildManager& building = *_player->BuildManager();
  const Vec3 head = _player->Head()->Pose.Position();
  const Engine::Ray ray = building.GetCameraRay(middle);
  // How far along the ray the head is passed. Walls are sought only from there on, so one between
  // the camera and his back does not stop the aim. A head behind the start of the ray counts as 0.
  const float toHead = std::max(Engine::Dot(head - ray.Origin, ray.Direction), 0.0f);
  float distance = 0;
  // With nothing hit he aims at a point 64 blocks past the head: with the head at 4 that is 68
  // along the ray.
  if (!_player->CheckHitTarget(middle, distance, -1, nullptr, SIGHT)) distance = toHead + SIGHT;
  const Engine::Ray ahead{ray.At(toHead), ray.Direction};
  const AABBRaycastResult wall =
      building.GetNearest(ahead, SIGHT, BuildManager::AabbRaycastResultGetterType::NearestWall);
  // The wall was measured from the head's level, so toHead is added again. With toHead 4, a wall
  // at 10 lies at 14 and wins over a target at 20.
  if (wall != AABBRaycastResult::None) distance = std::min(distance, toHead + wall.Distance);
  // Camera and head stand in different places, so the angle is taken anew from the head to the
  // point found.
  const Vec3 angle = Engine::ToEuler(Engine::LookRotation(ray.At(distance) - head));
  return {SignedPitch(angle.x), angle.y, 0};
}

void CameraController::TurnToForcedLook() {
  const Vec3 way = *_forcedLook - _player->Head()->Pose.Position();
  const Vec3 wanted = Engine::ToEuler(Engine::LookRotation(way));
  // A frame of 0.02 seconds allows 3.6 degrees, for yaw and pitch each on its own.
  const float step = FORCED_TURN * Engine::Time::Delta();
  _yaw = _bodyYaw = Engine::MoveTowardsAngle(_yaw, wanted.y, step);
  _pitch = Engine::MoveTowards(_pitch, SignedPitch(wanted.x), step);
  TurnBody();
}

void CameraController::TakeOver() {
  const Quat now = Pose().Rotation();
  // A rotation other than the one left by the last frame was set from outside, and is adopted
  // instead of being overwritten. The tenth of a degree leaves room for rounding.
  if (Engine::AngleBetween(now, _placed) > 0.1f && !_isInstant) {
    const Vec3 euler = Engine::ToEuler(now);
    _yaw = _shownYaw = euler.y;
    _pitch = _shownPitch = SignedPitch(euler.x);
  }
  PlayerMob* body = _player->PlayerMob();
  // He turns with his vehicle: if the body went from 350 to 5 since the last frame, 15 degrees are
  // added to the look. This must happen before TurnBody gives the body the camera's yaw.
  if (body && body->Vehicle()) _yaw = Engine::Repeat(_yaw + Engine::DeltaAngle(_bodyYaw, body->Yaw()), 360);
}

// --- Each frame

void CameraController::OnLateUpdate() {
  PlayerMob* body = _player ? _player->PlayerMob() : nullptr;
  if (!body || !_camera) return;
  const Vec3 eye = body->UpdateView();
  // After a jump the way since the last eye is zero, so that Bob does not see a step in it.
  if (_isInstant) _lastEye = eye;
  // Before the camera is placed, because Place and MoveSpiral hand it on with its lens to those
  // who look for room for it.
  UpdateLens();
  bool isBetween = false;
  if (_spiral) {
    MoveSpiral();
  } else if (_orbit) {
    MoveOrbit();
  } else if (_player->InBed()) {
    Pose().SetPosition(eye);
  } else if (!body->IsDead()) {  // a dead player's camera stays at the end of its spiral
    TakeOver();
    if (_forcedLook) TurnToForcedLook();
    TurnBody();
    // Read after TurnBody, so that the next TakeOver sees only what the body turned since then.
    _bodyYaw = body->Yaw();
    Place(eye);
    const Engine::Bounds box = body->RealBoundBox(), withHair = Engine::Bounds::Around(box.Center(), box.Size() + 0.3f);
    // Needs the pose that Place has just set. The box is made a little larger because hair reaches
    // beyond it.
    isBetween = _camType == CamType::TPC && withHair.Hit({Pose().Position(), Pose().Forward()});
    if (const EntityGo* view = body->View(); view && view->HeadController) view->HeadController->Turn();
  }
  // Runs in every case, so a faint body gets its full opacity back during a spiral, too.
  FadeBody(isBetween);
  _placed = Pose().Rotation();
  _lastEye = eye;
  _isInstant = false;
  _player->DrawFishingLine();
}

void CameraController::Place(Vec3 eye) {
  const IGameSettings& settings = *_container->GameSettings();
  const float delta = Engine::Time::Delta();
  if (settings.CinematographicCameraMode() && !_isInstant) {
    const float share = Share(0.02f, delta);
    // The angle is blended the short way round, so going from 350 to 10 passes 0 and not 180.
    _shownYaw = Engine::LerpAngle(_shownYaw, _yaw, share);
    _shownPitch = Engine::LerpAngle(_shownPitch, _pitch, share);
  } else {
    _shownYaw = _yaw;
    _shownPitch = _pitch;
  }
  const Quat look = Engine::FromEuler({_shownPitch, _shownYaw, 0});
  const Vec3 forward = look * Vec3(0, 0, 1);
  const Quarvo::CamType wanted = WantedType(settings);
  Vec3 place(0);
  if (_isInstant || wanted == CamType::FPC) _outside = {};
  if (wanted != CamType::FPC) {
    const bool isBehind = wanted == CamType::TPC;
    // Turned before Follow, which is given the camera itself.
    Pose().SetRotation(isBehind ? look : Engine::LookRotation(-forward));
    place = _outside.Follow(*_player->PlayerMob(), *_camera, eye, isBehind ? -forward : forward, isBehind);
  }
  // Even if he wants an outside view, his own eyes are used while it is forced or there is no room
  // for the camera. The setting stays, so the wanted view comes back by itself.
  const bool isFirst = wanted == CamType::FPC || _isForcedFirst || _outside.IsTooNarrow();
  // Only on a real change, since ChangeType goes through all active views and raises an event.
  if (const Quarvo::CamType type = isFirst ? CamType::FPC : wanted; type != _camType) ChangeType(type);
  // From in front the camera was turned around above; this undoes it when the view falls back to
  // his eyes.
  if (isFirst) Pose().SetRotation(look);
  Pose().SetPosition(isFirst ? Bob(eye) : place);
}

// From behind, his body and what he holds hardly show while they are between the camera and what he aims at.
void CameraController::FadeBody(bool isBetween) {
  constexpr float FAINT = 0.3f;
  const float wanted = isBetween ? FAINT : 1;
  // At 60 frames a second the first step goes from 1 to 1 - 0.7 * 0.15 = 0.895, and each later one
  // is smaller.
  _bodyOpacity = _isInstant ? wanted : _bodyOpacity + (wanted - _bodyOpacity) * Share(0.15f, Engine::Time::Delta());
  if (HandsController* hands = _player->HandsController()) hands->SetBodyOpacity(_bodyOpacity);
}

void CameraController::ChangeType(Quarvo::CamType type) {
  // Set first, because ApplyLayers reads it to decide whether the Player layer is drawn.
  _camType = type;
  ApplyLayers();
  _player->SetCameraInverseMode(type == CamType::SC);
  CamTypeChanged.Raise(int(type));
}

void CameraController::ApplyLayers() const {
  uint32_t mask = ~(Bit(LayerType::Hand) | Bit(LayerType::SignalSmokeCollider));
  if (_camType == CamType::FPC) mask &= ~Bit(LayerType::Player);
  _camera->LayerMask = mask;
  for (EntityGo* view : EntityGOUpdater::ActiveItems) view->ChangeLayer();  // invisible bodies change their layer
}

// A wide view would look past the sides of a wall right before the eyes: then the picture begins nearer.
void CameraController::UpdateLens() {
  // A charge of 1 divides the angle by 1.5: 60 degrees become 40.
  _camera->FieldOfView = _player->FieldOfView() / (1 + 0.5f * _bowCharge);
  const Engine::Rect picture = _camera->PixelRect();
  const float high = std::tan(_camera->FieldOfView * Engine::DEGREES_TO_RADIANS / 2);
  const float wide = picture.Height > 0 ? high * picture.Width / picture.Height : high;
  // The root is the distance to a corner of a plane one block away. At 90 degrees and 16:9 it is
  // about 2.27, so the plane moves to 0.17 / 2.27 = 0.075; at 60 degrees it is about 1.54, and
  // NEAREST holds.
  _camera->Near = std::min(NEAREST, CORNER / std::sqrt(1 + high * high + wide * wide));
  if (HandsController* hands = _player->HandsController()) hands->FpHand().FitPicture();
}

// The head sways with the steps, and the hand as far again.
Vec3 CameraController::Bob(Vec3 eye) {
  const PlayerMob& body = *_player->PlayerMob();
  const Vec3 way = eye - _lastEye;
  const float length = std::hypot(way.x, way.z);
  // A move of a block or more within one frame is no step but a jump to another place.
  const bool isWalking = length > 1e-4f && length < 1 && body.IsGrounded() && !body.Vehicle();
  _walked += isWalking ? length : 0;
  const bool isOn = isWalking && _container->GameSettings()->Bobbing();
  // The sway takes 0.2 seconds to come and to go, so the picture does not jerk when he starts or
  // stops.
  _bobbing = Engine::MoveTowards(_bobbing, isOn ? 1 : 0, Engine::Time::Delta() / 0.2f);
  // One sway to both sides takes 2 * pi / 2.2, about 2.9 blocks. The height uses the absolute
  // cosine and so dips twice in that stretch, once for each foot.
  const float phase = 2.2f * _walked, farthest = 0.03f * _bobbing;
  const Vec3 sway(farthest * std::sin(phase), -farthest * std::abs(std::cos(phase)), 0);
  if (HandsController* hands = _player->HandsController()) hands->FpHand().SetSway(sway);
  // Turned by the yaw alone, so that sideways stays across his look and the dip stays vertical
  // however steeply he looks.
  return eye + Engine::FromEuler({0, _yaw, 0}) * sway;
}

void CameraController::SetViewport(Engine::RenderTargetPtr target) {
  for (const auto& camera : Object().FindAll<Engine::Camera>(true)) camera->Target = target;
}

void CameraController::SetIsDrawn(bool value) {
  for (const auto& camera : Object().FindAll<Engine::Camera>(true)) camera->SetEnabled(value);
}

void CameraController::FallAsleep() {
  // Meant to be called each frame: the background is kept at the first call only, or CancelSleep
  // would bring back a colour already darkened.
  if (!_awake) _awake = _camera->Background;
  Engine::Color& behind = _camera->Background;
  // The step is a third of the brightest part a second, so the fading slows as it gets darker. At
  // 0.9 and a frame of 0.1 seconds it is 0.03, taken from each part, and none goes below 0.
  const float step = std::max({behind.R, behind.G, behind.B}) / 3 * Engine::Time::Delta();
  for (float* part : {&behind.R, &behind.G, &behind.B}) *part = std::max(*part - step, 0.0f);
}

void CameraController::CancelSleep() {
  if (_awake) _camera->Background = *_awake;
  // Emptied so that the next FallAsleep remembers the background anew.
  _awake.reset();
}

void CameraController::OnDisableUiRequested(bool state) {
  if (IInputController* input = _player->InputController()) input->SetInGameplay(!state);
  if (IUIManager* screens = _container->UIManager()) screens->SetHudVisible(!state);
  if (state && _player->BuildManager()) _player->BuildManager()->ProcessShowCursor({}, false);
}

// --- The spiral

void CameraController::SpiralMoveAroundPoint(Engine::ObjectRef target, bool loop, float startSpeed, bool slowMo,
                                             bool hideUI, bool activateInputOnComplete,
                                             std::function<void()> onComplete) {
  const bool hidUI = _spiral && _spiral->HidesUI;  // whether the spiral that is replaced has hidden the HUD
  // A spiral that is replaced ends without its OnComplete being called.
  _spiral.reset();
  // Without a target there is nothing to watch, so the HUD stays, or comes back if the former
  // spiral hid it. The caller's onComplete then runs at once.
  hideUI = hideUI && target;
  if (IUIManager* screens = _container->UIManager(); screens && hideUI != hidUI) screens->SetHudVisible(!hideUI);
  if (!target) {
    if (onComplete) onComplete();
    return;
  }
  if (IInputController* input = _player->InputController()) input->SetInGameplay(false);
  // A start speed of 5 gives 3 seconds, or 5 in slow motion; speeds below 0.1 count as 0.1, which
  // makes 150 seconds. The half turn added to the yaw begins the spiral on the side his look
  // points away from.
  _spiral = Spiral{.Target = target,
                   .Center = target->Pose.Position(),
                   .Yaw = _yaw + 180,
                   .Length = (slowMo ? 5.0f : 3.0f) * 5 / std::max(startSpeed, 0.1f),
                   .IsLoop = loop,
                   .HidesUI = hideUI,
                   .ActivatesInput = activateInputOnComplete,
                   .OnComplete = std::move(onComplete)};
}

void CameraController::MoveSpiral() {
  Spiral& spiral = *_spiral;
  spiral.Time += Engine::Time::Delta();
  if (spiral.Time >= spiral.Length && !spiral.IsLoop) return EndSpiral();
  // Without a target the spiral goes on around the last known centre.
  if (spiral.Target && !spiral.Target->IsActiveInTree()) spiral.Target = {};  // he left: his body is back in its pool
  if (spiral.Target) spiral.Center = spiral.Target->Pose.Position();
  const float share = spiral.Time / spiral.Length, out = std::min(share, 1.0f);
  // One turn in its length, while the radius grows from 1 to 4 and the height from 0.5 to 2.5.
  // Halfway he has turned 180 degrees at radius 2.5 and height 1.5. A loop keeps turning after
  // that at the full radius.
  const float yaw = (spiral.Yaw + 360 * share) * Engine::DEGREES_TO_RADIANS, radius = 1 + 3 * out;
  Vec3 place = spiral.Center + Vec3(std::sin(yaw) * radius, 0.5f + 2 * out, std::cos(yaw) * radius);
  CameraHelper::FixCameraPosition(*_camera, place, spiral.Center, *_container->World(),
                                  _player->PlayerMob()->Dimension());
  Pose().SetPosition(place);
  Pose().SetRotation(Engine::LookRotation(spiral.Center - place));
  // His own eyes' view leaves out the Player layer, so the body at the centre would not be drawn.
  if (_camType != CamType::TPC) ChangeType(CamType::TPC);
}

void CameraController::EndSpiral() {
  if (!_spiral) return;
  // Taken out and cleared before anything is called, so that OnComplete may start a new spiral
  // without it being wiped here.
  const Spiral ended = std::move(*_spiral);
  _spiral.reset();
  _isInstant = true;
  if (IUIManager* screens = _container->UIManager(); screens && ended.HidesUI) screens->SetHudVisible(true);
  if (ended.ActivatesInput)
    if (IInputController* input = _player->InputController()) input->SetInGameplay(true);
  if (ended.OnComplete) ended.OnComplete();
}

// --- The orbit around a building

void CameraController::OrbitAround(Vec3 center, float radius, float height, float speed) {
  const Vec3 way = Pose().Position() - center;  // the orbit begins on the side from which he looks
  // A camera 5 blocks along x from the centre gives atan2(5, 0), 90 degrees, where MoveOrbit
  // places it again. The speed is in degrees a second.
  _orbit = Orbit{center, radius, height, std::atan2(way.x, way.z) / Engine::DEGREES_TO_RADIANS, speed};
}

void CameraController::MoveOrbit() {
  _orbit->Yaw += _orbit->Speed * Engine::Time::Delta();
  const float yaw = _orbit->Yaw * Engine::DEGREES_TO_RADIANS;
  const Vec3 center = _orbit->Center;
  // Height is a height in the world, not one above the centre.
  const Vec3 place(center.x + std::sin(yaw) * _orbit->Radius, _orbit->Height,
                   center.z + std::cos(yaw) * _orbit->Radius);
  Pose().SetPosition(place);
  Pose().SetRotation(Engine::LookRotation(center - place));
  if (_camType != CamType::TPC) ChangeType(CamType::TPC);
}

void CameraController::StopMove() {
  // Ends a looping spiral, too, and calls its OnComplete. An orbit started by that call is dropped
  // just below.
  EndSpiral();
  if (_orbit) _isInstant = true;
  _orbit.reset();
}

}  // namespace Qel::Quarvo
