/*
 * Finds dropped items and changed blocks by the cell that a position rounds to. ItemCells files an
 * item under its cell and remembers that cell, so that a moved item can still be taken out of the
 * old one; whoever moves an item must call Move afterwards. ChangedCells packs the cell of each
 * change into a number, sorts once and answers Find by binary search. It keeps pointers into the
 * batch, which must outlive it.
 */
#include "entities/drops/ItemCells.h"

#include <algorithm>

#include "entities/drops/DropableItem.h"
#include "helpers/values/VectorExtension.h"
#include "world/BlockChangedData.h"

namespace Qel::Quarvo {

using KitloCore::Vector3iD;

namespace {

Vector3iD CellOf(const DropableItem& item) { return {RoundToV3i(item.ItemPosition), item.Dimension}; }

// From the top: 2 bits of dimension, 27 of x, 27 of z, 8 of y. The masks make negative x and z
// fit: x = -1 becomes 27 ones. Keys are distinct only for y from 0 to 255.
uint64_t KeyOf(DimensionType dimension, Vector3i cell) {
  constexpr uint64_t SIDE = (1 << 27) - 1, HIGH = 255;
  return (uint64_t(uint32_t(dimension)) & 3) << 62 | (uint64_t(uint32_t(cell.x)) & SIDE) << 35 |
         (uint64_t(uint32_t(cell.z)) & SIDE) << 8 | (uint64_t(uint32_t(cell.y)) & HIGH);
}

}  // namespace

void ItemCells::Add(DropableItem& item) {
  const Vector3iD cell = CellOf(item);
  // A second Add of the same item changes neither its cell nor its place in the order.
  if (_entries.try_emplace(&item, Entry{cell, _count}).second) _cells.emplace(cell, &item), ++_count;
}

void ItemCells::Move(DropableItem& item) {
  const auto entry = _entries.find(&item);
  const Vector3iD cell = CellOf(item);
  if (entry == _entries.end() || entry->second.Cell == cell) return;
  // The position has already changed, so only the entry still knows the old cell.
  Leave(std::exchange(entry->second.Cell, cell), item);
  _cells.emplace(cell, &item);
}

void ItemCells::Remove(DropableItem& item) {
  const auto entry = _entries.find(&item);
  if (entry == _entries.end()) return;
  Leave(entry->second.Cell, item);
  _entries.erase(entry);
}

void ItemCells::Leave(Vector3iD cell, const DropableItem& item) {
  const auto [first, last] = _cells.equal_range(cell);
  const auto at = std::find_if(first, last, [&](const auto& one) { return one.second == &item; });
  if (at != last) _cells.erase(at);
}

const std::vector<DropableItem*>& ItemCells::Around(const DropableItem& item) {
  _found.clear();
  const Vector3iD cell = CellOf(item);
  for (int x = -1; x <= 1; ++x)
    for (int y = -1; y <= 1; ++y)
      for (int z = -1; z <= 1; ++z) {
        const auto [first, last] = _cells.equal_range(Vector3iD(cell.Pos + Vector3i(x, y, z), cell.Dim));
        for (auto at = first; at != last; ++at) _found.push_back(at->second);
      }
  // The map has no useful order; this restores the order of Add. The item itself is included if it
  // was added.
  std::ranges::sort(_found, {}, [this](const DropableItem* other) { return _entries.at(other).Order; });
  return _found;
}

// --- Changed blocks

ChangedCells::ChangedCells(const BlockChangedData& changes) {
  _changes.reserve(size_t(changes.Count()));
  for (const BlockChangedDataItem& change : changes)
    _changes.push_back({KeyOf(change.Dimension, change.WorldBlockPos), &change});
  std::ranges::sort(_changes, {}, [](const Change& change) { return std::pair(change.Cell, change.Item); });
}

void ChangedCells::Add(DimensionType dimension, Vector3i cell, std::vector<const BlockChangedDataItem*>& found) const {
  const uint64_t key = KeyOf(dimension, cell);
  for (auto at = std::ranges::lower_bound(_changes, key, {}, &Change::Cell); at != _changes.end() && at->Cell == key;
       ++at)
    found.push_back(at->Item);
}

void ChangedCells::Find(DropableItem& item, std::vector<const BlockChangedDataItem*>& found) const {
  found.clear();
  const Vector3i cell = RoundToV3i(item.ItemPosition);
  Add(item.Dimension, cell, found);
  Add(item.Dimension, cell + Vector3i::Down, found);
  if (DropableItem::ProjectileCanStuckInBlock(item.ItemId) && !item.OnGround) {  // also the block that holds an arrow
    const Vector3i anchor = item.ArrowAnchor();
    for (const Vector3i& step : Vector3i::Directions6)
      if (step != Vector3i::Down) Add(item.Dimension, cell + step, found);
    // Distances 0 and 1 were searched above and would be listed twice. An anchor at (1, 1, 0) from
    // the cell has distance 2 and needs its own search.
    if ((anchor - cell).manhattan() > 1) Add(item.Dimension, anchor, found);
  }
  if (found.size() > 1) std::ranges::sort(found);
}

}  // namespace Qel::Quarvo
