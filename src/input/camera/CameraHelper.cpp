/*
 * Turns finger movement into yaw and pitch, and measures the room that blocks leave for a camera.
 * One FixCameraPosition gathers the blocks near a ray from the world and hands them to the other,
 * which casts the rays and moves the place. RoomAbove reads the world by itself.
 */
#include "input/camera/CameraHelper.h"

#include <algorithm>
#include <cmath>

#include "blocks/Block.h"
#include "blocks/BlockBox.h"
#include "engine/gfx/Camera.h"
#include "engine/platform/Screen.h"
#include "engine/scene/Transform.h"
#include "world/BlockHelper.h"
#include "world/IWorld.h"
#include "world/SurroundingBlock.h"
#include "world/query/AABBHelper.h"

namespace Qel::Quarvo {

using Engine::Vec2;
using Engine::Vec3;

Vec2 CameraHelper::CalculateLookRotation(Vec2 deltaInPixels, Vec2 rotation, float range, float steepest,
                                         float inversionCoef, float sensivity) {
  // A drag over 0.1 of the screen gives 0.1 + 8 * 0.1^1.9, about 0.2: at a sensivity of 0.25 the
  // yaw turns by 0.2 * 720 * 0.25 = 36 degrees. From roughly a quarter of the screen on it stays
  // at 1.
  auto share = [](float pixels, int size) {  // faster than linear: one long drag turns farther than many short ones
    const float d = std::clamp(pixels / float(std::max(size, 1)), -1.0f, 1.0f), length = std::abs(d);
    return std::clamp(d + 8 * std::copysign(std::pow(length, 2 - length), d), -1.0f, 1.0f);
  };
  const auto size = Engine::Screen::Size();
  const float yaw = rotation.x + share(deltaInPixels.x, size.Width) * 360 * 2 * sensivity;
  const float pitch = rotation.y * inversionCoef + share(deltaInPixels.y, size.Height) * 2 * range * 2 * sensivity;
  return {Engine::Repeat(yaw, 360), std::clamp(pitch, -steepest, steepest)};
}

float CameraHelper::FixCameraPosition(const Engine::Camera& camera, Vec3& desired, Vec3 head, IWorld& world,
                                      DimensionType dimension, bool passesPosts) {
  // The span returned below looks into this list, so it holds only until the next call refills it.
  static std::vector<SurroundingBlock> blocks;  // kept, because it is asked in every frame
  const auto isPost = [&](const SurroundingBlock& block) {
    return std::ranges::none_of(Vector3i::Directions4, [&](Vector3i side) {
      return world.GetBlock(dimension, block.Position() + side).Block().IsCollider();
    });
  };
  return FixCameraPosition(camera, desired, head, [&](const Engine::Ray& ray, float dist) {
    AABBHelper::GetDigBlocks(world, dimension, ray, dist, blocks);
    if (passesPosts) std::erase_if(blocks, isPost);
    return std::span<const SurroundingBlock>(blocks);
  });
}

// Casts five parallel rays, one from the head and four shifted by the corners of the near plane,
// so that the edges of the picture keep out of blocks too. The shifts follow the camera's right
// and up, hence it must be turned before the call. On a way of 4 blocks a hit at 3 returns 2.9;
// one at 4.3 leaves 4.2 and gives -1.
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
    const Engine::Ray ray{head + offset, direction};
    const AABBRaycastResult hit = AABBHelper::AABBGetNearestHit(ray, blocks, [&](const SurroundingBlock& block) {
      const BlockData there = block.BlockData();
      if (BlockHelper::IsOpenDoor(there) && !block.DrawnLeaf().Hit(ray)) return false;  // its leaf is thinner
      return there.Block().IsCollider() || there.ItemId() == ItemId::Portal;            // nobody sees through a portal
    });
    // Not below 0, or a hit right at the head would put the camera on its other side and look like
    // -1 to the caller.
    if (hit != AABBRaycastResult::None) free = std::min(free, std::max(hit.Distance - MARGIN, 0.0f));
  }
  if (free >= length) return -1;
  desired = head + direction * free;
  return free;
}

float CameraHelper::RoomAbove(const IWorld& world, DimensionType dimension, Vec3 place, float highest) {
  constexpr float WIDTH = 0.2f, NEAR = 1;  // blocks to each side
  constexpr float SLOPE = 0.75f;           // blocks up for each to the side
  const Vector3i from(place.x - NEAR, place.y, place.z - NEAR), to(place.x + NEAR, place.y + highest, place.z + NEAR);
  float room = highest;
  for (int x = from.x; x <= to.x; ++x)
    for (int z = from.z; z <= to.z; ++z)
      for (int y = from.y; y <= to.y; ++y) {
        const BlockData block = world.GetBlock(dimension, {x, y, z});
        if (!block.Block().IsCollider() || BlockHelper::IsOpenDoor(block)) continue;
        const BlockBox shape = block.GetBoundBox();
        const Engine::Bounds box = Engine::Bounds::Around(shape.Center + Vec3(x, y, z), shape.Size);
        if (box.Contains(place)) return 0;
        const Vec3 way = box.ClosestPoint(place) - place;
        // A ceiling 2 above whose nearest edge is 0.6 aside counts as 2 + 0.75 * 0.4 = 2.3.
        const float aside = std::max(std::hypot(way.x, way.z) - WIDTH, 0.0f);
        // Columns are read upwards, so a box beside the place that reaches down to its height ends
        // its own column: what lies above it is not counted. A box right below does neither.
        if (way.y > 0)
          room = std::min(room, way.y + SLOPE * aside);
        else if (aside > 0)
          break;  // no ceiling, but a wall
      }
  return room;
}

}  // namespace Qel::Quarvo
