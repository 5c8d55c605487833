/*
 * Answers which way up stairs, slopes and hits are. Stairs keep it in their additional byte,
 * slopes in the direction of their face.
 */
#include "blocks/Is.h"

#include "blocks/Block.h"
#include "world/AABBRaycastResult.h"

namespace Qel::Quarvo::Is {

namespace {

bool IsSlopeUpsideDown(BlockData b) {
  return b.Block().BlockType() == BlockType::Slope && b.FaceDirection() == Direction::Up;
}

}  // namespace

bool TrapDoorType(BlockData b) { return b.Block().BlockType() == BlockType::TrapDoor; }

bool UpsideDown(BlockData b) { return Stairs(b.ItemId()) ? IsUpStairs(b.AdditionalData()) : IsSlopeUpsideDown(b); }

bool StairsLikeBlockUpsideDown(BlockData b) {
  return Stairs(b.ItemId()) ? b.AdditionalData() > 4 : IsSlopeUpsideDown(b);
}

// Cells are centred on whole coordinates: cell 4 reaches from 3.5 to 4.5, so its upper half starts
// at 4.0.
bool UpperPartOfTheBlock(const AABBRaycastResult& hit, Vector3i worldBlockPos) {
  return hit.Point.y >= float(worldBlockPos.y);
}

}  // namespace Qel::Quarvo::Is
