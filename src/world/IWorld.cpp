/*
 * Builds the shared part of the world on virtual calls such as GetChunk, GetBlock and
 * GetBlockDataPosition. The forms of AddUpdatedBlock only fill a batch and mark it as to be
 * applied; the blocks are written when UpdateBlockWithRender gets that batch, as in Apply. The
 * last two methods judge where an entity may stand.
 */
#include "world/IWorld.h"

#include <algorithm>
#include <cmath>

#include "blocks/BlockTraitsTable.h"
#include "native/BlockDatas.h"
#include "world/AABBRaycastResult.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"

namespace Qel::Quarvo {

std::vector<Chunk2i> IWorld::GetAllChunksPos() const {
  std::vector<Chunk2i> places;
  for (const Chunk* chunk : GetAllChunks()) places.push_back(chunk->WorldPos());
  return places;
}

std::array<BlockDataPosition, 4> IWorld::GetBlocksAroundCurrent(DimensionType dimension, Vector3i p) const {
  auto at = [&](Vector3i step) { return GetBlockDataPosition(dimension, p + step); };
  return {at(Vector3i::Right), at(Vector3i::Left), at(Vector3i::Back), at(Vector3i::Forward)};
}

std::array<BlockDataPosition, 6> IWorld::GetBlocksAroundCurrentIncludingY(DimensionType dimension, Vector3i p) const {
  const std::array<BlockDataPosition, 4> sides = GetBlocksAroundCurrent(dimension, p);
  return {sides[0],
          sides[1],
          sides[2],
          sides[3],
          GetBlockDataPosition(dimension, p + Vector3i::Up),
          GetBlockDataPosition(dimension, p + Vector3i::Down)};
}

void IWorld::GetNeighborsBlocksAroundCurrent(std::vector<BlockDataPosition>& blocks, DimensionType dimension,
                                             Vector3i worldPos, Vector3i radius) const {
  blocks.clear();
  // With the place itself unloaded the list stays empty, even if part of the box lies in a loaded
  // column. A radius of 1 on each axis gives at most 26 places.
  if (!GetChunk(dimension, worldPos)) return;
  for (int x = -radius.x; x <= radius.x; ++x)
    for (int y = -radius.y; y <= radius.y; ++y)
      for (int z = -radius.z; z <= radius.z; ++z) {
        const Vector3i step(x, y, z);
        if (step == Vector3i::Zero) continue;
        const BlockDataPosition place = GetBlockDataPosition(dimension, worldPos + step);
        if (place.Chunk) blocks.push_back(place);
      }
}

ItemId IWorld::GetBlockId(const AABBRaycastResult& hit) const {
  return Engine::Same(hit.Normal, {0, 0, 0}) ? ItemId::Air : hit.SurroundingBlock.BlockData().ItemId();
}

// Only coordinates within 0.001 of a half are moved: 3.5 with normal 1 gives 4 in front and 3
// inside, with normal -1 the other way round. Normal 0 leaves 3.5 as it is.
float IWorld::MoveWithinBlock(float pos, float norm, bool adjacent) {
  const float rest = std::abs(pos - std::trunc(pos));
  if (std::abs(rest - 0.5f) >= 0.001f) return pos;
  return pos + (adjacent ? norm : -norm) * 0.5f;
}

Vector3i IWorld::GetWorldBlockPos(const AABBRaycastResult& hit, bool adjacent) const {
  return {MoveWithinBlock(hit.Point.x, hit.Normal.x, adjacent), MoveWithinBlock(hit.Point.y, hit.Normal.y, adjacent),
          MoveWithinBlock(hit.Point.z, hit.Normal.z, adjacent)};
}

void IWorld::AddUpdatedBlock(EvolvedBlocks& updated, Chunk& chunk, Vector3i worldPos, BlockData oldData,
                             BlockData newData) {
  updated.Success = true;
  updated.AddUpdatedBlock(chunk, worldPos, oldData, newData);
}

void IWorld::AddUpdatedBlock(EvolvedBlocks& updated, std::span<const BlockDataPosition> positions, BlockData oldData,
                             BlockData newData) {
  for (const BlockDataPosition& place : positions) {
    updated.Success = true;
    updated.AddUpdatedBlock(BlockChangedDataItem(place, oldData, newData));
  }
}

void IWorld::AddUpdatedBlock(EvolvedBlocks& updated, const BlockChangedData& changes) {
  for (const BlockChangedDataItem& change : changes) {
    updated.Success = true;
    updated.AddUpdatedBlock(change);
  }
}

void IWorld::AddUpdatedBlock(EvolvedBlocks& updated, DimensionType dimension, Vector3i worldPos, BlockData oldData,
                             BlockData newData) const {
  // Set even when GetChunk finds nothing and the batch ignores the change, so Success does not
  // prove that the batch holds anything.
  updated.Success = true;
  updated.AddUpdatedBlock(BlockChangedDataItem(GetChunk(dimension, worldPos), worldPos, oldData, newData));
}

void IWorld::AddDestroyedBlock(EvolvedBlocks& updated, DimensionType dimension, Vector3i worldPos) const {
  AddUpdatedBlock(updated, dimension, worldPos, Native::BlockDatas::AirBlock);
}

void IWorld::Apply(const BlockChangedData& changes) {
  EvolvedBlocks batch;
  // Needed for an empty list, which never reaches the loop body that sets it.
  batch.Success = true;
  AddUpdatedBlock(batch, changes);
  UpdateBlockWithRender(batch, true, true);
}

bool IWorld::IsPositionCorrect(DimensionType dimension, Vector3i pos) {
  // An unloaded place counts as correct, so CorrectPosition leaves an entity there at its height
  // unless that is below 0.
  if (!GetChunk(dimension, pos)) return true;
  bool isCollider;
  if (BlockHelper::IsCustomCollider(*this, dimension, pos, isCollider)) return !isCollider;
  return !IsCollider(GetBlock(dimension, pos));
}

bool IWorld::CorrectPosition(DimensionType dimension, Vector3i pos, Vector3i& correctedPos) {
  correctedPos = pos;
  if (pos.y >= 0 && IsPositionCorrect(dimension, pos)) return true;
  // Starts one above the place, or at 0 from below the world: 10 gives 11, -5 gives 0. The scan
  // asks IsCollider alone, not the custom colliders, and may end at SIZE_Y, just above the column.
  int y = std::max(pos.y, -1) + 1;
  while (y < Chunk::SIZE_Y && IsCollider(GetBlock(dimension, {pos.x, y, pos.z}))) ++y;
  correctedPos.y = y;
  return false;
}

}  // namespace Qel::Quarvo
