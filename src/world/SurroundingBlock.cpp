/*
 * Gives a block the box that movement and rays meet. Doors and trapdoors pick a slab from a table
 * by a type number, fences and other blocks get a box around their cell's middle line. The drawn
 * leaf of a door uses the same type number as its box, so both stand at the same side. The
 * comparisons of ray hits are here too.
 */
#include "world/SurroundingBlock.h"

#include "core/DebugQel.h"
#include "engine/base/Maths.h"
#include "world/AABBRaycastResult.h"
#include "world/BlockHelper.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Bounds;
using Engine::Vec3;

namespace {

struct Slab {  // against one side of a cell
  Vec3 Center, Size;
};

// The types go +z, +x, -z, -x. A slab reaches from 0.3 to 0.5 off the middle, flush with the side
// of the cell.
Bounds DoorBounds(Vec3 p, uint8_t type) {
  static constexpr Slab SLABS[] = {{{0, 0, 0.4f}, {0.8f, 0.8f, 0.2f}},
                                   {{0.4f, 0, 0}, {0.2f, 0.8f, 0.8f}},
                                   {{0, 0, -0.4f}, {0.8f, 0.8f, 0.2f}},
                                   {{-0.4f, 0, 0}, {0.2f, 0.8f, 0.8f}}};
  return Bounds::Around(p + SLABS[type & 3].Center, SLABS[type & 3].Size);
}

// Bit 0 means open, and the direction then picks one of the upright slabs 1 to 4. Closed, state 2
// gives the slab at the floor and other states the one at the top.
int TrapdoorType(int state, Direction face) {
  if (!(state & 1)) return state == 2 ? 5 : 0;
  constexpr int OPEN[] = {1, 4, 3, 2};
  if (face <= Direction::West) return OPEN[int(face)];
  Core::DebugQel::LogError("Unhandled trapdoor face direction - " + ToString(face));
  return 0;
}

Bounds TrapdoorBounds(Vec3 p, int type) {
  static constexpr Slab SLABS[] = {{{0, 0.375f, 0}, {1, 0.25f, 1}},  {{0, 0, 0.375f}, {1, 1, 0.25f}},
                                   {{0.375f, 0, 0}, {0.25f, 1, 1}},  {{0, 0, -0.375f}, {1, 1, 0.25f}},
                                   {{-0.375f, 0, 0}, {0.25f, 1, 1}}, {{0, -0.375f, 0}, {1, 0.25f, 1}}};
  return Bounds::Around(p + SLABS[type].Center, SLABS[type].Size);
}

Bounds BlockBounds(Vector3i position, Quarvo::BlockData block, IWorld* world) {
  const Vec3 p(position.x, position.y, position.z);
  if (BlockHelper::IsDoor(block))
    return DoorBounds(p, SurroundingBlock::GetDoorColliderType(block.DecorId(), block.FaceDirection()));
  if (BlockHelper::IsTrapdoor(block))
    return TrapdoorBounds(p, TrapdoorType(block.AdditionalData(), block.FaceDirection()));
  if (BlockHelper::IsFence(block)) {
    if (world && world->GetBlock(position + Vector3i::Up).ItemId() == ItemId::Carpet) return Bounds::Around(p, Vec3(1));
    // Raised by a quarter, the box of 1.5 still starts at the floor: it spans -0.5 to 1 around the
    // block's coordinate.
    return Bounds::Around(p + Vec3(0, 0.25f, 0), {1, 1.5f, 1});
  }
  // Height 0.5 puts the middle at -0.25, so the box spans -0.5 to 0.
  const Vec3 center = p + Vec3(0, block.Height() * 0.5f - 0.5f, 0);  // it stands on the floor of its cell
  if (block.ItemId() == ItemId::Flower_Pot_Block) return Bounds::Around(center, Vec3(0.4f));
  return Bounds::Around(center, {1, block.Height(), 1});
}

}  // namespace

SurroundingBlock::SurroundingBlock(Vector3i position, Quarvo::BlockData blockData, bool isMovementCollider,
                                   bool entityBlock, IWorld* world)
    : _blockData(blockData), _position(position) {
  // Doors and trapdoors stop movement whatever the caller passes, and keep their own box even when
  // an entity stands for them.
  const bool isLeaf = BlockHelper::IsDoor(blockData) || BlockHelper::IsTrapdoor(blockData);
  _isMovementCollider = isMovementCollider || isLeaf;
  _boundBox = entityBlock && !isLeaf ? Bounds::Around(Vec3(0), {0, -100, 0}) : BlockBounds(position, blockData, world);
}

Bounds SurroundingBlock::DrawnLeaf() const {
  constexpr float THICK = 3 / 16.0f;
  static constexpr Vec3 SIDES[] = {Engine::NORTH, Engine::EAST, -Engine::NORTH, -Engine::EAST};
  const Vec3 side = SIDES[GetDoorColliderType(_blockData.DecorId(), _blockData.FaceDirection())];
  const Vec3 p(_position.x, _position.y, _position.z);
  // Along its side the leaf shrinks from 1 to 3/16, in the other two directions it stays 1.
  return Bounds::Around(p + side * (0.5f - THICK / 2), Vec3(1) - glm::abs(side) * (1 - THICK));
}

uint8_t SurroundingBlock::GetDoorColliderType(uint8_t decorId, Direction faceDirection) {
  // The sides of doors that face South, East, North, West: closed, then open with the hinge on either side.
  static constexpr uint8_t TYPES[3][4] = {{0, 3, 2, 1}, {3, 2, 1, 0}, {1, 0, 3, 2}};
  if (faceDirection > Direction::West) return 0;
  // Bit 4 means open. Bit 2, the hinge, counts only then: facing East, decorId 4 gives 2 and
  // decorId 6 gives 0.
  const int state = decorId & 4 ? (decorId & 2 ? 2 : 1) : 0;
  return TYPES[state][int(faceDirection)];
}

const AABBRaycastResult AABBRaycastResult::None{.Distance = -1};

int AABBRaycastResult::CompareTo(const AABBRaycastResult& other) const {
  if (Distance < other.Distance) return -1;
  if (Distance > other.Distance) return 1;
  // Reached when the distances are equal or one is NaN. NaN sorts before every number and equals
  // itself, which keeps the order consistent.
  return int(Distance == Distance) - int(other.Distance == other.Distance);
}

bool AABBRaycastResult::Equals(const AABBRaycastResult& other) const {
  return Engine::Same(Normal, other.Normal) && Engine::Same(Point, other.Point) && CompareTo(other) == 0 &&
         SurroundingBlock.BlockData() == other.SurroundingBlock.BlockData();
}

}  // namespace Qel::Quarvo
