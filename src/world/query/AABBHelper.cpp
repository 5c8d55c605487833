/*
 * Casts rays against block boxes and plain boxes and reports the face, point and distance of a
 * hit. GetDigBlocks gathers candidate blocks near a line, and the AABB functions then test such a
 * list: AABBGetNearestHit does the work, and the collider and collect-all variants call it with a
 * filter or with one block at a time. Plain boxes go through AabbRaycast, which finds the face by
 * planes instead of by CalculateNormal.
 */
#include "world/query/AABBHelper.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "blocks/Block.h"
#include "blocks/BlockBox.h"
#include "blocks/BlockTraitsTable.h"
#include "engine/gfx/DebugDraw.h"
#include "world/BlockHelper.h"
#include "world/IWorld.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo::AABBHelper {

namespace {

Bounds BoxOf(const SurroundingBlock& block) {
  const BlockBox box = block.BlockData().GetBoundBox();
  const Vector3i p = block.Position();
  // The box centre is relative to the block position, which is the middle of the cell.
  return Bounds::Around(box.Center + Vec3(p.x, p.y, p.z), box.Size);
}

// Where a ray meets a block. One that passes a small plant and comes to the floor of its cell means the plant, too:
// there is no room for anything else.
std::optional<float> Meet(const Ray& ray, const SurroundingBlock& block, const Bounds& box) {
  const std::optional<float> hit = box.Hit(ray);
  // Only a falling ray can come to the floor from inside the cell; a level or rising one gets no
  // second chance.
  if (hit || ray.Direction.y >= 0 || block.BlockData().Block().BlockType() != Native::BlockType::Cross) return hit;
  const Vector3i p = block.Position();
  // A flat box of one by one block: for a plant at y 64 it lies at 63.5.
  return Bounds::Around(Vec3(p.x, float(p.y) - 0.5f, p.z), {1, 0, 1}).Hit(ray);
}

bool StopsRays(const SurroundingBlock& block) {
  const BlockData data = block.BlockData();
  const ItemId id = data.ItemId();
  return data.IsBlueprint() || id == ItemId::Portal || id == ItemId::Cobweb || id == ItemId::Snow ||
         Traits().Get(int(data.InnerItemId()), data.DecorId()).Has(Native::BlockTraits::Collider);
}

}  // namespace

Bounds ToAABounds(Vec3 boundBox, const Engine::Quat& rotation) {
  Bounds box;
  for (int corner = 0; corner < 8; ++corner) {
    // The three bits of the number choose the signs: corner 5 is +x, -y, +z. Turning all eight
    // corners and enclosing them gives the upright box.
    const Vec3 sign(corner & 1 ? 1 : -1, corner & 2 ? 1 : -1, corner & 4 ? 1 : -1);
    box.Include(rotation * (boundBox * sign * 0.5f));
  }
  return box;
}

Vec3 CalculateNormal(const Bounds& box, Vec3 point) {
  // The point is measured in halves of the box: flat and thin ones have the same six faces as a cube.
  const Vec3 half = box.Extents();
  Vec3 v = point - box.Center();
  // Take halves (0.5, 0.05, 0.5) and the offset (0.3, -0.05, 0). Unscaled, x would win; scaled to
  // (0.6, -1, 0), the lower face is found. An axis without thickness counts as fully reached,
  // which also avoids a division by zero.
  for (int i = 0; i < 3; ++i) v[i] = half[i] > 0 ? v[i] / half[i] : std::copysign(1.0f, v[i]);
  int axis = 1;
  // A point at the top keeps axis 1, even on an edge where x or z is just as large.
  if (point.y < box.Max.y) {
    if (std::abs(v.x) > std::abs(v.y)) axis = 0;
    if (std::abs(v.z) > std::abs(v[axis])) axis = 2;
  }
  Vec3 normal(0);
  normal[axis] = v[axis] < 0 ? -1.0f : 1.0f;
  return normal;
}

void DrawNormal(Vec3 finalHit, Vec3 normal) {
  constexpr Engine::Color GREEN{0, 1, 0}, BLUE{0, 0, 1};
  for (const Vec3 way : {Engine::NORTH, Engine::UP, Engine::EAST})
    Engine::DebugDraw::Line(finalHit - way * 0.1f, finalHit + way * 0.1f, GREEN, 1);
  Engine::DebugDraw::Line(finalHit, finalHit + normal * 0.25f, BLUE, 1);
}

