#include "input/camera/CameraHelper.h"

#include <algorithm>
#include <cmath>

#include "blocks/Block.h"
#include "engine/gfx/Camera.h"
#include "engine/platform/Screen.h"
#include "engine/scene/Transform.h"
#include "world/SurroundingBlock.h"
#include "world/query/AABBHelper.h"

namespace Qel::Quarvo {

using Engine::Vec2;
using Engine::Vec3;

Vec2 CameraHelper::CalculateLookRotation(Vec2 deltaInPixels, Vec2 rotation, float range, float inversionCoef,
                                         float sensivity) {
  auto share = [](float pixels, int size) {  // faster than linear: one long drag turns farther than many short ones
    const float d = std::clamp(pixels / float(std::max(size, 1)), -1.0f, 1.0f), length = std::abs(d);
    return std::clamp(d + 8 * std::copysign(std::pow(length, 2 - length), d), -1.0f, 1.0f);
  };
  const auto size = Engine::Screen::Size();
  const float yaw = rotation.x + share(deltaInPixels.x, size.Width) * 360 * 2 * sensivity;
  const float pitch = rotation.y * inversionCoef + share(deltaInPixels.y, size.Height) * 2 * range * 2 * sensivity;
  return {Engine::Repeat(yaw, 360), std::clamp(pitch, -range, range)};
}

float CameraHelper::FixCameraPosition(const Engine::Camera& camera, Vec3& desired, Vec3 head, IWorld& world,
                                      DimensionType dimension) {
  static std::vector<SurroundingBlock> blocks;  // kept, because it is asked in every frame
  return FixCameraPosition(camera, desired, head, [&](const Engine::Ray& ray, float dist) {
    AABBHelper::GetDigBlocks(world, dimension, ray, dist, blocks);
    return std::span<const SurroundingBlock>(blocks);
  });
}

float CameraHelper::FixCameraPosition(const Engine::Camera& camera, Vec3& desired, Vec3 head,
                                      const BlocksNearRay& getDigBlocks) {
  constexpr float MARGIN = 0.1f;
  const Vec3 way = desired - head, direction = Engine::Normalize(way);
  const float length = Engine::Length(way);
  if (length < 0.01f) return -1;
  const Engine::Rect picture = camera.PixelRect();
  const float high = camera.Near * std::tan(camera.FieldOfView * Engine::DEGREES_TO_RADIANS / 2);
  const float wide = picture.Height > 0 ? high * picture.Width / picture.Height : high;
  const Vec3 right = camera.Pose().Right() * wide, up = camera.Pose().Up() * high;
  const std::span<const SurroundingBlock> blocks = getDigBlocks({head, direction}, length + 1);
  float free = length;
  for (const Vec3 offset : {Vec3(0), right + up, right - up, up - right, -right - up}) {
    const AABBRaycastResult hit =
        AABBHelper::AABBGetNearestHit({head + offset, direction}, blocks, [](const SurroundingBlock& block) {
          const BlockData there = block.BlockData();
          return there.Block().IsCollider() || there.ItemId() == ItemId::Portal;  // nobody sees through a portal
        });
    if (hit != AABBRaycastResult::None) free = std::min(free, std::max(hit.Distance - MARGIN, 0.0f));
  }
  if (free >= length) return -1;
  desired = head + direction * free;
  return free;
}

}  // namespace Qel::Quarvo
