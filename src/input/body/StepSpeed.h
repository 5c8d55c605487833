// How fast a player's steps are played, and to which side. Pure.
#pragma once

#include <cmath>

#include "engine/base/Maths.h"

namespace Qel::Quarvo {

// Blocks a second over the ground; below 0 for whoever goes backwards, so that his steps do, too.
inline float StepSpeed(Engine::Vec3 velocity, const Engine::Quat& facing) {
  const float speed = std::hypot(velocity.x, velocity.z);
  return Engine::Dot(velocity, facing * Engine::NORTH) < -speed / 2 ? -speed : speed;
}

// 1 for whoever goes to his right without turning there, -1 to his left, 0 ahead or back.
inline int StepSide(Engine::Vec3 velocity, const Engine::Quat& facing) {
  const float aside = Engine::Dot(velocity, facing * Engine::EAST);
  const float ahead = Engine::Dot(velocity, facing * Engine::NORTH);
  if (std::abs(aside) <= 1.5f * std::abs(ahead)) return 0;
  return aside < 0 ? -1 : 1;
}

}  // namespace Qel::Quarvo
