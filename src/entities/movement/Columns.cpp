/*
 * Measures one column of blocks for a moving body: where it can stand, what hangs over it, and
 * whether the column is a wall to it. Small rules per block give the top and underside within a
 * cell, and the public functions walk up the column and add these to the cell's height. Ground and
 * ceiling come back relative to the cell passed in, but ComputeColumnConstrains gives a full
 * height, so callers must add LocalY() only to the first two. An empty ColumnHeight means a wall.
 */
#include "entities/movement/Columns.h"

#include <algorithm>
#include <cmath>

#include "blocks/Is.h"
#include "world/SurroundingBlock.h"

namespace Qel::Quarvo {

namespace {

// Negative, so that `>= 0` tells a real top, even one at the floor of the cell, from none.
constexpr double NO_SUPPORT = -1;
constexpr int THICK_SNOW = 8;  // sixteenths; thinner layers are walked through

// Values of the block's additional data. Two of them mean open, so test with IsOpen rather than
// against one value.
enum Trapdoor : uint8_t { CLOSED_HIGH = 0, OPEN = 1, CLOSED_LOW = 2, OPEN_TOO = 3 };

bool IsThinSnow(BlockData block) { return block.ItemId() == ItemId::Snow && block.HeightRaw() < THICK_SNOW; }
// Holds only while the slope ids stay one unbroken run in the enum.
bool IsSlope(ItemId id) { return (id >= ItemId::SlopeWood && id <= ItemId::SlopeSpecial); }
bool IsStairsLike(ItemId id) { return Is::Stairs(id) || IsSlope(id); }
bool IsTrapdoor(ItemId id) { return id == ItemId::Wooden_Trapdoor || id == ItemId::Iron_Trapdoor; }
// Whether it fills only the upper part of its cell.
bool HangsHigh(BlockData block) {
  return IsTrapdoor(block.ItemId()) ? block.AdditionalData() == CLOSED_HIGH
                                    : Is::Slab(block.ItemId()) && Is::SlabUpsideDown(block);
}
bool IsOpen(uint8_t trapdoor) { return trapdoor == OPEN || trapdoor == OPEN_TOO; }

// The height of stairs: the half of the block towards its face is the lower step.
double StairsHeight(BlockData block, const VoxelPtr& ptr, Place pos) {
  // WorldPos is the middle of the cell. For stairs at z = 4 that face South, a body at 3.8 stands
  // on the lower half and one at 4.2 on the upper; its radius plays no part.
  const Vector3i at = ptr.WorldPos();
  switch (block.FaceDirection()) {
    case Direction::South:
      return pos.z <= at.z ? 0.5 : 1;
    case Direction::North:
      return pos.z > at.z ? 0.5 : 1;
    case Direction::West:
      return pos.x <= at.x ? 0.5 : 1;
    case Direction::East:
      return pos.x > at.x ? 0.5 : 1;
    default:
      return 1;
  }
}

double CauldronHeight(Place pos) {  // its rim, or its floor
  // Cell borders lie at halves, so this is the distance to the nearest one: 3.4 gives 0.1, which
  // is the rim, and 3.0 gives 0.5, which is the floor at 0.3.
  auto fromSide = [](double v) { return std::abs(std::abs(v) - std::floor(std::abs(v)) - 0.5); };
  return fromSide(pos.x) < 0.2 || fromSide(pos.z) < 0.2 ? 1 : 0.3;
}

// A diagonal direction has two sides, so ForwardLeft answers true for both Forward and Left; Zero
// has none.
bool HasSide(Dir9 direction, Dir9 side) {
  using enum Dir9;
  switch (side) {
    case Left:
      return direction == Left || direction == ForwardLeft || direction == BackLeft;
    case Right:
      return direction == Right || direction == ForwardRight || direction == BackRight;
    case Forward:
      return direction == Forward || direction == ForwardLeft || direction == ForwardRight;
    case Back:
      return direction == Back || direction == BackLeft || direction == BackRight;
    default:
      return false;
  }
}

// Whether a panel at that side of a column stands between the column and the body.
bool IsBehind(Direction panel, Dir9 column) {
  // Indexed by the value of the panel's direction, so it depends on the order of that enum. Each
  // entry is the way the body looks towards the column: a panel on the near side is then met
  // first.
  static constexpr Dir9 FROM[] = {Dir9::Forward, Dir9::Left, Dir9::Back, Dir9::Right};
  return int(panel) < 4 && HasSide(column, FROM[int(panel)]);
}

// Nobody walks into land that is not drawn yet: the columns beyond this one must be there.
bool IsReachable(const VoxelPtr& ptr, Dir9 direction) {
  using enum Dir9;
  // A diagonal asks for both its neighbours and Zero for none, so the body's own column passes.
  return (!HasSide(direction, Left) || ptr.GetLeft().IsChunkRendered()) &&
         (!HasSide(direction, Right) || ptr.GetRight().IsChunkRendered()) &&
         (!HasSide(direction, Forward) || ptr.GetForward().IsChunkRendered()) &&
         (!HasSide(direction, Back) || ptr.GetBack().IsChunkRendered());
}

}  // namespace

struct Columns::Panels {  // doors and open trapdoors, upright at the sides of a cell; thickness in sixteenths
  int Left = 0, Right = 0, Forward = 0, Back = 0;

