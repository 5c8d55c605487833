/*
 * Describes single block changes and keeps lists of them. A list of one lives in _one, and _many
 * takes over from two on, so _count decides which of them is valid.
 */
#include "world/BlockChangedData.h"

#include "world/BlockDataPosition.h"
#include "world/Chunk.h"

namespace Qel::Quarvo {

BlockChangedDataItem::BlockChangedDataItem(Quarvo::Chunk* chunk, Vector3i worldBlockPos, BlockData oldData,
                                           BlockData newData)
    : Chunk(chunk), WorldBlockPos(worldBlockPos), OldData(oldData), NewData(newData) {
  // A null chunk is accepted and leaves Dimension at its initial value.
  if (chunk) Dimension = chunk->WorldPos().Dimension;
}

BlockChangedDataItem::BlockChangedDataItem(const BlockDataPosition& place, BlockData oldData, BlockData newData)
    : BlockChangedDataItem(place.Chunk, place.WorldPos, oldData, newData) {}

BlockChangedDataItem::BlockChangedDataItem(const BlockDataPosition& place, BlockData newData)
    : BlockChangedDataItem(place, place.BlockData(), newData) {}

BlockChangedDataItem BlockChangedDataItem::Empty() {
  BlockChangedDataItem item;
  item.IsEmpty = true;
  return item;
}

std::string BlockChangedDataItem::ToString() const {
  return "{ Chunk: " + (Chunk ? Chunk->ToString() : "null") + ", WorldBlockPos: " + WorldBlockPos.ToString() +
         ", OldData: " + OldData.ToString() + ", NewData: " + NewData.ToString() + " }";
}

BlockChangedData::BlockChangedData(std::vector<BlockChangedDataItem> items) : _count(int(items.size())) {
  if (_count == 1) _one = items[0];
  if (_count > 1) _many = std::move(items);
}

void BlockChangedData::Add(const BlockChangedDataItem& item) {
  if (_count == 0) _one = item;
  // The second change moves the first into _many before joining it. The assign also discards what
  // RemoveAt may have left there.
  if (_count == 1) _many.assign(1, _one);
  if (_count > 0) _many.push_back(item);
  ++_count;
}

void BlockChangedData::RemoveAt(int index) {
  // Ignoring bad indices lets the -1 of IndexOf be passed straight in.
  if (index < 0 || index >= _count) return;
  if (_count > 1) _many.erase(_many.begin() + index);
  // Dropping from two to one brings the remaining change back to _one.
  if (--_count == 1) _one = _many[0];
}

int BlockChangedData::IndexOf(Vector3i worldPos) const {
  for (int i = 0; i < _count; ++i)
    if ((*this)[i].WorldBlockPos == worldPos) return i;
  return -1;
}

}  // namespace Qel::Quarvo
