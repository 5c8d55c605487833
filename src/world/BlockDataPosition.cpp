/*
 * Reads, writes and steps through the column pointer that a position carries. Writes go to the
 * column first, and the column's world hears of them afterwards if the caller wants that. The
 * named steps swap the pointer for that of the neighbouring column at a border; Shift by a vector
 * asks the world once it leaves the column. A position without a column reads as air, ignores
 * writes and steps to the empty position.
 */
#include "world/BlockDataPosition.h"

#include "world/BlockChangedData.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

Quarvo::BlockData BlockDataPosition::BlockData() const {
  return Chunk ? Chunk->GetBlock(InChunkPos) : BlockDatas::AirBlock;
}

void BlockDataPosition::SetBlockData(Quarvo::BlockData block) const {
  if (Chunk) Chunk->SetBlock(InChunkPos, block, false);
}

Quarvo::BlockData BlockDataPosition::SetBlock(Quarvo::BlockData block, bool blockChangeRequiered, bool riseEvent,
                                              bool justDirtyFlag) const {
  if (!Chunk) return BlockDatas::AirBlock;
  // Must be read before the write: the event and the caller both need the block that stood here.
  const Quarvo::BlockData old = BlockData();
  Chunk->SetBlock(InChunkPos, block, blockChangeRequiered, justDirtyFlag);
  if (riseEvent) {
    const BlockChangedDataItem change(*this, old, block);
    Chunk->World().RiseOnBlockChanged(change, true, true);
    // Only the new block counts: stone put into flowing water raises just the general event.
    if (block.ItemId() == ItemId::Flowing_Water || block.ItemId() == ItemId::Flowing_Lava)
      Chunk->World().RiseOnLiquidBlockChanged(change);
  }
  return old;
}

namespace {

// The place one step to the side; `inner` is the local coordinate that moves.
BlockDataPosition Beside(BlockDataPosition place, Vector3i step, int32_t Vector3i::*inner, Chunk* neighbour) {
  // So a second step after the column was lost gives up WorldPos, too.
  if (!place.Chunk) return {};
  place.WorldPos += step;
  place.InChunkPos += step;
  // One test for both ends, as -1 and 16 both have bits above the lowest four. The mask then wraps
  // -1 to 15 and 16 to 0, which is right only for steps of one block.
  if (place.InChunkPos.*inner & ~15) {
    place.InChunkPos.*inner &= 15;
    place.Chunk = neighbour;
  }
  return place;
}

BlockDataPosition Vertical(BlockDataPosition place, int step) {
  place.WorldPos.y += step;
  place.InChunkPos.y += step;
  // -1 and 128 both fail here; heights run from 0 to 127.
  return place.InChunkPos.y & ~127 ? BlockDataPosition() : place;
}

template <size_t N>
std::array<BlockDataPosition, N> Around(const BlockDataPosition& place, const Vector3i (&steps)[N]) {
  std::array<BlockDataPosition, N> around;
  for (size_t i = 0; i < N; ++i) around[i] = place.Shift(steps[i]);
  return around;
}

}  // namespace

BlockDataPosition BlockDataPosition::Up() const { return Vertical(*this, 1); }
BlockDataPosition BlockDataPosition::Down() const { return Vertical(*this, -1); }
BlockDataPosition BlockDataPosition::East() const {
  return Beside(*this, Vector3i::Right, &Vector3i::x, Chunk ? Chunk->RightNeighbor() : nullptr);
}
BlockDataPosition BlockDataPosition::West() const {
  return Beside(*this, Vector3i::Left, &Vector3i::x, Chunk ? Chunk->LeftNeighbor() : nullptr);
}
BlockDataPosition BlockDataPosition::North() const {
  return Beside(*this, Vector3i::Forward, &Vector3i::z, Chunk ? Chunk->ForwardNeighbor() : nullptr);
}
BlockDataPosition BlockDataPosition::South() const {
  return Beside(*this, Vector3i::Back, &Vector3i::z, Chunk ? Chunk->BackNeighbor() : nullptr);
}

BlockDataPosition BlockDataPosition::Shift(Vector3i diff) const {
  const Vector3i local = InChunkPos + diff;
  if (!Chunk || local.y & ~127) return {};
  if (Quarvo::Chunk::IsInRange(local)) return {WorldPos + diff, Chunk, local};
  // For example, local x 14 shifted by 3 is 17, so the column is looked up from the world
  // position.
  return Chunk->World().GetBlockDataPosition(Chunk->WorldPos().Dimension, WorldPos + diff);
}

BlockDataPosition BlockDataPosition::Shift(Direction diff) const {
  switch (diff) {
    case Direction::South:
      return South();
    case Direction::East:
      return East();
    case Direction::North:
      return North();
    case Direction::West:
      return West();
    case Direction::Up:
      return Up();
    case Direction::Down:
      return Down();
    default:
      return {};
  }
}

// The arrays keep the order of the step tables and are always full, so check Chunk in each entry.
std::array<BlockDataPosition, 4> BlockDataPosition::Neighbors4() const { return Around(*this, Vector3i::Directions4); }
std::array<BlockDataPosition, 6> BlockDataPosition::Neighbors6() const { return Around(*this, Vector3i::Directions6); }
std::array<BlockDataPosition, 26> BlockDataPosition::Neighbors27() const {
  return Around(*this, Vector3i::Directions27);
}

// `datas` must be at least as long as `positions`, which sets the length; further entries are
// ignored.
std::vector<BlockInfo> BlockInfo::Zip(std::span<const Vector3i> positions, std::span<const Quarvo::BlockData> datas) {
  std::vector<BlockInfo> blocks;
  blocks.reserve(positions.size());
  for (size_t i = 0; i < positions.size(); ++i) blocks.push_back({positions[i], datas[i]});
  return blocks;
}

}  // namespace Qel::Quarvo
