/*
 * Merges the changes of a batch by column and place. The shorter overloads end in the one that
 * takes a finished item, which searches the columns one by one and finds the place by scanning the
 * list or through a map. Maps and columns share their indexes, so columns may only be appended.
 */
#include "world/EvolvedBlocks.h"

#include <algorithm>

#include "world/BlockDataPosition.h"
#include "world/Chunk.h"

namespace Qel::Quarvo {

void EvolvedBlocks::AddUpdatedBlock(const BlockChangedDataItem& change) {
  if (!change.Chunk) return;
  const Chunk2i& corner = change.Chunk->WorldPos();
  auto column = std::ranges::find(_columns, corner, &Column::WorldPos);
  if (column == _columns.end()) {
    _columns.push_back({.WorldPos = corner, .Changes = change});
    return;
  }

  BlockChangedData& changes = column->Changes;
  int known;
  if (changes.Count() < SEARCHED) {
    known = changes.IndexOf(change.WorldBlockPos);
  } else {
    _places.resize(_columns.size());
    std::unordered_map<Vector3i, int>& places = _places[size_t(column - _columns.begin())];
    // Filled once, when the list has reached 16: its entries go in as 0 to 15, and the next new
    // place gets 16, the index at which it is then added.
    if (places.empty())
      for (int i = 0; i < changes.Count(); ++i) places.emplace(changes[i].WorldBlockPos, i);
    auto [place, isNew] = places.try_emplace(change.WorldBlockPos, changes.Count());
    known = isNew ? -1 : place->second;
  }
  if (known < 0) return changes.Add(change);
  // A record-only change leaves a known place as it is. A real one replaces only the new block: A
  // to B, then B to C, leaves A to C.
  if (change.RecordOnly) return;
  changes[known].NewData = change.NewData;
  changes[known].RecordOnly = false;
}

void EvolvedBlocks::AddUpdatedBlock(Chunk& chunk, Vector3i worldPos, BlockData oldBlock, BlockData newBlock) {
  AddUpdatedBlock(BlockChangedDataItem(&chunk, worldPos, oldBlock, newBlock));
}

void EvolvedBlocks::AddUpdatedBlock(Chunk& chunk, Vector3i worldPos, BlockData newBlock) {
  AddUpdatedBlock(chunk, worldPos, chunk.GetBlock(worldPos - chunk.WorldPos().Pos), newBlock);
}

const BlockChangedData* EvolvedBlocks::Blocks(const Chunk2i& worldPos) const {
  auto column = std::ranges::find(_columns, worldPos, &Column::WorldPos);
  return column == _columns.end() ? nullptr : &column->Changes;
}

void UpdatedBlocks::Add(const BlockDataPosition& place, BlockData oldData, BlockData newData) {
  Data.Add(BlockChangedDataItem(place, oldData, newData));
}

void UpdatedBlocks::Remove(ItemId newBlock) {
  for (int i = 0; i < Data.Count(); ++i)
    if (Data[i].NewData.ItemId() == newBlock) return Data.RemoveAt(i);
}

}  // namespace Qel::Quarvo
