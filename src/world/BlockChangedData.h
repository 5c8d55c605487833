// Changes of blocks, as they are announced. They are told late in the frame: take the block now in the world for the
// new one, and never write back what stands here.
#pragma once

#include <string>
#include <vector>

#include "kitlo/math/Chunk2i.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class Chunk;
struct BlockDataPosition;

struct BlockChangedDataItem {
  Quarvo::Chunk* Chunk = nullptr;  // the column now at that place; good for the call
  Vector3i WorldBlockPos;
  BlockData OldData, NewData;
  DimensionType Dimension = DimensionType::Upper;
  bool IsEmpty = false;     // no change at all; no part of equality
  bool RecordOnly = false;  // only announces the change: other code writes the block

  BlockChangedDataItem() = default;
  BlockChangedDataItem(Quarvo::Chunk* chunk, Vector3i worldBlockPos, BlockData oldData, BlockData newData);
  BlockChangedDataItem(const BlockDataPosition& place, BlockData oldData, BlockData newData);
  BlockChangedDataItem(const BlockDataPosition& place, BlockData newData);  // the old block is the one there now
  static BlockChangedDataItem Empty();

  bool operator==(const BlockChangedDataItem& other) const {
    return Chunk == other.Chunk && WorldBlockPos == other.WorldBlockPos && OldData == other.OldData &&
           NewData == other.NewData;
  }
  std::string ToString() const;
};

// A list of changes. The common single change needs no allocation.
class BlockChangedData {
 public:
  BlockChangedData() = default;
  BlockChangedData(const BlockChangedDataItem& item) : _one(item), _count(1) {}
  explicit BlockChangedData(std::vector<BlockChangedDataItem> items);

  bool IsFromElsewhere = false;  // another device did it, computes what follows, and sends that, too

  int Count() const { return _count; }
  const BlockChangedDataItem& operator[](int index) const { return begin()[index]; }
  BlockChangedDataItem& operator[](int index) { return const_cast<BlockChangedDataItem&>(begin()[index]); }
  const BlockChangedDataItem* begin() const { return _count > 1 ? _many.data() : &_one; }
  const BlockChangedDataItem* end() const { return begin() + _count; }

  void Add(const BlockChangedDataItem& item);
  void RemoveAt(int index);
  int IndexOf(Vector3i worldPos) const;  // of the first change at that place, or -1

 private:
  BlockChangedDataItem _one;
  std::vector<BlockChangedDataItem> _many;  // all of them, from the second on
  int _count = 0;
};

}  // namespace Qel::Quarvo

template <>
struct std::hash<Qel::Quarvo::BlockChangedDataItem> {
  size_t operator()(const Qel::Quarvo::BlockChangedDataItem& item) const {
    return std::hash<Qel::KitloCore::Vector3i>()(item.WorldBlockPos);
  }
};
