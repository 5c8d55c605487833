// Finds dropped items by place, so that neither a new stack nor a changed block costs a walk through all of them. Main
// thread.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "kitlo/math/Vector3iD.h"

namespace Qel::Quarvo {

class BlockChangedData;
struct BlockChangedDataItem;
class DropableItem;

class ItemCells {
 public:
  void Add(DropableItem& item);
  void Move(DropableItem& item);  // its position has changed; ignores one that was not added
  void Remove(DropableItem& item);
  // All items in the same cell and the ones around it, the first that came first. Good until the next call.
  const std::vector<DropableItem*>& Around(const DropableItem& item);

 private:
  void Leave(KitloCore::Vector3iD cell, const DropableItem& item);

  struct Entry {
    KitloCore::Vector3iD Cell;
    uint64_t Order;
  };

  std::unordered_multimap<KitloCore::Vector3iD, DropableItem*> _cells;
  std::unordered_map<const DropableItem*, Entry> _entries;
  std::vector<DropableItem*> _found;
  uint64_t _count = 0;
};

// The changed blocks of one batch, by cell.
class ChangedCells {
 public:
  explicit ChangedCells(const BlockChangedData& changes);
  // The changed blocks that can concern the item, in order.
  void Find(DropableItem& item, std::vector<const BlockChangedDataItem*>& found) const;

 private:
  struct Change {
    uint64_t Cell;
    const BlockChangedDataItem* Item;
  };
  void Add(DimensionType dimension, Vector3i cell, std::vector<const BlockChangedDataItem*>& found) const;

  std::vector<Change> _changes;  // sorted by cell, then in the order of the changes
};

}  // namespace Qel::Quarvo
