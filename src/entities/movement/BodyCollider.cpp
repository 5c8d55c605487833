/*
 * Fits a body into the blocks around it, using Columns to measure one column at a time. The push
 * functions work in a fixed order: the ceiling lowers the feet, walls move the body sideways, and
 * only then does the highest ground that is left lift it. Each step uses the position corrected by
 * the one before, so they can't be swapped freely. The other functions leave the position alone
 * and only answer questions about it, handing a copy to the column test because that test may
 * shift the place it is given.
 */
#include "entities/movement/BodyCollider.h"

#include <algorithm>
#include <cmath>

#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr double GAP = BodyCollider::GAP;
// Cells are centred on whole x and z, so a face lies 0.5 from the middle. With a radius of 0.3 the
// body's middle is kept 0.81 from the middle of the wall block.
constexpr double WALL_REACH = 0.5 + GAP;  // from the middle of the block
constexpr double EDGE = 0.99;             // where the ground is deeper than this, there is an edge
constexpr float OVER_EDGE = 0.288f;       // how far the middle of a sneaking body may lie beyond it

// Moves a place into the block below the feet, where columns are looked up.
Engine::Vec3 CorrectYForCircleCast(Place pos) {
  // Feet at 5.0 or 5.5 both give 4. Below 1 the result is held at 0.001, so that the lookup stays
  // in the lowest cell and does not go negative.
  const double y = std::floor(pos.y - 1);
  return {float(pos.x), y < 1 ? 0.001f : float(y), float(pos.z)};
}

}  // namespace

// Returns a fresh value at each call, so a caller may raise MaxStepUp for one push without
// changing the collider.
Columns BodyCollider::MakeColumns(float maxStepUp) const { return {Collisions, Height, Radius, maxStepUp, Fences}; }

VoxelsQuad BodyCollider::Cast(Place center, float radius) const {
  VoxelsQuad quad;
  VoxelCaster::CirclecastSmall(CorrectYForCircleCast(center), radius, quad, *World, Dimension);
  return quad;
}

// Changes `quad` along with `position`: columns found to be walls are cleared from it, and it
// moves up a cell when the feet do. What remains afterwards are columns that the body may overlap.
Footing BodyCollider::PushCircle(VoxelsQuad& quad, Place& position, float maxStepUp, double startHeight) const {
  using enum Dir9;
  Columns columns = MakeColumns(maxStepUp);
  const double r = Radius;
  // Columns measures ground and ceiling from the floor of the cell it is given; adding this turns
  // them into heights of movement.
  const int floor = quad.Main.LocalY();
  Footing footing{.Ground = quad.Main};
  double ceiling = columns.FindCeilingHeight(quad.Main, position) + floor;
  const double ground = columns.FindGroundHeight(quad.Main, position) + floor;
  // With a ceiling at 7 and a height of 1.8, feet at 5.3 go down to 5.2, and MaxStepUp grows by
  // 0.1 so that the highest step within reach stays where it was.
  if (position.y > ceiling - Height) {
    columns.MaxStepUp += float(position.y - (ceiling - Height));  // it lowers his feet, not the step that he may take
    position.y = ceiling - Height;
    footing.HitCeiling = true;
    footing.Constrain = quad.Main;
    // A little above the underside, so that the pointer lands in the block that was hit and not on
    // the border below it.
    footing.Constrain.SetY(float(ceiling + 0.01));
  }

  double& highest = footing.Highest;
  // Zero names no side, so neither the check for drawn neighbours nor that for a door in the way
  // applies here. Panels in the body's own cell may still shift `position`.
  const ColumnHeight own = columns.ComputeColumnConstrains(quad.Main, position, Zero, ceiling);
  if (own.IsWall()) {  // the body is stuck inside a block already
    // Lifts a stuck body gently: with ground at 6, feet at 5.2 and a start height of 5.5 it rises
    // to 5.5, not to the top of the block.
    highest = std::min(ground, std::max(position.y, startHeight));
    footing.Constrain = quad.Main;
    // Puts the ceiling out of reach, so that it no longer limits the steps onto neighbouring
    // columns by which the body can get out.
    ceiling += Columns::NO_CEILING;
  } else {
    highest = std::max(own.Height, ground);
  }
  bool hitWall = own.IsWall();

  // The gap between the circle's centre and the column beside it. One within GAP of the circle can only be a wall.
  auto stand = [&](const VoxelPtr& column, double gap, ColumnHeight height) {
    if (gap >= r || highest >= height.Height) return;
    highest = height.Height;
    footing.Ground = column;
  };
  const Dir9 direction = quad.QuadDir;
  const bool isLeft = direction == Left || direction == ForwardLeft || direction == BackLeft;
  const bool isBack = direction == Back || direction == BackLeft || direction == BackRight;
  // True: the column on that side is a wall, which the circle does not enter.
  auto meetSide = [&](VoxelPtr& column, Dir9 side, bool isAlongX, bool isLow, double& gap) {
    if (!column.HasValue()) return false;
    const int cell = isAlongX ? column.WorldPos().x : column.WorldPos().z;
    double& at = isAlongX ? position.x : position.z;
    // Distance from the circle's centre to the near face: 3.2 beside cell 4 gives 0.3.
    gap = std::abs(at - cell) - 0.5;
    const ColumnHeight height = columns.ComputeColumnConstrains(column, position, side, ceiling);
    if (!height.IsWall()) {
      stand(column, gap, height);
      return false;
    }
    // The max and min let the wall push the body away but never pull it closer. For a wall at cell
    // 4 on the high side and a radius of 0.3, x ends at 3.19 at most.
    at = isLow ? std::max(at, cell + WALL_REACH + r) : std::min(at, cell - WALL_REACH - r);
    // Copied before the pointer is cleared, as the caller still needs to know the block.
    footing.Constrain = column;
    column.ClearValue();
    return true;
  };
  double gapX = 0, gapZ = 0;
  const bool isWallX = meetSide(quad.Horizontal, isLeft ? Left : Right, true, isLeft, gapX);
  const bool isWallZ = meetSide(quad.Vertical, isBack ? Back : Forward, false, isBack, gapZ);
  // The diagonal column shares a row with each side column, so a push away from either wall has
  // already taken the body clear of it.
  if (isWallX || isWallZ) quad.Diagonal.ClearValue();
  if (quad.Diagonal.HasValue()) {
    const Vector3i at = quad.Diagonal.WorldPos();
    const ColumnHeight height = columns.ComputeColumnConstrains(quad.Diagonal, position, direction, ceiling);
    if (height.IsWall()) {  // pushes the body out along the side on which it is less deep inside
      hitWall = true;
      // The larger gap marks the axis on which the body is less deep inside. With gaps of 0.1 in x
      // and 0.25 in z it is moved along z.
      if (gapZ > gapX)
        position.z = isBack ? at.z + WALL_REACH + r : at.z - WALL_REACH - r;
      else
        position.x = isLeft ? at.x + WALL_REACH + r : at.x - WALL_REACH - r;
      footing.Constrain = quad.Diagonal;
      quad.Diagonal.ClearValue();
    } else {
      // The corner counts by its true distance: gaps of 0.2 and 0.25 make about 0.32, so it does
      // not carry a circle of radius 0.3 although each gap alone is smaller.
      stand(quad.Diagonal, std::hypot(gapX, gapZ), height);
    }
  }
  footing.HitWall = hitWall || isWallX || isWallZ;

  if (highest > position.y) {
    position.y = highest;
    footing.Constrain = footing.Ground;
  }
  // With the main cell at 4, feet at 5.5 stand on something in cell 5, so the pointers follow. The
  // extra 0.001 keeps feet at exactly 5 on the block in cell 4.
  if (position.y > quad.Main.LocalY() + 1.001) {
    footing.Ground.GoUp();
    quad.MoveUp();
  }
  return footing;
}

