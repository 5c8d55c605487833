// How the world of a mini-game differs from the map that every player has: changed blocks, with what the map had
// there, and items that lie about. A block that is back as the map had it is forgotten. Any thread.
#pragma once

#include <mutex>
#include <unordered_map>
#include <utility>

#include "kitlo/Guid.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/messages/MinigameRecords.h"

namespace Qel::KitloCore {

class ComplexFilter {  // the key of a column in a dimension
 public:
  ComplexFilter(float x, float z, uint8_t dimension);

  int64_t Filter() const { return _filter; }  // x of the corner in the high half, z in the low one
  uint8_t Dimension() const { return _dimension; }
  bool operator==(const ComplexFilter&) const = default;
  int32_t GetHashCode() const;

 private:
  int64_t _filter;
  uint8_t _dimension;
};

}  // namespace Qel::KitloCore

template <>
struct std::hash<Qel::KitloCore::ComplexFilter> {
  size_t operator()(const Qel::KitloCore::ComplexFilter& key) const {
    return Qel::KitloCore::MixHash(static_cast<uint64_t>(key.Filter()) + key.Dimension());
  }
};

namespace Qel::KitloCore {

struct BlockState {
  std::optional<MinigameBlock> ReferenceBlock;  // the block in the original map
  MinigameBlock CurrentBlock;
};

using ChangedBlocks = std::unordered_map<Vector3i, BlockState>;
using DroppedItem = std::pair<Vector3i, MinigameItem>;  // with the block where it lies
using DroppedItems = std::unordered_map<Guid, DroppedItem>;

class WorldChangesRepository {
 public:
  // Replaces what is known of the column of the first block, else of the first item.
  void Update(DimensionType dimension, ChangedBlocks blocks, DroppedItems items);
  // The reference counts only for the first change of a position.
  void SetBlock(Vector3i worldPos, std::optional<MinigameBlock> reference, const MinigameBlock& current,
                DimensionType dimension);
  bool ContainsBlock(Vector3i worldPos, DimensionType dimension, MinigameBlock* block = nullptr) const;

  void AddDrop(Vector3i worldPos, const Guid& id, MinigameItem drop, const ComplexFilter& filter);  // a known id throws
  bool RemoveDrop(const Guid& id);
  bool TryGetItem(const Guid& id, DroppedItem& item) const;

 private:
  struct WorldChagesData {
    ChangedBlocks Blocks;
    DroppedItems Items;
  };

  mutable std::mutex _lockObj;
  std::unordered_map<ComplexFilter, WorldChagesData> _changes;
};

}  // namespace Qel::KitloCore
