// The size and place of the cursor's box for each kind of block.
#include "blocks/Block.h"
#include "blocks/Is.h"
#include "building/cursor/CubeCursor.h"
#include "kitlo/Utils.h"
#include "world/BlockHelper.h"

namespace Qel::Quarvo {

using Engine::Vec3;
using KitloCore::Direction;

namespace {

// The box is larger than the block by this much in total, half of it on each side, so that its
// faces do not coincide with those of the block.
constexpr float OFFSET = CubeCursor::NormalOffset, FULL = CubeCursor::NormalSize;

using Box = std::optional<BlockBox>;

BlockBox Whole() { return {.Center = Vec3(0), .Size = Vec3(FULL)}; }
// Centres are measured from the middle of the cell, whose floor is at -0.5. A height of 0.5 gives
// a centre of -0.25, so the box reaches from the floor to the middle. Hanging mirrors this at the
// ceiling.
BlockBox Lying(float height, Vec3 size) { return {{0, height / 2 - 0.5f, 0}, size}; }
BlockBox Hanging(float height, Vec3 size) { return {{0, 0.5f - height / 2, 0}, size}; }

// Turns a box with the block's direction. `size` is that of a block that faces South or hangs on its southern wall, and
// `towardsSouth` tells how far the box is shifted towards South.
Box Turned(Direction direction, Vec3 size, float towardsSouth, float y = 0) {
  // East and West are a quarter turn away from South and North, so width and depth change places.
  // A negative shift moves the box against its direction, as for a sign on the wall behind it.
  const Vec3 across(size.z, size.y, size.x);
  switch (direction) {
    case Direction::South:
      return BlockBox{{0, y, -towardsSouth}, size};
    case Direction::North:
      return BlockBox{{0, y, towardsSouth}, size};
    case Direction::East:
      return BlockBox{{towardsSouth, y, 0}, across};
    case Direction::West:
      return BlockBox{{-towardsSouth, y, 0}, across};
    default:
      return {};
  }
}

// The box of a fence, wall or pane: a post with up to four arms.
BlockBox Connected(int sides, float post, float arm, bool isWholeAlone) {
  constexpr int WEST = 1, NORTH = 2, EAST = 4, SOUTH = 8;
  // Puts the outer end of an arm on the edge of the cell. For a fence the arm is 0.705 long and
  // the shift 0.1475, so the box runs from -0.205, the far side of the post, to 0.5.
  const float shift = 0.5f - arm / 2;
  // The lower four bits are the joined sides. Two opposite sides make a straight bar, such as 1 +
  // 4 = 5 for West and East; corners, and three or four sides, get the whole cell.
  switch (sides & 15) {
    case 0:
      return isWholeAlone ? Whole() : BlockBox{Vec3(0), {post, FULL, post}};
    case WEST:
      return {{-shift, 0, 0}, {arm, FULL, post}};
    case EAST:
      return {{shift, 0, 0}, {arm, FULL, post}};
    case NORTH:
      return {{0, 0, shift}, {post, FULL, arm}};
    case SOUTH:
      return {{0, 0, -shift}, {post, FULL, arm}};
    case WEST | EAST:
      return {Vec3(0), {FULL, FULL, post}};
    case NORTH | SOUTH:
      return {Vec3(0), {post, FULL, FULL}};
    default:
      return Whole();
  }
}

Box ButtonBox(BlockData block) {
  const float width = block.Width() + OFFSET, narrow = 0.8f * block.Width() + OFFSET, out = block.Height() + OFFSET;
  // The block's height is how far the button stands out from its surface. At a height of 0.125 the
  // centre is at 0.4375, and the button fills 0.375 to 0.5.
  const float side = 0.5f - block.Height() / 2;
  switch (block.OverlayDirection()) {
    case Direction::South:
      return BlockBox{{0.03f, 0, -side}, {width, narrow, out}};
    case Direction::East:
      return BlockBox{{side, 0, 0.03f}, {out, narrow, width}};
    case Direction::North:
      return BlockBox{{-0.03f, 0, side}, {width, narrow, out}};
    case Direction::West:
      return BlockBox{{-side, 0, -0.03f}, {out, narrow, width}};
    case Direction::Up:
    case Direction::Down: {
      // On a floor or ceiling the overlay direction tells just which of the two it is, so the way
      // the button is turned comes from its face direction.
      const bool isAcross = block.FaceDirection() == Direction::East || block.FaceDirection() == Direction::West;
      const float y = block.OverlayDirection() == Direction::Up ? side : -side;
      return BlockBox{{0, y, 0}, isAcross ? Vec3(narrow, out, width) : Vec3(width, out, narrow)};
    }
    default:
      return {};
  }
}

Box OverlayBox(BlockData block) {  // blocks that lie flat on a side of their cell
  const float width = block.Width(), height = block.Height();
  switch (block.OverlayDirection()) {
    case Direction::Up:
      return Hanging(height, {FULL, height + OFFSET, FULL});
    case Direction::Down:
      return Lying(height, {FULL, height + OFFSET, FULL});
    default:
      // On a wall the thickness is the block's width, not its height. The shift keeps the outer
      // side on the edge of the cell: a width of 0.2 gives a centre at 0.4.
      return Turned(block.OverlayDirection(), {FULL, FULL, width + OFFSET}, 0.5f - width / 2);
  }
}

}  // namespace

std::optional<BlockBox> CubeCursor::BoxOf(BlockData block) {
  using enum KitloCore::ItemId;
  const ItemId id = block.ItemId();
  const Quarvo::Block& kind = block.Block();
  const float width = block.Width() + OFFSET, height = block.Height();
  const Vec3 slab(width, height + OFFSET, width);
  const uint8_t additional = block.AdditionalData();
  const Direction face = block.FaceDirection(), overlay = block.OverlayDirection();

  // The first test that matches decides, so special kinds must stay above the general tests at the
  // end. Additional data other than 0 puts a slab in the upper half.
  if (Is::Slab(block.InnerItemId())) return additional ? Hanging(height, slab) : Lying(height, slab);
  if (IsRail(id)) return Lying(height, {FULL, height + OFFSET, FULL});
  if (kind.SlabType() == SlabType::Down) {
    const float factor = Is::OneOf<Redstone_Repeater_inactive, Redstone_Repeater_active>(id) ? 2.35f
                         : id == Redstone_Comparator                                         ? 2.8f
                                                                                             : 1;
    return Lying(height * factor, {width, height * factor + OFFSET, width});
  }
  // Here additional data has the opposite meaning to that of the slabs above: 0 hangs the box from
  // the ceiling. Blocks with an overlay direction go on to the later tests.
  if (kind.SlabType() == SlabType::Up && overlay == Direction::None)
    return additional ? Lying(height, slab) : Hanging(height, slab);
  if (id == Wall_Sign) return Turned(face, {FULL, 0.61f, 0.11f}, -0.45f, 0.1f);
  if (id == Standing_Sign) return Turned(face, {FULL, FULL, 0.11f}, 0);
  if (Is::OneOf<Glass_Pane, Iron_Bars>(id)) return Connected(additional, 0.21f, 0.51f, true);
  if (Is::Wall(id)) return Connected(additional, 0.61f, 0.805f, false);
  if (Is::FenceWall(id)) return Connected(additional, 0.41f, 0.705f, false);
  if (BlockHelper::IsFenceGate(block))
    return additional ? Turned(face, {FULL, FULL, 0.51f}, -0.25f) : Turned(face, {FULL, FULL, 0.15f}, 0);
  if (Is::OneOf<Lever, Torch, Redstone_Torch_active, Redstone_Torch_inactive, Cake_Block, Anvil, Lantern>(id))
    return kind.GetBoundBox(block);
  if (id == Item_Frame) return Turned(face, {0.76f, 0.76f, 0.2f}, -0.4f);
  if (id == Cocoa) return Turned(face, {0.6f, 0.99f, 0.6f}, -0.2f);
  if (id == Tripwire_Hook) return Turned(overlay, {0.51f, 0.96f, 0.45f}, 0.275f, -0.05f);
  if (Is::Button(id)) return ButtonBox(block);
  // LEAF already contains the offset: 0.1975 - 0.01 = 0.1875, and half of that is the 0.09375 by
  // which the centre is moved in from the edge.
  constexpr float LEAF = 0.1975f, LEAF_SIDE = 0.5f - 0.09375f;  // thickness of doors
  if (Is::DoorType(id))                                         // one box for both halves
    return Turned(overlay, {FULL, 2.01f, LEAF}, LEAF_SIDE, block.DecorId() & 1 ? -0.5f : 0.5f);
  // Decor other than 0 stands the leaf upright against the side of its overlay direction; 0 lays
  // it flat at the top or bottom.
  if (Is::TrapDoorType(block)) {
    if (block.DecorId()) return Turned(overlay, {FULL, FULL, LEAF}, LEAF_SIDE);
    return BlockBox{{0, BlockHelper::IsUpperTrapDoor(block) ? LEAF_SIDE : -LEAF_SIDE, 0}, {FULL, LEAF, FULL}};
  }
  // One box covers both halves, so it is shifted half a cell along the face direction, forwards or
  // backwards by the lowest decor bit. It is 0.7333 high without the offset, and half of that,
  // less 0.5, puts its bottom on the floor.
  if (id == Bed)
    return Turned(face, {FULL, 0.74333334f, 2.01f}, block.DecorId() & 1 ? 0.5f : -0.5f, 0.36666667f - 0.5f);
  if (kind.BlockType() == Native::BlockType::Cross) {
    const BlockBox plant = kind.GetBoundBox(block);
    return BlockBox{plant.Center, plant.Size + OFFSET};
  }
  if (overlay != Direction::None) return OverlayBox(block);
  // A block of height 1 gets a centre of 0 and a size of 1.01 on each axis, the same as Whole.
  return Lying(height, {FULL, height + OFFSET, FULL});
}

}  // namespace Qel::Quarvo
