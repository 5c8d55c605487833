// Rays against the boxes of blocks. Directions have length 1, so distances are in blocks. Main thread, except what
// takes plain boxes.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "engine/base/Maths.h"
#include "kitlo/enums/DimensionType.h"
#include "world/AABBRaycastResult.h"

namespace Qel::Quarvo {

class IWorld;

namespace AABBHelper {

using Engine::Bounds;
using Engine::Ray;
using Engine::Vec3;

// The upright box around the origin that holds a box of this size after the turn.
Bounds ToAABounds(Vec3 boundBox, const Engine::Quat& rotation);
// The normal of the face on which a point lies. The upper face has its edges; at other edges x counts before z.
Vec3 CalculateNormal(const Bounds& box, Vec3 point);
// Shows developers a hit for a second: a green cross, and the normal in blue. Main thread.
void DrawNormal(Vec3 finalHit, Vec3 normal);

// The nearest face that a ray hits within reach; the first box wins a tie.
AABBRaycastResult AabbRaycast(Vec3 start, Vec3 dir, float dist, std::span<const Bounds> boundList);

// --- Rays against blocks, with the boxes that their kinds give them. The last one wins a tie. A ray that passes a
// small plant still meets it on the floor of its cell.
using BlockFilter = std::function<bool(const SurroundingBlock&)>;
AABBRaycastResult AABBGetNearestHit(const Ray& ray, std::span<const SurroundingBlock> blocks,
                                    const BlockFilter& predicate = {});
// The first block that stops a ray: colliders, portals, cobwebs, snow and blueprints, where `predicate` holds.
AABBRaycastResult AABBGetFirstColliderHit(const Ray& ray, std::span<const SurroundingBlock> blocks,
                                          const BlockFilter& predicate = {});
// Adds every block hit that is not among the results yet. `door`: without open doors.
void AABBRaycastAll(const Ray& ray, std::span<const SurroundingBlock> blocks, std::vector<AABBRaycastResult>& results,
                    bool colliderBlocksOnly, bool door);

// Finds all blocks but air within one block of a line; without a dimension where the player is.
void GetDigBlocks(IWorld& world, KitloCore::DimensionType dimension, const Ray& ray, float dist,
                  std::vector<SurroundingBlock>& blocks);
void GetDigBlocks(IWorld& world, const Ray& ray, float dist, std::vector<SurroundingBlock>& blocks);

}  // namespace AABBHelper
}  // namespace Qel::Quarvo
