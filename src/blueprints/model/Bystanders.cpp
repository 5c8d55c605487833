/*
 * Moves creatures out of the way of a new building. The constructor picks those in and near its
 * box and prepares a path search from where they stand, so it has to run before the blocks change.
 * StepAside runs afterwards and moves only creatures that are stuck or have lost their footing: to
 * a place they could have walked to, or else to the nearest one with room.
 */
#include "blueprints/model/Bystanders.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <optional>

#include "blocks/Is.h"
#include "entities/LivingCreature.h"
#include "entities/movement/MovementController.h"
#include "helpers/values/Conversions.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr int REACH = PathGround::MARGIN;  // blocks to each side

// Sorted by distance, beginning with the creature's own column; FindPlace relies on this to stop
// early.
std::vector<Vector3i> NearestColumns() {
  std::vector<Vector3i> ways;
  for (int x = -REACH; x <= REACH; ++x)
    for (int z = -REACH; z <= REACH; ++z) ways.emplace_back(x, 0, z);
  std::ranges::stable_sort(ways, {}, [](Vector3i way) { return way.sqrMagnitude(); });
  return ways;
}

// Whether it is in a block, or the ground below it has gone.
bool MustMove(const LivingCreature& creature) {
  const MovementController& body = *creature.MovementController();
  if (!body.HasRoom(body.ColliderPosition())) return true;
  // Flying, swimming and riding creatures need no ground below them.
  if (creature.CanSoar() || creature.InLiquid() || creature.Vehicle()) return false;
  VoxelPtr below = body.FeetPtr();
  // The limit is included: a safe distance of 3 looks at four cells below the feet.
  for (int depth = 0; depth <= creature.Info().SafeFallingDistance; ++depth) {
    below.GoDown();
    if (!below.HasValue() || below.IsCollider() || IsLiquid(below)) return false;
  }
  return true;
}

bool CanStay(const LivingCreature& creature, Vector3i place) {
  using enum KitloCore::ItemId;
  if (!creature.MovementController()->HasRoom(ToV3(place))) return false;
  const VoxelPtr feet(*creature.Container().World(), creature.Dimension(), place);
  const ItemId inside = feet.BlockData().ItemId(), ground = feet.GetDown().BlockData().ItemId();
  // Creatures native to water need water and no floor. All others need solid, harmless ground and
  // a cell free of liquids, fire and portals.
  if (creature.Controller()->NativeBlock() == Flowing_Water) return inside == Flowing_Water;
  return feet.GetDown().IsCollider() && !Is::OneOf<Cactus, Magma_Block>(ground) &&
         !Is::OneOf<Flowing_Water, Flowing_Lava, Fire, Portal>(inside);
}

// The nearest place in these layers. `ground`: the height of the middle layer in each column; none: it cannot go there.
std::optional<Vector3i> FindPlace(const LivingCreature& creature, Vector3i from, int lowest, int highest, auto ground) {
  static const std::vector<Vector3i> COLUMNS = NearestColumns();
  std::optional<Vector3i> found;
  int nearest = INT_MAX;
  for (const Vector3i way : COLUMNS) {
    // No place in a column is nearer than the column itself, so once a place at squared distance 4
    // is found, columns at 4 or more cannot improve on it.
    if (way.sqrMagnitude() >= nearest) break;
    const std::optional<int> middle = ground(from + way);
    for (int y = lowest; middle && y <= highest; ++y) {
      const Vector3i place(from.x + way.x, *middle + y, from.z + way.z);
      const int distance = (place - from).sqrMagnitude();
      // Compares the distance first, which spares the dearer test of the world. One column aside,
      // a place 3 lower counts 1 + 9 = 10 and gives way to one at the same height, which counts 1.
      if (distance >= nearest || !CanStay(creature, place)) continue;
      nearest = distance;
      found = place;
    }
  }
  return found;
}

}  // namespace

Bystanders::Bystanders(const IServiceLocator& container, DimensionType dimension, std::span<const Vector3i> places) {
  // Without places there is no box, and nobody is watched.
  if (places.empty()) return;
  Vector3i low = places.front(), high = low;
  for (const Vector3i at : places) {
    low = {std::min(low.x, at.x), std::min(low.y, at.y), std::min(low.z, at.z)};
    high = {std::max(high.x, at.x), std::max(high.y, at.y), std::max(high.z, at.z)};
  }
  *this = Bystanders(container, dimension, low, high - low + Vector3i(1, 1, 1));
}

Bystanders::Bystanders(const IServiceLocator& container, DimensionType dimension, Vector3i corner, Vector3i size) {
  const IEntityLifeCycleSystem* life = container.EntityLifeCycleSystem();
  if (!life) return;
  for (LivingCreature* creature : life->GetLivingCreatureEntities()) {
    constexpr int MARGIN = 2;  // for wide bodies, and for heads below the building
    const Vector3i at = creature->VoxelPosition(), inside = at - corner;
    // For a building 5 wide, x may lie from -2 to 6 relative to the corner. Downwards the margin
    // counts twice, so feet up to 4 below the corner are included.
    if (creature->Dimension() != dimension || !creature->Controller() || creature->IsDead() ||
        std::min({inside.x, inside.y + MARGIN, inside.z}) < -MARGIN ||
        std::max({inside.x - size.x, inside.y - size.y, inside.z - size.z}) >= MARGIN)
      continue;
    PathfindingSettings walk{.Dimension = dimension, .Start = at, .End = at};
    // Rounded up to whole blocks: a body 1.8 high needs 2, and one of 0.4 still needs 1.
    walk.Height = std::max(1, int(std::ceil(creature->BoundBox().Size().y)));
    walk.IsFish = creature->Controller()->NativeBlock() == ItemId::Flowing_Water;
    walk.AvoidsFlames = true;
    _all.push_back({creature, walk, PathGround(*container.World(), walk)});
  }
}

void Bystanders::StepAside() const {
  constexpr int STEP = 1, FALL = 3, ANY = 127;  // blocks
  for (const Bystander& each : _all) {
    // The creature may have gone or died since the constructor ran.
    LivingCreature* creature = each.Who.Get();
    if (!creature || creature->IsDead() || !MustMove(*creature)) continue;
    const Vector3i from = each.Walk.Start;
    // The end of the path gives the middle height of a column, and places from 3 below to 1 above
    // it are tried. Columns without a path are left out.
    std::optional<Vector3i> place = FindPlace(*creature, from, -FALL, STEP, [&](Vector3i end) -> std::optional<int> {
      PathfindingSettings walk = each.Walk;
      walk.End = end;
      const Pathfinder::Path path = LeePathfinder::CalculatePath(walk, each.Ground);
      return path.empty() ? std::nullopt : std::optional(path.back().y);
    });
    // The second search ignores paths and looks far upwards, so a creature that is walled in can
    // end up on top of the building. If this fails too, it stays where it is.
    if (!place) place = FindPlace(*creature, from, -FALL, ANY, [&](Vector3i end) { return std::optional(end.y); });
    if (!place) continue;
    // Leaves its vehicle first, since it is moved alone.
    creature->SetVehicle(nullptr);
    creature->SetTransform(ToV3(*place));
    creature->Moved(creature->Position(), true);
  }
}

}  // namespace Qel::Quarvo