// Goes over the columns under the body three times: for the ceiling, for walls and for ground.
// Each pass takes its range from the position as it then is, so the ground is sought where the
// body ends up after the walls have pushed it.
Footing BodyCollider::PushSquare(const VoxelPtr& main, Place before, Place& position, float maxStepUp,
                                 bool isSneaking) const {
  Columns columns = MakeColumns(maxStepUp);
  const double r = isSneaking ? Radius / 3 : Radius;
  Footing footing{.Ground = main};
  auto visit = [&](auto&& look) {
    const Place from = position - Place(r), to = position + Place(r);
    for (int x = int(std::floor(from.x + 0.5)); x <= int(std::floor(to.x + 0.5)); ++x)
      for (int z = int(std::floor(from.z + 0.5)); z <= int(std::floor(to.z + 0.5)); ++z)
        if (const VoxelPtr column(*World, Dimension, {x, main.LocalY(), z}); column.HasValue())
          look(column, Place(position.x - x, 0, position.z - z));
  };
  double ceiling = Columns::NO_CEILING;
  visit([&](const VoxelPtr& column, Place) {
    // Takes the new place at the old height, to tell columns that already blocked the body from
    // those that only lie above its head.
    Place probe(position.x, before.y, position.z);
    if (columns.ComputeColumnConstrains(column, probe, Dir9::Zero, Columns::NO_CEILING).IsWall())
      return;  // a wall beside the body is no ceiling above it
    ceiling = std::min(ceiling, columns.FindCeilingHeight(column, position) + column.LocalY());
  });
  if (position.y > ceiling - Height) {
    columns.MaxStepUp += float(position.y - (ceiling - Height));
    position.y = ceiling - Height;
    footing.HitCeiling = true;
    footing.Constrain = main;
  }
  footing.Highest = columns.FindGroundHeight(main, position) + main.LocalY();
  visit([&](const VoxelPtr& column, Place from) {  // pushes the body out of walls, to the side from which it has come
    // Measured from the current position, so a column that an earlier push has cleared is passed
    // over.
    if (std::max(std::abs(from.x), std::abs(from.z)) >= WALL_REACH + r) return;
    const Vector3i at = column.WorldPos();
    const Place was(before.x - at.x, 0, before.z - at.z);
    // The axis on which the body was farther off is the one it came along. With a radius of 0.8,
    // column 5 and an old x of 3.6, the distance is 1.4 and x is held at 3.69 at most.
    const bool isAlongX = std::abs(was.x) > std::abs(was.z);
    if (std::max(std::abs(was.x), std::abs(was.z)) < 0.5 + r) return;  // it is inside already, and may leave
    Place probe = position;
    if (!columns.ComputeColumnConstrains(column, probe, Dir9::Zero, ceiling).IsWall()) return;
    const double reach = WALL_REACH + r;
    if (isAlongX)
      position.x = was.x > 0 ? std::max(position.x, at.x + reach) : std::min(position.x, at.x - reach);
    else
      position.z = was.z > 0 ? std::max(position.z, at.z + reach) : std::min(position.z, at.z - reach);
    footing.Constrain = column;
  });
  visit([&](const VoxelPtr& column, Place from) {
    // Without GAP, unlike the wall test: a column that the body merely rests beside does not carry
    // it.
    if (std::max(std::abs(from.x), std::abs(from.z)) >= 0.5 + r) return;
    Place probe = position;
    const ColumnHeight height = columns.ComputeColumnConstrains(column, probe, Dir9::Zero, ceiling);
    if (height.IsWall() || height.Height <= footing.Highest) return;
    footing.Highest = height.Height;
    footing.Ground = column;
  });
  if (footing.Highest > position.y) {
    position.y = footing.Highest;
    footing.Constrain = footing.Ground;
  }
  if (position.y > main.LocalY() + 1.001) footing.Ground.GoUp();
  return footing;
}