  void AddTrapdoor(BlockData block) {
    switch (block.OverlayDirection()) {
      case Direction::South:
        Back += block.WidthRaw();
        break;
      case Direction::East:
        Right += block.WidthRaw();
        break;
      case Direction::North:
        Forward += block.WidthRaw();
        break;
      case Direction::West:
        Left += block.WidthRaw();
        break;
      default:
        break;
    }
  }
  void AddDoor(int type) {
    int& side = type == 0 ? Forward : type == 1 ? Right : type == 2 ? Back : Left;
    // Both halves of a door are met on the way up; the max counts them as one panel of 3
    // sixteenths.
    side = std::max(side, 3);
  }
  // Moves the body away from a panel, never towards it. With Back at 3, a column at z = 4 and a
  // radius of 0.3, z becomes at least 3.9875. Between opposite panels the later line has the last
  // word.
  void Push(Place& pos, Vector3i column, double radius) const {
    if (Back) pos.z = std::max(pos.z, column.z - 0.5 + Back / 16.0 + radius);
    if (Forward) pos.z = std::min(pos.z, column.z + 0.5 - Forward / 16.0 - radius);
    if (Left) pos.x = std::max(pos.x, column.x - 0.5 + Left / 16.0 + radius);
    if (Right) pos.x = std::min(pos.x, column.x + 0.5 - Right / 16.0 - radius);
  }
};

// Gives the top of the block above the floor of its own cell, or NO_SUPPORT if a body passes
// through it. For stairs, cauldrons and open trapdoors the answer depends on where the body
// stands.
double Columns::SupportOf(BlockData block, const VoxelPtr& ptr, Place pos) const {
  const ItemId id = block.ItemId();
  switch (Collisions.Of(id)) {
    case CollisionClass::Passable:
      return NO_SUPPORT;
    case CollisionClass::Solid:
      return block.Height();
    case CollisionClass::Fence:
      return BlockCollisions::IsOpenedFence(block) ? NO_SUPPORT : double(block.Height());
    case CollisionClass::Shaped:
      break;
  }
  if (IsStairsLike(id)) return Is::UpsideDown(block) ? 1 : StairsHeight(block, ptr, pos);
  if (Is::Slab(id)) return Is::SlabUpsideDown(block) ? 1 : 0.5;
  if (id == ItemId::Cauldron) return CauldronHeight(pos);
  // Snow has three outcomes: under 8 sixteenths none, from 8 to 15 half a block, at 16 a full one.
  if (id == ItemId::Snow) return block.HeightRaw() < THICK_SNOW ? NO_SUPPORT : block.HeightRaw() == 16 ? 1 : 0.5;
  // Doors end here: they carry nobody and act through Panels instead.
  if (!IsTrapdoor(id)) return NO_SUPPORT;
  if (block.AdditionalData() == CLOSED_LOW) return block.Height();
  if (block.AdditionalData() == CLOSED_HIGH) return 1;
  if (!IsOpen(block.AdditionalData())) return NO_SUPPORT;

  constexpr double THICKNESS = 3 / 16.0;  // one can stand on the edge of an open trapdoor
  // Place within the cell from 0 up to 1, with cells centred on whole numbers: 3.6 becomes 0.1.
  auto inCell = [](double v) { return v + 0.5 - std::floor(v + 0.5); };
  const double x = inCell(pos.x), z = inCell(pos.z);
  bool reaches = false;
  switch (block.OverlayDirection()) {
    case Direction::South:
      // With a radius of 0.3, a middle at 0.45 reaches back to 0.15 and touches the panel, which
      // is 0.1875 thick; at 0.5 it does not.
      reaches = z - Radius < THICKNESS;
      break;
    case Direction::West:
      reaches = x - Radius < THICKNESS;
      break;
    case Direction::East:
      reaches = x + Radius > 1 - THICKNESS;
      break;
    case Direction::North:
      reaches = z + Radius > 1 - THICKNESS;
      break;
    default:
      break;
  }
  return reaches ? 1 : NO_SUPPORT;
}

double Columns::FindGroundHeight(VoxelPtr ptr, Place pos) const {
  // When the feet are at the top of the cell or higher, the search begins one cell up. The
  // tolerance keeps a body that rests a hair too low from being taken as inside the block.
  const bool isUp = pos.y >= ptr.LocalY() + 0.999;
  if (isUp) ptr.GoUp();
  const double base = isUp ? 1 : 0;
  const BlockData block = ptr.BlockData();
  const double support = SupportOf(block, ptr, pos);
  // With feet at 5 and a pointer at cell 4, a slab in cell 5 gives 1.5, counted from the floor of
  // cell 4.
  if (support >= 0) return base + support;
  if (!isUp || IsThinSnow(block)) return base;
  if (!ptr.HasValue()) return base;
  // Nothing in the upper cell carries the body, so the block below decides. Its result needs no
  // base, and NO_SUPPORT becomes 0, the floor of that cell.
  ptr.GoDown();
  return std::max(SupportOf(ptr.BlockData(), ptr, pos), 0.0);
}

double Columns::UndersideOf(BlockData block) const {
  const ItemId id = block.ItemId();
  switch (Collisions.Of(id)) {
    case CollisionClass::Passable:
      return NO_CEILING;
    case CollisionClass::Solid:
      return 0;
    case CollisionClass::Fence:
      return BlockCollisions::IsOpenedFence(block) ? NO_CEILING : 0;
    case CollisionClass::Shaped:
      break;
  }
  if (IsStairsLike(id) || id == ItemId::Cauldron) return 0;
  // A slab in the upper half leaves the lower half free, so its underside is at 0.5.
  if (Is::Slab(id)) return Is::SlabUpsideDown(block) ? 0.5 : 0;
  if (id == ItemId::Snow && block.HeightRaw() >= THICK_SNOW) return 0;
  if (!IsTrapdoor(id)) return NO_CEILING;
  if (block.AdditionalData() == CLOSED_LOW) return 0;
  return block.AdditionalData() == CLOSED_HIGH ? 1 - block.Height() : NO_CEILING;
}

double Columns::FindCeilingHeight(VoxelPtr ptr, Place pos) const {
  const double top = pos.y + AgentHeight, feet = pos.y - ptr.LocalY();
  double n = 0;
  // Skips the cells below the top of the head, which are matters of walls, not ceilings. From cell
  // 4 with a top at 6.8 it stops in cell 6 with n = 2; a top at exactly 7 goes on to cell 7, so a
  // head that touches a block still finds it.
  for (; ptr.HasValue() && top >= ptr.LocalY() + 1; ++n) ptr.GoUp();
  // Looks at four cells from the head up; anything higher counts as no ceiling.
  for (int i = 0; i < 4; ++i, ++n, ptr.GoUp()) {
    const BlockData block = ptr.BlockData();
    const double underside = n + UndersideOf(block);
    if (underside >= NO_CEILING) continue;
    const bool isUnderfoot = underside <= feet && n + SupportOf(block, ptr, pos) <= feet + MaxStepUp;
    if (!isUnderfoot) return underside;  // low bodies have their head in the cell of the carpet that carries them
  }
  return NO_CEILING;
}

bool Columns::IsBareFence(const VoxelPtr& ptr) const {
  const BlockData block = ptr.BlockData();
  if (Collisions.Of(block.ItemId()) != CollisionClass::Fence || BlockCollisions::IsOpenedFence(block)) return false;
  const BlockData above = ptr.GetUp().BlockData();
  // Thin snow does not cover a fence, so the extra half block still applies beneath it.
  return Collisions.Of(above.ItemId()) == CollisionClass::Passable || IsThinSnow(above);
}

// Walks up the column, raising the ground as it meets blocks, until a cell gives room for the
// whole body. Any block whose top is above the limit makes the column a wall. `pos` is shifted by
// doors and open trapdoors only on success, so a wall leaves it as it was.
ColumnHeight Columns::ComputeColumnConstrains(VoxelPtr ptr, Place& pos, Dir9 direction, double ceiling) const {
  if (!IsReachable(ptr, direction)) return {};
  if (Fences == FenceRule::Walls && IsBareFence(ptr.GetDown())) return {};  // not down onto one, either
  const double feet = pos.y, top = feet + AgentHeight;
  // The feet may rise by the step, but not so far that the head meets the ceiling. With feet at 5,
  // a step of 0.6, a ceiling at 7 and a height of 1.8 the limit is 5.2, so a slab whose top is at
  // 5.5 is a wall.
  const double limit = std::min(feet + MaxStepUp, ceiling - AgentHeight);
  const Vector3i column = ptr.WorldPos();
  double ground = ptr.LocalY();  // the highest one so far
  Panels panels;

  auto stand = [&](double height) {  // takes this height as the ground; false: it is too high
    if (height > limit) return false;
    ground = height;
    // Panels met so far stand below the new ground and no longer touch the body.
    panels = {};
    return true;
  };
  for (; ptr.HasValue(); ptr.GoUp()) {  // above the world there is no room
    const BlockData block = ptr.BlockData();
    const ItemId id = block.ItemId();
    const int y = ptr.LocalY();
    double free = y + 1;  // up to here there is room above the ground
    switch (Collisions.Of(id)) {
      case CollisionClass::Passable:
        break;
      case CollisionClass::Solid:
        if (!stand(y + block.Height())) return {};
        break;
      case CollisionClass::Fence: {
        if (BlockCollisions::IsOpenedFence(block)) break;
        const double height = y + block.Height();
        const bool isBare = IsBareFence(ptr);
        if (Fences == FenceRule::Walls && (isBare || height > feet)) return {};
        // The extra half decides only whether the body gets over; afterwards it stands at the real
        // top. A full-height fence in cell 5 needs a limit of 6.5, but carries at 6.
        if (Fences == FenceRule::HalfHigher && isBare && height + 0.5 > limit) return {};
        if (!stand(height)) return {};
        break;
      }
      case CollisionClass::Shaped:
        if (HangsHigh(block)) {
          free = y + UndersideOf(block);
          // Otherwise the block is treated as ground with its top at y + 1, and the search for
          // room goes on above it.
          if (top <= free && free - ground >= AgentHeight) break;  // fits below it
          if (!stand(y + 1)) return {};
        } else if (IsTrapdoor(id)) {
          if (block.AdditionalData() == CLOSED_LOW) {
            if (!stand(y + block.Height())) return {};
            continue;
          }
          // Feet almost a whole cell above the panel's floor are over it, so it neither blocks nor
          // pushes.
          if (IsOpen(block.AdditionalData()) && feet - y < 0.99) {
            if (IsBehind(block.OverlayDirection(), direction)) return {};
            panels.AddTrapdoor(block);
          }
        } else if (Is::DoorType(id)) {
          if (feet - y >= 0.99) break;
          const int type = SurroundingBlock::GetDoorColliderType(block.DecorId(), block.FaceDirection());
          panels.AddDoor(type);
          static constexpr Dir9 BLOCKED_FROM[] = {Dir9::Back, Dir9::Left, Dir9::Forward, Dir9::Right};
          // The door stands on the side that the body meets first, so the column is a wall unless
          // the body can step onto the door's top. From other sides it remains a panel.
          if (HasSide(direction, BLOCKED_FROM[type & 3]) && !stand(y + 1)) return {};
        } else {
          const double support = SupportOf(block, ptr, pos);
          // Thin snow has no support and is walked through; stairs, slabs, cauldrons and thicker
          // snow become ground if low enough.
          if (support >= 0 && !stand(y + support)) return {};
        }
        break;
    }
    // Both tests are needed: the head must be clear where the body is now, and the room above the
    // ground must hold its full height after it steps up. If either fails, the next cell is added.
    if (top > free || free - ground < AgentHeight) continue;
    panels.Push(pos, column, Radius);
    return {ground};
  }
  return {};
}

}  // namespace Qel::Quarvo
