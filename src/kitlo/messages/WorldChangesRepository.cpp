/*
 * Keeps the changed blocks and the dropped items of a world, grouped by column of 16 by 16 blocks
 * and dimension. Blocks are found through the key of their position, while items are looked up by
 * id alone and so need a walk through the columns. Each public method of the repository holds
 * _lockObj throughout and calls none of the others, because a std::mutex cannot be locked twice by
 * one thread.
 */
#include "kitlo/messages/WorldChangesRepository.h"

#include <stdexcept>

#include "kitlo/Utils.h"

namespace Qel::KitloCore {

namespace {

ComplexFilter KeyOf(Vector3i position, DimensionType dimension) {
  return {static_cast<float>(position.x), static_cast<float>(position.z), static_cast<uint8_t>(dimension)};
}

// A server may name any place: beyond the end of the numbers it wraps.
int32_t CornerOf(float coordinate) { return MathHelper::WrapMul(MathHelper::Floor(coordinate * 0.0625f), 16); }

}  // namespace

// Both coordinates go down to a multiple of 16: x = 35 gives 32 and z = -5 gives -16, since Floor
// rounds towards minus infinity. Every place in a column thus gets the same key.
ComplexFilter::ComplexFilter(float x, float z, uint8_t dimension)
    : _filter(MakeLong(CornerOf(x), CornerOf(z))), _dimension(dimension) {}

int32_t ComplexFilter::GetHashCode() const {
  auto [high, low] = LongToDoubleInt(_filter);
  return MathHelper::WrapMul(low ^ high, 397) ^ _dimension;
}

void WorldChangesRepository::Update(DimensionType dimension, ChangedBlocks blocks, DroppedItems items) {
  // Without a block or an item the column is unknown, so an empty update clears nothing.
  if (blocks.empty() && items.empty()) return;
  // The key must be taken before the move below empties the maps. One position stands for all, so
  // the caller passes blocks and items of a single column.
  ComplexFilter key = KeyOf(blocks.empty() ? items.begin()->second.first : blocks.begin()->first, dimension);
  std::lock_guard lock(_lockObj);
  _changes[key] = {std::move(blocks), std::move(items)};
}

void WorldChangesRepository::SetBlock(Vector3i worldPos, std::optional<MinigameBlock> reference,
                                      const MinigameBlock& current, DimensionType dimension) {
  std::lock_guard lock(_lockObj);
  ChangedBlocks& blocks = _changes[KeyOf(worldPos, dimension)].Blocks;
  auto [entry, isNew] = blocks.try_emplace(worldPos);
  BlockState& state = entry->second;
  // Only the first change stores the reference; later calls leave it alone, whatever they pass.
  if (isNew) {
    state = {std::move(reference), current};
    return;
  }
  // A block with BlockData replaces the current one as a whole. One with only TileEntityData
  // changes just that part and keeps the block.
  if (current.BlockData) state.CurrentBlock = current;
  if (current.TileEntityData) state.CurrentBlock.TileEntityData = current.TileEntityData;
  // Without a reference the two are never equal, so such an entry stays. The erase must come last,
  // since state refers into the entry.
  if (state.ReferenceBlock == state.CurrentBlock) blocks.erase(entry);
}

bool WorldChangesRepository::ContainsBlock(Vector3i worldPos, DimensionType dimension, MinigameBlock* block) const {
  std::lock_guard lock(_lockObj);
  auto changes = _changes.find(KeyOf(worldPos, dimension));
  if (changes == _changes.end()) return false;
  auto found = changes->second.Blocks.find(worldPos);
  if (found == changes->second.Blocks.end()) return false;
  if (block) *block = found->second.CurrentBlock;
  return true;
}

void WorldChangesRepository::AddDrop(Vector3i worldPos, const Guid& id, MinigameItem drop,
                                     const ComplexFilter& filter) {
  std::lock_guard lock(_lockObj);
  // Only the column of the filter is checked for the id. If it is there, the old stack stays as it
  // was.
  if (!_changes[filter].Items.try_emplace(id, worldPos, std::move(drop)).second) {
    throw std::invalid_argument("the item " + id.ToString() + " lies there already");
  }
}

bool WorldChangesRepository::RemoveDrop(const Guid& id) {
  std::lock_guard lock(_lockObj);
  for (auto& [key, changes] : _changes) {
    if (changes.Items.erase(id) > 0) return true;
  }
  return false;
}

bool WorldChangesRepository::TryGetItem(const Guid& id, DroppedItem& item) const {
  std::lock_guard lock(_lockObj);
  for (const auto& [key, changes] : _changes) {
    if (auto found = changes.Items.find(id); found != changes.Items.end()) {
      item = found->second;
      return true;
    }
  }
  // Clears what the caller had in item, so that a miss does not look like an earlier find.
  item = {};
  return false;
}

}  // namespace Qel::KitloCore