AABBRaycastResult AabbRaycast(Vec3 start, Vec3 dir, float dist, std::span<const Bounds> boundList) {
  static constexpr Vec3 FACES[] = {{0, 0, 1}, {0, 0, -1}, {1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}};
  const Ray ray{start, Engine::Normalize(dir)};
  AABBRaycastResult nearest = AABBRaycastResult::None;
  for (const Bounds& box : boundList) {
    if (!box.Hit(ray)) continue;
    // The large distance means that no face has been found yet; any reach below it rejects such a
    // box.
    AABBRaycastResult hit{.Distance = 100000};
    for (Vec3 face : FACES) {
      // The dot product picks the half size along the face's axis: with extents (0.5, 0.1, 0.5)
      // the upper face lies 0.1 above the centre.
      const Vec3 onFace = box.Center() + face * Engine::Dot(box.Extents(), glm::abs(face));
      const std::optional<float> enter = Engine::Plane::Through(onFace, face).Hit(ray);
      if (!enter || *enter <= 0 || *enter >= hit.Distance) continue;
      const Vec3 point = ray.At(*enter);
      // The plane is endless, so the point must also lie on the box. The tolerance is 0.0001
      // blocks, as the distance is squared, and absorbs rounding.
      if (box.SquaredDistance(point) > 1e-8f) continue;
      hit.Distance = *enter;
      hit.Normal = face;
      hit.Point = point;
    }
    if (hit.Distance <= dist && (nearest == AABBRaycastResult::None || hit < nearest)) nearest = hit;
  }
  return nearest;
}

// Has no reach of its own: a caller with a limit must compare Distance itself. Without any hit the
// result is None.
AABBRaycastResult AABBGetNearestHit(const Ray& ray, std::span<const SurroundingBlock> blocks,
                                    const BlockFilter& predicate) {
  AABBRaycastResult nearest = AABBRaycastResult::None;
  float best = std::numeric_limits<float>::max();
  for (const SurroundingBlock& block : blocks) {
    if (predicate && !predicate(block)) continue;
    const Bounds box = BoxOf(block);
    const std::optional<float> hit = Meet(ray, block, box);
    if (!hit || *hit > best) continue;
    best = *hit;
    nearest = {.SurroundingBlock = block,
               .Normal = CalculateNormal(box, ray.At(best)),
               .Point = ray.At(best),
               .Distance = best};
  }
  return nearest;
}

AABBRaycastResult AABBGetFirstColliderHit(const Ray& ray, std::span<const SurroundingBlock> blocks,
                                          const BlockFilter& predicate) {
  if (!predicate) return AABBGetNearestHit(ray, blocks, StopsRays);
  return AABBGetNearestHit(ray, blocks, [&](const SurroundingBlock& b) { return StopsRays(b) && predicate(b); });
}

void AABBRaycastAll(const Ray& ray, std::span<const SurroundingBlock> blocks, std::vector<AABBRaycastResult>& results,
                    bool colliderBlocksOnly, bool door) {
  for (const SurroundingBlock& block : blocks) {
    if (colliderBlocksOnly && !IsCollider(block.BlockData())) continue;
    if (door && BlockHelper::IsOpenDoor(block.BlockData())) continue;
    // Passing one block at a time yields a hit for each block instead of the nearest alone. Hits
    // are appended in the order of `blocks`, not by distance, and `results` is not cleared.
    const AABBRaycastResult hit = AABBGetNearestHit(ray, {&block, 1});
    if (hit != AABBRaycastResult::None &&
        std::ranges::none_of(results, [&](const AABBRaycastResult& known) { return known.Equals(hit); }))
      results.push_back(hit);
  }
}

void GetDigBlocks(IWorld& world, const Ray& ray, float dist, std::vector<SurroundingBlock>& blocks) {
  GetDigBlocks(world, world.CurrentDimension(), ray, dist, blocks);
}

void GetDigBlocks(IWorld& world, DimensionType dimension, const Ray& ray, float dist,
                  std::vector<SurroundingBlock>& blocks) {
  blocks.clear();
  const Vec3 end = ray.At(dist);
  const Vector3i a(ray.Origin.x, ray.Origin.y, ray.Origin.z), b(end.x, end.y, end.z);
  // Heights are cut to 0..127; a line wholly above or below that leaves the list empty.
  const int bottom = std::max(0, std::min(a.y, b.y)), top = std::min(127, std::max(a.y, b.y));
  if (bottom > top) return;
  // Three pointers walk in step with the three loops, each inner one starting as a copy of the
  // outer, so x, y and z always name the cell pointed at.
  VoxelPtrGlobal row(world, dimension, {std::min(a.x, b.x), bottom, std::min(a.z, b.z)});
  for (int z = std::min(a.z, b.z); z <= std::max(a.z, b.z); ++z, row.GoForward()) {
    VoxelPtrGlobal line = row;
    for (int y = bottom; y <= top; ++y, line.GoUp()) {
      VoxelPtrGlobal cell = line;
      for (int x = std::min(a.x, b.x); x <= std::max(a.x, b.x); ++x, cell.GoRight()) {
        const BlockData block = cell.BlockData();
        if (block.InnerItemId() == ItemId::Air || block.InnerItemId() == ItemId::Void || block.IsInvisibleBlueprint())
          continue;
        // With a direction of length 1, the cross product is as long as the block's distance from
        // the line. For direction (0.6, 0.8, 0) from the origin, block (3, 3, 0) gives 0.36 and is
        // kept, while (3, 0, 0) gives 5.76 and is not.
        const Vec3 away = Engine::Cross(ray.Direction, Vec3(x, y, z) - ray.Origin);
        if (Engine::SquaredLength(away) <= 1) blocks.emplace_back(Vector3i(x, y, z), block, false, false, &world);
      }
    }
  }
}

}  // namespace Qel::Quarvo::AABBHelper
