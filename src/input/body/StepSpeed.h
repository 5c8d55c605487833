// How fast a player's steps are played. Pure.
#pragma once

#include <cmath>

#include "engine/base/Maths.h"

namespace Qel::Quarvo {

// Blocks a second over the ground; below 0 for whoever goes backwards, so that his steps do, too.
inline float StepSpeed(Engine::Vec3 velocity, const Engine::Quat& facing) {
  const float speed = std::hypot(velocity.x, velocity.z);
  return Engine::Dot(velocity, facing * Engine::NORTH) < -speed / 2 ? -speed : speed;
}

}  // namespace Qel::Quarvo
