// Plain values that the movement rules take, keep and give.
#pragma once

#include <cstdint>

#include "engine/base/Maths.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

enum class StateKind : uint8_t { OnGround = 0, Jump = 1, Falling = 2, Swimming = 3, Climb = 4, Soar = 5 };
enum class SpeedKind : uint8_t { Walk = 0, Run = 1, Eat = 2, Shoot = 3, Sneaking = 4 };
enum class HandsState : uint8_t { Other = 0, Eat = 1, Shoot = 2 };
enum class SurfaceKind : uint8_t { Usual = 0, Ice = 1, SoulSand = 2 };

// A position while it is being worked out: far from the origin, floats would shorten slow steps.
using Place = glm::dvec3;

struct MovementUpdateData {  // what a body wants in one frame
  Engine::Vec3 Position{0};
  Engine::Vec3 Forward{0, 0, 1};                // where it looks, level
  Engine::Quat Rotation = Engine::NO_ROTATION;  // turns the input into the world
  Engine::Vec3 Input{0};                        // x: to the right, y: forward
  float VerticalInput = 0;
  float RunSpeedUp = 1;
};

struct SearchDistanceData {  // a place and how far it is; sorted by that
  Vector3i WorldPos;
  int Distance = 0;

  bool operator==(const SearchDistanceData&) const = default;
  bool operator<(const SearchDistanceData& other) const { return Distance < other.Distance; }
  int32_t GetHashCode() const {
    using namespace MathHelper;
    return WrapAdd(WrapAdd(WrapMul(WorldPos.GetHashCode(), -1521134295), Distance), 614789805);
  }
};

}  // namespace Qel::Quarvo
