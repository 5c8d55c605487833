/*
 * Turns a head towards a point, which comes from the camera's direction while there is a camera
 * and otherwise from SetPosition. Turn tells the proxy of the point before the neck's limits
 * apply, then rotates the head.
 */
#include "input/body/HeadController.h"

#include <algorithm>

#include "engine/base/Maths.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr float LOOKS_AHEAD = 10;                        // blocks
constexpr float WORTH_TELLING = 0.1f;                    // blocks that the point has moved
constexpr float FARTHEST_YAW = 70, FARTHEST_PITCH = 80;  // degrees to each side

}  // namespace

Vec3 HeadController::LookAtPosition() const {
  return _lookAt.value_or(Pose().Position() + (_body ? _body->Pose.Forward() : Engine::NORTH) * LOOKS_AHEAD);
}

void HeadController::Turn() {
  const Vec3 neck = Pose().Position();
  if (_camera) _lookAt = neck + _camera->Pose.Forward() * (_inverseMode ? -LOOKS_AHEAD : LOOKS_AHEAD);
  if (!_lookAt || !_body) return;
  if (_proxy && (!_told || Engine::Distance(*_told, *_lookAt) > WORTH_TELLING)) {
    _told = _lookAt;
    _proxy(*_lookAt);
  }
  // Measured in the body's own frame, so the limits count from where the chest faces. DeltaAngle
  // folds 300 degrees to -60; clamped unfolded, it would become 70, on the wrong side.
  const Vec3 turn = Engine::ToEuler(Engine::LookRotation(_body->Pose.InverseTransformDirection(*_lookAt - neck)));
  auto limited = [](float degrees, float farthest) {
    return std::clamp(Engine::DeltaAngle(0, degrees), -farthest, farthest);
  };
  Pose().SetLocalEuler({limited(turn.x, FARTHEST_PITCH), limited(turn.y, FARTHEST_YAW), 0});
}

}  // namespace Qel::Quarvo
