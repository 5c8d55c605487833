#include "entities/views/BodyShadow.h"

#include <algorithm>
#include <cmath>

#include "blocks/Is.h"
#include "entities/LivingCreature.h"
#include "entities/movement/Columns.h"
#include "entities/movement/MovementController.h"
#include "entities/views/EntityGo.h"
#include "helpers/values/Conversions.h"
#include "shell/IServiceLocator.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr float DEEPEST = 8;   // blocks from the feet to the ground
constexpr float SUNK = 0.05f;  // blocks that feet may be in the ground, while their view comes to rest there
constexpr float NONE = -1000;

// The height of the ground below a point, as movement counts it.
float GroundBelow(IWorld& world, Vec3 point, float radius) {
  static const BlockCollisions blocks;
  const Columns columns{.Collisions = blocks, .AgentHeight = 0, .Radius = radius};
  const float highest = point.y + SUNK;
  const Vector3i cell = ToV3i(point);
  for (VoxelPtr ptr(world, {cell.x, int(std::floor(highest)), cell.z}); ptr.HasValue(); ptr.GoDown()) {
    const auto floor = float(ptr.LocalY());
    if (floor + 1 < point.y - DEEPEST) return NONE;
    const BlockData block = ptr.BlockData();
    if (Is::Liquid(block.ItemId())) return NONE;
    const bool isSnow = block.ItemId() == ItemId::Snow;  // one sinks into it
    const float top =
        floor + (isSnow ? block.Height() : float(columns.FindGroundHeight(ptr, {point.x, floor, point.z})));
    if (top > floor && (isSnow ? floor : top) <= highest) return top;
  }
  return NONE;
}

}  // namespace

// At an edge the highest ground is the one that carries the body.
std::optional<Vec3> ShadowBelow(IWorld& world, Vec3 feet, float radius) {
  float ground = NONE;
  for (const float x : {-radius, radius})
    for (const float z : {-radius, radius}) ground = std::max(ground, GroundBelow(world, feet + Vec3(x, 0, z), radius));
  if (ground < feet.y - DEEPEST) return {};
  return Vec3(feet.x, ToCentred(ground), feet.z);
}

std::optional<Vec3> BodyShadow::Position() const {
  const Entity* entity = _body.Entity();
  IWorld* world = _container.World();
  const auto* creature = dynamic_cast<const LivingCreature*>(entity);
  if (!world || (creature && creature->Vehicle())) return {};  // a rider's shadow is that of his animal
  // Up a step the body that is seen comes after the one that moves: a shadow on the step would cut through its legs.
  const MovementController* movement = entity ? entity->MovementController() : nullptr;
  return ShadowBelow(*world, _body.Position(), movement ? movement->Radius() : 0.3f);
}

}  // namespace Qel::Quarvo