bool BodyCollider::IsHeldAt(Place position) const {
  const VoxelsQuad quad = Cast(position, OVER_EDGE);
  // Where there is no column to measure, the body counts as held, so HoldAtEdge does not stop it
  // there.
  if (!quad.Main.HasValue()) return true;
  const Columns columns = MakeColumns(0);
  // One column near enough will do. With feet at 5, a slab in cell 4 lies 0.5 below and holds the
  // body, while an empty cell gives a depth of 1 and does not.
  for (const VoxelPtr* column : {&quad.Main, &quad.Horizontal, &quad.Vertical, &quad.Diagonal})
    if (column->HasValue() && position.y - columns.FindGroundHeight(*column, position) - column->LocalY() < EDGE)
      return true;
  return false;
}

Place BodyCollider::HoldAtEdge(Place from, Place to) const {
  // A body that is already beyond the edge moves freely, or it could not get away from there.
  if (IsHeldAt(to) || !IsHeldAt(from)) return to;
  // Keeps one axis of the move at a time, trying x first. If neither is held, the body stays where
  // it was in x and z, but takes the new height.
  const Place alongX(to.x, to.y, from.z), alongZ(from.x, to.y, to.z);
  if (IsHeldAt(alongX)) return alongX;
  return IsHeldAt(alongZ) ? alongZ : Place(from.x, to.y, from.z);
}

bool BodyCollider::HasRoom(Place position) const {
  constexpr float LOW_STEP = 0.1f;  // blocks
  const Columns columns = MakeColumns(LOW_STEP);
  const Place from = position - Place(Radius), to = position + Place(Radius);
  for (int x = int(std::floor(from.x + 0.5)); x <= int(std::floor(to.x + 0.5)); ++x)
    for (int z = int(std::floor(from.z + 0.5)); z <= int(std::floor(to.z + 0.5)); ++z) {
      // Begins one cell below the feet, so that the block underfoot is measured as ground. A
      // column without a value comes back as a wall, and then there is no room.
      const VoxelPtr column(*World, Dimension, {x, int(std::floor(position.y)) - 1, z});
      Place probe = position;
      if (columns.ComputeColumnConstrains(column, probe, Dir9::Zero, Columns::NO_CEILING).IsWall()) return false;
    }
  return true;
}

double BodyCollider::SupportBelow(Place body, double climb) const {
  const VoxelsQuad below = Cast(body, Radius);
  // Only a negative climb widens the reach: at -0.2, ground up to 0.21 above the feet still
  // carries the body, so a fast fall does not skip it. At 0 or more the reach is just GAP.
  const Columns columns = MakeColumns(float(GAP - std::min(climb, 0.0)));
  double support = -1;
  for (const VoxelPtr* column : {&below.Main, &below.Horizontal, &below.Vertical, &below.Diagonal}) {
    Place probe = body;
    if (!column->HasValue() ||  // a wall beside the body does not carry it
        columns.ComputeColumnConstrains(*column, probe, Dir9::Zero, Columns::NO_CEILING).IsWall())
      continue;
    // FindGroundHeight gives 0 or more, so -1 is left only when each column was absent or a wall.
    support = std::max(support, columns.FindGroundHeight(*column, body) + column->LocalY());
  }
  return support;
}

}  // namespace Qel::Quarvo
