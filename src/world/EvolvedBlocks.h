// The block changes of one action, gathered before they are written together: every chunklet is then drawn once, and
// every column announced once. Made where it is needed, filled, handed to IWorld::UpdateBlockWithRender, dropped.
#pragma once

#include <unordered_map>
#include <vector>

#include "kitlo/math/Chunk2i.h"
#include "world/BlockChangedData.h"

namespace Qel::Quarvo {

class EvolvedBlocks {
 public:
  struct Column {
    Chunk2i WorldPos;
    BlockChangedData Changes;  // each place once
  };

  bool Success = false;  // the batch is to be applied; IWorld::AddUpdatedBlock sets it

  // A place that changes twice goes from its first old block to its last new one. Changes without a column are ignored.
  void AddUpdatedBlock(const BlockChangedDataItem& change);
  void AddUpdatedBlock(Chunk& chunk, Vector3i worldPos, BlockData oldBlock, BlockData newBlock);
  void AddUpdatedBlock(Chunk& chunk, Vector3i worldPos, BlockData newBlock);  // the old block is the one there now

  const std::vector<Column>& Chunks() const { return _columns; }  // in the order in which they were first touched
  const BlockChangedData* Blocks(const Chunk2i& worldPos) const;
  bool IsEmpty() const { return _columns.empty(); }

 private:
  static constexpr int SEARCHED = 16;  // up to so many places of a column are searched one by one

  std::vector<Column> _columns;
  std::vector<std::unordered_map<Vector3i, int>> _places;  // of larger columns
};

// A plain list of changes.
class UpdatedBlocks {
 public:
  void Add(const BlockDataPosition& place, BlockData oldData, BlockData newData);
  void Remove(ItemId newBlock);  // the first change to such a block

  const BlockChangedDataItem* begin() const { return Data.begin(); }
  const BlockChangedDataItem* end() const { return Data.end(); }

  BlockChangedData Data;
};

}  // namespace Qel::Quarvo
