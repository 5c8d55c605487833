/*
 * Derives the shape of a rail from the rails around it, and keeps those in step when one is built,
 * switched or removed. Construct asks CanConnect about each side at three heights, turns the
 * answers into a set of ends and picks a shape for it. BuildRails writes that shape and then has
 * the adjacent rails rebuilt, one ring deep, so a change does not run along the track. Changes
 * reach the world at once, so each rebuilt rail already sees those written before it, and the
 * order of visits matters.
 */
#include "building/kinds/BlockRail.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "building/kinds/Kinds.h"
#include "shell/ports/IDropManager.h"
#include "world/EvolvedBlocks.h"

namespace Qel::Quarvo {

namespace {

using namespace BlockRail;

constexpr Vector3i ABOVE(0, 1, 0), BELOW(0, -1, 0);
// One horizontal side: its bit, the bit across from it, the step that leads there and the flat
// shape along that axis. North is towards positive z.
struct Side {
  Dirs Bit, Opposite;
  Vector3i Step;
  RailDir Straight;
};
constexpr Side SIDES[] = {{West, East, {-1, 0, 0}, EAST_WEST},
                          {North, South, {0, 0, 1}, NORTH_SOUTH},
                          {East, West, {1, 0, 0}, EAST_WEST},
                          {South, North, {0, 0, -1}, NORTH_SOUTH}};

// Finds the side of a step and ignores its height. (1, -1, 0) gives the eastern row; a diagonal
// such as (1, 0, 1), a longer step or a height beyond one block gives null.
const Side* SideOf(Vector3i step) {
  for (const Side& side : SIDES)
    if (side.Step.x == step.x && side.Step.z == step.z && step.y >= -1 && step.y <= 1) return &side;
  return nullptr;
}

// Whether a rail has an end on that side: one at its own height, or one that leads to a rail a block higher.
bool HasLevelEnd(uint8_t shape, Dirs side, Dirs opposite) {
  // A climbing rail names only its upper side, so its lower end is found by the opposite bit.
  // ASCENDING_EAST is 20: it has a level end in the West (16 | 4), but none in the East, where the
  // Asc bit spoils the first comparison.
  return (shape & (side | Asc)) == side || shape == (Asc | opposite);
}
// The comparison rules out the flat straight rail. For East, ASCENDING_EAST (20) passes and
// EAST_WEST (5) does not.
bool HasUpperEnd(uint8_t shape, Dirs side, RailDir straight) { return (shape & side) && shape != straight; }

bool IsClimbing(uint8_t shape) { return shape & Asc; }

// Whether an end of a rail leads to a column that is not loaded, where another rail may be joined to it. Beyond a map
// that is loaded whole there is none.
bool LeadsAway(const BlockDataPosition& rail) {
  const GameData* game = IServiceLocator::Instance ? IServiceLocator::Instance->GameData() : nullptr;
  if (game && game->WorldData.LoadWholeWorld) return false;
  const uint8_t shape = rail.BlockData().AdditionalData();
  return std::ranges::any_of(SIDES, [&](const Side& side) {
    // A climbing rail has two ends but stores one bit, so both bits of the axis are tested. For
    // ASCENDING_EAST (20) this holds for West and East, and not for North and South.
    const bool hasEnd = shape & (IsClimbing(shape) ? side.Bit | side.Opposite : side.Bit);
    // The height of the step does not matter, since only the presence of the neighbouring column
    // is asked.
    return hasEnd && !rail.Shift(side.Step).Chunk;
  });
}

// Reduces any set of ends to a shape with at most two. A single end becomes a straight rail (West,
// 1, gives EAST_WEST), and three or four become a curve (West, North and East, 7, give
// NORTH_EAST). The mask drops the Asc bit and keeps the index within the table.
RailDir ShapeOf(int ends) {
  constexpr RailDir SHAPES[] = {NONE,       EAST_WEST,  NORTH_SOUTH, NORTH_WEST, EAST_WEST,   EAST_WEST,
                                NORTH_EAST, NORTH_EAST, NORTH_SOUTH, SOUTH_WEST, NORTH_SOUTH, NORTH_WEST,
                                SOUTH_EAST, SOUTH_WEST, SOUTH_EAST,  SOUTH_EAST};
  return SHAPES[ends & 15];
}

}  // namespace

// --- Joins

BlockRail::BlockReader BlockRail::In(const IWorld& world, DimensionType dimension) {
  // The reader refers to the world and must not outlive it.
  return [&world, dimension](Vector3i place) { return world.GetBlock(dimension, place); };
}

// Both rails must have an end that meets the other, and the lower one must be the one that climbs.
// From ASCENDING_EAST with step (1, 1, 0) to EAST_WEST, the first has an upper end in the East and
// the second a level end in the West, so they are joined.
bool BlockRail::IsConnect(const BlockReader& at, Vector3i place, Vector3i step) {
  const Side* side = SideOf(step);
  const BlockData a = at(place), b = at(place + step);
  if (!side || !IsRail(a.ItemId()) || !IsRail(b.ItemId())) return false;
  const uint8_t from = a.AdditionalData(), to = b.AdditionalData();
  const bool leaves =
      step.y > 0 ? HasUpperEnd(from, side->Bit, side->Straight) : HasLevelEnd(from, side->Bit, side->Opposite);
  const bool arrives =
      step.y < 0 ? HasUpperEnd(to, side->Opposite, side->Straight) : HasLevelEnd(to, side->Opposite, side->Bit);
  return leaves && arrives;
}

// Looks at twelve cells, three heights on each side. Rails at two heights on the same side count
// separately.
int BlockRail::ConnectNums(const BlockReader& at, Vector3i place) {
  int joins = 0;
  for (const Side& side : SIDES)
    for (int y : {0, 1, -1}) joins += IsConnect(at, place, side.Step + Vector3i(0, y, 0));
  return joins;
}

// Asks only about the other rail, so `place` need not hold a rail yet. Construct relies on this
// for new ones.
bool BlockRail::CanConnect(const BlockReader& at, Vector3i place, Vector3i step) {
  const BlockData other = at(place + step);
  if (!IsRail(other.ItemId())) return false;
  if (const Side* side = SideOf(step)) {
    const uint8_t shape = other.AdditionalData();
    // A lower rail has to climb up to this one; a rail at the same height or higher needs a level
    // end.
    if (step.y < 0 ? HasUpperEnd(shape, side->Opposite, side->Straight) : HasLevelEnd(shape, side->Opposite, side->Bit))
      return true;
  }
  return ConnectNums(at, place + step) < 2;  // the other rail can turn towards this one
}

// --- Shapes

BlockData BlockRail::Construct(const BlockReader& at, ItemId id, uint8_t decor, Vector3i place) {
  // `ends` collects the sides with a rail at any height, `higher` those where it lies a block
  // above.
  int ends = 0, higher = 0;
  for (const Side& side : SIDES) {
    const bool isUp = CanConnect(at, place, side.Step + ABOVE);
    if (isUp) higher |= side.Bit;
    if (isUp || CanConnect(at, place, side.Step) || CanConnect(at, place, side.Step + BELOW)) ends |= side.Bit;
  }
  int shape = ShapeOf(ends);
  const bool isStraight = shape == EAST_WEST || shape == NORTH_SOUTH;
  // Special rails get the northern axis in place of a curve. The next step may still change it:
  // with ends North and East (6) and the eastern rail higher, NORTH_SOUTH becomes ASCENDING_EAST.
  if (IsExtRail(id) && shape != NONE && !isStraight) shape = NORTH_SOUTH;
  // Only straight shapes may climb, as there is no shape for a climbing curve.
  if (shape == EAST_WEST || shape == NORTH_SOUTH)
    for (Dirs side : {East, West, South, North})  // if several sides are higher, the last one counts
      if (higher & side) shape = Asc | side;
  return BlockData(id, decor).WithHeight(IsClimbing(uint8_t(shape)) ? 15 : 1).WithAdditional(uint8_t(shape));
}

Vector3i BlockRail::LookAngle2Dir(float angle) {
  // The bounds are exclusive: 95 degrees gives (1, 0, 0), but 100 and 45 give zero.
  constexpr float NEAR = 10;
  if (std::abs(angle) < NEAR) return {0, 0, 1};
  if (std::abs(angle - 270) < NEAR) return {-1, 0, 0};
  if (std::abs(angle - 180) < NEAR) return {0, 0, -1};
  if (std::abs(angle - 90) < NEAR) return {1, 0, 0};
  return {};
}

// On a curve a cart takes the end to which it is heading, or else the other one.
Vector3i BlockRail::GetDir(IWorld& world, DimensionType dimension, Vector3i place, Vector3i look) {
  const BlockData rail = world.GetBlock(dimension, place);
  if (!IsRail(rail.ItemId())) return {};
  constexpr Vector3i N(0, 0, 1), E(1, 0, 0), W(-1, 0, 0), S(0, 0, -1);
  // Turns the look into an index for the tables below. If it points along both axes, North wins,
  // then West, then South: (1, 0, 1) counts as North and (1, 0, -1) as South.
  const int heading = look.z >= 1 ? 0 : look.x <= -1 ? 2 : look.z <= -1 ? 3 : look.x >= 1 ? 1 : -1;
  if (heading < 0) return {};
  using Steps = std::array<Vector3i, 4>;  // for carts that head North, East, West, South
  auto pick = [&](const Steps& steps) { return steps[size_t(heading)]; };
  switch (rail.AdditionalData()) {
    // A cart that heads East has come in from the West, so it leaves by the North; one that heads
    // South has come from the North and leaves by the West. The other curves work alike.
    case NORTH_WEST:
      return pick({N, N, W, W});
    case NORTH_EAST:
      return pick({N, E, N, E});
    case SOUTH_WEST:
      return pick({W, S, W, S});
    case SOUTH_EAST:
      return pick({E, E, S, S});
    // Headings across a straight rail match neither end and get a fixed one: West on this axis,
    // North on the other.
    case EAST_WEST:
      return pick({W, E, W, W});
    case NORTH_SOUTH:
      return pick({N, N, N, S});
    // On a slope the step includes the change of height. Heading East gives (1, -1, 0), any other
    // heading (-1, 1, 0).
    case ASCENDING_WEST:
      return pick({W + ABOVE, E + BELOW, W + ABOVE, W + ABOVE});
    case ASCENDING_NORTH:
      return pick({N + ABOVE, N + ABOVE, N + ABOVE, S + BELOW});
    case ASCENDING_EAST:
      return pick({W + BELOW, E + ABOVE, W + BELOW, W + BELOW});
    case ASCENDING_SOUTH:
      return pick({N + BELOW, N + BELOW, N + BELOW, S + ABOVE});
    default:
      return {};
  }
}

BlockData BlockRail::Rotate(BlockData rail, Turn turn) {
  const int shape = rail.AdditionalData(), ends = shape & 15;
  // Accepts flat shapes with exactly two ends and climbing ones with one upper side. Other bytes,
  // such as 7, are returned unchanged, because turning them would give no shape either.
  const bool isKnown = shape == ShapeOf(ends) || (shape == (Asc | ends) && std::has_single_bit(unsigned(ends)));
  if (!isKnown || shape == NONE) return rail;
  // Rotates the four end bits, so that West becomes North, North East, East South and South West.
  // NORTH_WEST (3) by 90 degrees gives 6, NORTH_EAST; South (8) wraps round to West (1). The Asc
  // bit is kept apart and put back afterwards.
  const int turned = ((ends << int(turn)) | (ends >> (4 - int(turn)))) & 15;
  return rail.WithAdditional(uint8_t((shape & Asc) | turned));
}

// --- Building

void BlockRail::BuildRails(IWorld& world, DimensionType dimension, Vector3i place, EvolvedBlocks& updated, ItemId id,
                           uint8_t decor, bool check, bool force) {
  const BlockDataPosition cell = world.GetBlockDataPosition(dimension, place);
  if (!cell.Chunk) return;
  const BlockData old = cell.BlockData();
  const bool wasRail = IsRail(old.ItemId());
  // Rails with two joins keep their shape, or a new neighbour would pull them out of their track.
  // LeadsAway covers joins that cannot be read and would be missing from the count.
  if (force || (wasRail && ConnectNums(world, dimension, place) <= 1 && !LeadsAway(cell))) {
    BlockData rail = Construct(world, dimension, id, decor, place);
    // A lone rail has no ends to derive a shape from, and NONE would not be written below.
    if (force && rail.AdditionalData() == NONE) rail.SetAdditionalData(NORTH_SOUTH);
    // Construct knows nothing of the extra data, so it is carried over when a rail is merely
    // turned.
    rail.SetExtraData(wasRail ? old.ExtraData() : uint8_t(0));
    // If nothing changes, the neighbours are not visited either, even with `check`.
    if (rail == old) return;
    // An existing rail without partners keeps its old shape.
    if (rail.AdditionalData() != NONE) {
      cell.SetBlock(rail, true, false);
      IWorld::AddUpdatedBlock(updated, *cell.Chunk, place, old, rail);
    }
  }
  if (check) CheckAndBuildNeighbors(world, dimension, place, updated, true);
}

void BlockRail::CheckAndBuildNeighbors(IWorld& world, DimensionType dimension, Vector3i place, EvolvedBlocks& updated,
                                       bool alsoClimbing) {
  // Rails at the same height come first, then lower and higher ones. Each is written before the
  // next is examined, so earlier ones have first claim on a free end.
  for (const Vector3i& height : {Vector3i(), BELOW, ABOVE})
    for (const Side& side : SIDES) {
      if (height != Vector3i() && !alsoClimbing && side.Straight == NORTH_SOUTH) continue;
      const Vector3i next = place + side.Step + height;
      // `check` and `force` are off for neighbours: they do not call this function again, and
      // rails that are already joined twice stay as they are.
      const BlockData rail = world.GetBlock(dimension, next);
      if (IsRail(rail.ItemId()))
        BuildRails(world, dimension, next, updated, rail.ItemId(), rail.DecorId(), false, false);
    }
}

bool BlockRail::Switch(IWorld& world, DimensionType dimension, Vector3i place) {
  const BlockDataPosition cell = world.GetBlockDataPosition(dimension, place);
  const BlockData rail = cell.BlockData();
  const int shape = rail.AdditionalData();
  if (!cell.Chunk || !IsRail(rail.ItemId()) ||
      (shape != SOUTH_EAST && shape != NORTH_EAST && shape != SOUTH_WEST && shape != NORTH_WEST))
    return false;
  // Moves one end of the curve to the opposite side: the eastern or western one if there is a rail, else the other one.
  for (int axis : {int(EAST_WEST), int(NORTH_SOUTH)}) {
    // A curve has one end on each axis, so this is the single bit it lacks. SOUTH_EAST (12) on
    // EAST_WEST (5) gives West (1); the exclusive or below then swaps East for West and yields
    // SOUTH_WEST (9).
    const int swung = axis & ~shape;
    for (const Side& side : SIDES) {
      if (side.Bit != swung || !CanConnect(In(world, dimension), place, side.Step)) continue;
      cell.SetBlock(rail.WithAdditional(uint8_t(shape ^ axis)), true, false);
      EvolvedBlocks updated;
      CheckAndBuildNeighbors(world, dimension, place, updated, true);
      return true;
    }
  }
  return false;
}

// --- Removing

bool BlockRail::CheckAndRemoveRailAt(IServiceLocator& container, DimensionType dimension, Vector3i place,
                                     EvolvedBlocks& updated, bool drop, bool buildNeighbors, bool alsoClimbing) {
  const BlockDataPosition cell = container.World()->GetBlockDataPosition(dimension, place);
  const BlockData rail = cell.BlockData();
  if (!cell.Chunk || !IsRail(rail.ItemId())) return false;
  // Cleared before the neighbours are rebuilt, or they would still join the old rail.
  cell.SetBlock(BlockData(), true, false);
  IWorld::AddUpdatedBlock(updated, *cell.Chunk, place, rail, BlockData());
  if (drop && container.DropManager())
    container.DropManager()->DropItem(dimension, place, rail.ItemId(), 0, true, rail.Block().SilkTouch(), nullptr,
                                      rail.AdditionalData());
  if (buildNeighbors) CheckAndBuildNeighbors(*container.World(), dimension, place, updated, alsoClimbing);
  return true;
}

bool BlockRail::CheckAndRemoveAscRailAt(IServiceLocator& container, DimensionType dimension, Vector3i place, Dirs side,
                                        EvolvedBlocks& updated, bool drop) {
  const BlockData rail = container.World()->GetBlock(dimension, place);
  return IsRail(rail.ItemId()) && rail.AdditionalData() == (Asc | side) &&
         CheckAndRemoveRailAt(container, dimension, place, updated, drop, false, false);
}

void BlockRail::CheckAndRemoveRailsNear(IServiceLocator& container, DimensionType dimension, Vector3i place,
                                        EvolvedBlocks& updated, bool drop) {
  // Room for the rail on top and one on each of the four sides.
  std::array<Vector3i, 5> removed;
  size_t count = 0;
  if (CheckAndRemoveRailAt(container, dimension, place + ABOVE, updated, drop, false, true))
    removed[count++] = place + ABOVE;
  for (Dirs end : {West, East, North, South}) {
    // A rail beside the block climbed onto it if its upper side points back: the one in the West
    // must be ASCENDING_EAST.
    const Side& side = *std::ranges::find(SIDES, end, &Side::Bit);
    if (CheckAndRemoveAscRailAt(container, dimension, place + side.Step, side.Opposite, updated, drop))
      removed[count++] = place + side.Step;
  }
  // Neighbours are rebuilt only after all removals, so that none is turned towards a rail that is
  // about to go.
  for (size_t i = 0; i < count; ++i) CheckAndBuildNeighbors(*container.World(), dimension, removed[i], updated, true);
}

// --- Placing a rail by hand

std::optional<BlockData> Actions::ConstructRail(const Block&, const BlockDataPosition& place, Engine::Vec3, ItemId id,
                                                uint8_t decor, Direction, const AABBRaycastResult*,
                                                IServiceLocator& container) {
  return BlockRail::Construct(*container.World(), DimensionOf(place), id, decor, place.WorldPos);
}

bool Actions::BuildRail(const Block&, BlockData block, const BlockDataPosition& place, bool&,
                        IServiceLocator& container, const std::string&, bool, ITileEntity*, bool checkOnly) {
  const BlockData floor = place.Down().BlockData();
  const ItemId id = floor.ItemId();
  // The floor needs a whole top: an opaque cube, a hopper, a slab with a nonzero additional byte
  // or upside-down stairs. The next test refuses some blocks even if they pass this one.
  const bool holds = (floor.Block().IsCube() && !floor.Block().IsTransparent()) || id == ItemId::Hopper ||
                     (Is::Slab(id) && floor.AdditionalData() != 0) || (Is::Stairs(id) && Is::UpsideDown(floor));
  if (!holds || Is::OneOf<ItemId::Farmland, ItemId::Cactus, ItemId::Air, ItemId::Void>(id)) return false;
  if (checkOnly) return true;
  EvolvedBlocks updated;
  // Only the id and decor of `block` are used; the shape is derived again from the rails around at
  // this moment. It is forced, since the cell need not hold a rail yet.
  BlockRail::BuildRails(*container.World(), DimensionOf(place), place.WorldPos, updated, block.ItemId(),
                        block.DecorId(), true, true);
  container.World()->RaiseUpdatedBlockEvents(updated);
  return true;
}

}  // namespace Qel::Quarvo
