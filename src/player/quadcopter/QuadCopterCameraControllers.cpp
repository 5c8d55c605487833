/*
 * Works out where the camera goes in each frame: the wanted position from the quadcopter and the
 * camera's rotation, then the check for walls, then the pose. The base class fixes this order and
 * the two subclasses fill in the steps. Look and Turn change the wanted angles and pass them to
 * the quadcopter; the camera's own rotation follows in the next UpdateCallback. Distance events
 * come last, since their handler may give the shared camera to another controller.
 */
#include "player/quadcopter/QuadCopterCameraControllers.h"

#include <algorithm>
#include <cmath>

#include "engine/frame/Time.h"
#include "engine/gfx/Camera.h"
#include "engine/scene/SceneObject.h"
#include "entities/vehicles/QuadCopter.h"
#include "input/camera/CameraHelper.h"

namespace Qel::Quarvo {

using Engine::Vec2;
using Engine::Vec3;
using Base = QuadCopterCameraControllerBase;

namespace {

// Both views use this limit from opposite sides: below 0.8 goes inside, above 0.8 goes back
// behind, exactly 0.8 changes nothing.
constexpr float ROOM = 0.8f;          // blocks behind the quadcopter; with less the camera goes inside
constexpr float TURNING_SPEED = 180;  // degrees a second

// Makes smoothing independent of the frame rate: a share of 0.8 stays 0.8 at 60 frames a second
// and becomes 1 - 0.2 * 0.2 = 0.96 at 30.
float ShareOfFrame(float share) { return 1 - std::pow(1 - share, 60 * Engine::Time::Delta()); }
Engine::Quat ToRotation(Vec2 angles) { return Engine::FromEuler({angles.y, angles.x, 0}); }

}  // namespace

void Base::SetTarget(QuadCopter* entity) {
  _targetEntity = entity;
  ConfigureCameraByTarget();
}

// Skips the glide and raises no distance event, so a handler of such an event can call it without
// setting off another switch.
void Base::ConfigureCameraByTarget() {
  const QuadCopter* copter = _targetEntity.Get();
  if (!copter) return;
  ApplyCameraLookAngle(Vec2(copter->LookEulerAngle()));
  _currentRotation = _desiredRotation;
  _camera.Pose().SetRotation(ToRotation(_desiredRotation));  // the camera's position depends on its rotation
  ApplyCurrentPosition(copter->Position());
  CorrectPositionByCollisions();
  AssignPositionToTransform(false);
  AssignRotationToTransform(false);
}

void Base::UpdateCallback() {
  const QuadCopter* copter = _targetEntity.Get();
  if (!copter) return;
  ApplyCurrentPosition(copter->Position());
  CorrectPositionByCollisions();
  AssignPositionToTransform(true);
  AssignRotationToTransform(true);
  if (IsNearDistanceReached()) OnNearDistanceReachedEvent.Raise();
  if (IsFarDistanceReached()) OnFarDistanceReachedEvent.Raise();
}

void Base::CorrectByCollisions(Vec3& position) {
  QuadCopter& copter = *_targetEntity.Get();
  // The callers have checked the target. The position is corrected in place, and the distance
  // returned here decides about near and far later in the same frame.
  _lastMagnitudeBetweenCameraAndPlayer = CameraHelper::FixCameraPosition(
      _camera, position, copter.Position(),
      [&copter](const Engine::Ray& ray, float dist) { return copter.GetDigBlocks(ray, dist); });
}

// --- Looking

void Base::Look(Vec2 deltaInPixels) {
  QuadCopter* copter = _targetEntity.Get();
  if (!copter || deltaInPixels == Vec2(0)) return;
  const float range = CameraHelper::VerticalAngleRange(CamType());
  const Vec2 angle =
      CameraHelper::CalculateLookRotation(deltaInPixels, _desiredRotation, range, range, InversionCoef(), Sensivity);
  ApplyCameraLookAngle(angle);
  copter->Look(Vec3(angle, 0));
}

void Base::Turn(Vec2 degrees) {
  QuadCopter* copter = _targetEntity.Get();
  if (!copter || !std::isfinite(degrees.x) || !std::isfinite(degrees.y)) return;
  // The stored pitch already contains the coefficient; multiplying again takes it off, as it is 1
  // or -1. With InversionY off, -20 becomes 20, plus 5 is 25, and -25 is stored. The yaw wraps:
  // 350 + 20 gives 10.
  const Vec2 angle(Engine::Repeat(_desiredRotation.x + degrees.x, 360),
                   InversionCoef() * _desiredRotation.y + degrees.y);
  ApplyCameraLookAngle(angle);
  // The pitch is read back after the clamp, so the quadcopter never gets more than the camera
  // shows.
  copter->Look({angle.x, InversionCoef() * _desiredRotation.y, 0});
}

// The pitch changes at once, the yaw glides.
void Base::ApplyCameraLookAngle(Vec2 angle) {
  const float range = CameraHelper::VerticalAngleRange(CamType());
  _desiredRotation = {angle.x, InversionCoef() * std::clamp(angle.y, -range, range)};
  _currentRotation.y = _desiredRotation.y;
}

// --- First person: the camera is in the quadcopter

void FPCQuadCopterCameraController::ApplyCurrentPosition(Vec3 position) {
  _currentPosition = position;
  // Just a probe: the camera stays inside, but walls are tested for this place to learn whether
  // there is room behind.
  _farDistancePosition = position - _camera.Pose().Forward() * ThirdPersonCameraDistance;
}

// True also when no block is behind the quadcopter.
bool FPCQuadCopterCameraController::IsFarDistanceReached() const {
  return _lastMagnitudeBetweenCameraAndPlayer < 0 || _lastMagnitudeBetweenCameraAndPlayer > ROOM;
}

void FPCQuadCopterCameraController::AssignPositionToTransform(bool) { _camera.Pose().SetPosition(_currentPosition); }

void FPCQuadCopterCameraController::AssignRotationToTransform(bool) {
  _currentRotation = _desiredRotation;
  _camera.Pose().SetRotation(ToRotation(_currentRotation));
}

// --- Third person: the camera is behind the quadcopter

void TPCQuadCopterCameraController::ApplyCurrentPosition(Vec3 position) {
  _currentPosition = position - _camera.Pose().Forward() * ThirdPersonCameraDistance;
}

bool TPCQuadCopterCameraController::IsNearDistanceReached() const {
  // A negative distance means no wall and must not count as near.
  return _lastMagnitudeBetweenCameraAndPlayer >= 0 && _lastMagnitudeBetweenCameraAndPlayer < ROOM;
}

void TPCQuadCopterCameraController::AssignPositionToTransform(bool interpolate) {
  Engine::Transform& pose = _camera.Pose();
  const float share = interpolate ? ShareOfFrame(PositionLerpParameter) : 1;
  pose.SetPosition(Engine::Lerp(pose.Position(), _currentPosition, share));
}

void TPCQuadCopterCameraController::AssignRotationToTransform(bool interpolate) {
  // The yaw glides in two stages. _currentRotation turns by 180 degrees a second, which is 3 in a
  // frame at 60 a second, and snaps once within 1 degree; the pose then covers 15% of what is left
  // in such a frame.
  if (interpolate && std::fabs(Engine::DeltaAngle(_currentRotation.x, _desiredRotation.x)) > 1)
    _currentRotation.x =
        Engine::MoveTowardsAngle(_currentRotation.x, _desiredRotation.x, TURNING_SPEED * Engine::Time::Delta());
  else
    _currentRotation = _desiredRotation;
  const Vec3 now = Engine::ToEuler(_camera.Pose().Rotation());
  const float share = interpolate ? ShareOfFrame(RotationLerpParameter) : 1;
  _camera.Pose().SetRotation(ToRotation(
      {Engine::LerpAngle(now.y, _currentRotation.x, share), Engine::LerpAngle(now.x, _currentRotation.y, share)}));
}

}  // namespace Qel::Quarvo
