/*
 * Works in two directions. Outgoing, GetTransform compares the player's pose with the last one it
 * reported and answers only when the difference is large enough. Incoming, SetPosition stores a
 * target, and UpdateTransform moves the shown object towards it frame by frame until it arrives.
 * ResetSync drops a target that has not been reached yet.
 */
#include "attic/network/SyncTransform.h"

#include <cmath>

#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "input/body/PlayerGo.h"
#include "input/body/PlayerMob.h"
#include "shell/ports/IPlayerController.h"

namespace Qel::Quarvo {

using Engine::Vec3;
using KitloCore::Vector3f;

// The comparison is with the last reported pose, not with the last call, so slow movement adds up:
// after a step of 0.06 blocks the answer is false, after a second one the distance is 0.12 and it
// is told. Before the first report the pose compared with is all zeros.
bool SyncTransform::GetTransform(Vector3f& position, float& rotation) {
  const Vec3 place = _playerController.TrPosition();
  const float yaw = GetRotation();
  const bool hasMoved = Engine::Length(place - _lastPosition) > PositionThreshold ||
                        std::abs(Engine::DeltaAngle(_lastRotation, yaw)) > RotationThreshold;
  position = {};
  rotation = 0;
  if (!hasMoved) return false;
  _lastPosition = place;
  _lastRotation = rotation = yaw;
  position = GetPosition();
  return true;
}

Vector3f SyncTransform::GetPosition() const {
  const Vec3 place = _playerController.TrPosition();
  return {place.x, place.y, place.z};
}

float SyncTransform::GetRotation() const { return Engine::ToEuler(_playerController.TrRotation()).y; }

void SyncTransform::SetPosition(Vec3 position, Vec3 velocity) {
  NetPosition = position;
  NetVelocity = velocity;
  _lastSyncTime = Engine::Time::Now();
  _isPositionInterpolating = true;
}

void SyncTransform::UpdateTransform() {
  if (!_isPositionInterpolating || !_transform) return;
  const Vec3 now = _transform->Pose.Position();
  const float left = Engine::Length(NetPosition - now);
  // Both ends finish with a jump: under 0.01 blocks it cannot be seen, and over 5 a glide would
  // take more than a second. In between, a frame of 0.02 s moves the object by 0.1 blocks.
  if (left < PositionEpsilon || left > MaxPositionDeviation) {
    _transform->Pose.SetPosition(NetPosition);
    _isPositionInterpolating = false;
  } else {
    _transform->Pose.SetPosition(
        Engine::MoveTowards(now, NetPosition, PositionInterpolationSpeed * Engine::Time::Delta()));
  }
  _playerController.UpdateCurrentPosition();
}

void SyncTransform::PutDummyToBed() {
  if (_transform) _transform->Pose.SetLocalPosition(Vec3(0));
  PlayerGo* view = _playerController.PlayerMob() ? _playerController.PlayerMob()->PlayerGo() : nullptr;
  // The view is missing while the player has no mob or the mob has no object; then only the shown
  // object is moved.
  if (view) view->Pose().SetLocal({0, -0.75f, -0.6f}, Engine::FromEuler({270, 0, 0}));
}

void SyncTransform::ResetSync() {
  // The player's own place becomes the target, and gliding stays off until the next SetPosition.
  NetPosition = _playerController.TrPosition();
  _isPositionInterpolating = false;
  if (_transform) _prevPosition = _transform->Pose.Position();
  _playerController.UpdateCurrentPosition();
}

}  // namespace Qel::Quarvo
