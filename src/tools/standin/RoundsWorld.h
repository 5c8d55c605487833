// How the world of one room differs from the land or map that every game makes by itself: blocks, the contents of
// chests and signs, and what lies about. Cells that are again as they were stay in it, because somebody may have been
// away in between. One thread at a time.
#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <optional>
#include <unordered_map>
#include <vector>

#include "kitlo/math/Vector3iD.h"
#include "kitlo/messages/WorldMessages.h"

namespace Qel::Tools {

class RoundsWorld {
 public:
  static constexpr uint8_t VERSION = 5;            // of the rounds' protocol
  static constexpr size_t MOST_CELLS = 4'000'000;  // the most cells that may differ

  static KitloCore::Chunk2i ColumnOf(KitloCore::Vector3i place, KitloCore::DimensionType dimension) {
    return {place.x & ~15, place.z & ~15, dimension};
  }
  static bool IsPlace(KitloCore::Vector3i place, KitloCore::DimensionType dimension);

  // Sets a block; false when it is refused. Then Word tells the sender which block is there.
  bool Set(const KitloCore::SetBlockMessage& change);
  // The server's own message about a cell; nothing when it knows neither the block nor what the sender says it was.
  std::optional<KitloCore::SetBlockMessage> Word(const KitloCore::SetBlockMessage& change) const;

  // Changes a chest; false when the items are not there, or something else lies in that slot.
  bool Apply(const KitloCore::UpdateChestMessage& change);
  std::optional<KitloCore::UpdateChestMessage> Refill(KitloCore::Vector3i place,
                                                      KitloCore::DimensionType dimension) const;
  // A chest of the map itself, before anybody has changed anything there.
  void AddChest(KitloCore::Vector3i place) { _columns[ColumnOf(place, KitloCore::DimensionType::Upper)].Chests[place]; }
  // Puts items into a chest; nothing when it has been broken.
  std::optional<KitloCore::UpdateChestMessage> Fill(KitloCore::Vector3i place,
                                                    std::vector<KitloCore::MinigameItem> items);

  bool Drop(const KitloCore::DropItemMessage& item);                            // false: it lies there already
  std::optional<KitloCore::DropItemMessage> Take(const KitloCore::Guid& guid);  // nothing: somebody was faster
  bool Lies(const KitloCore::Guid& guid) const { return _lying.contains(guid); }
  int CountOf(const KitloCore::Guid& guid) const;  // pieces of a lying item
  size_t LyingCount() const { return _lying.size(); }

  KitloCore::ChunkDiffMessage Diff(const KitloCore::Chunk2i& column) const;

  // Saves these differences in a file, and loads them. A new file takes the place of the old one when it is whole.
  void Save(const std::filesystem::path& file) const;  // throws std::runtime_error
  void Load(const std::filesystem::path& file);        // nothing when there is none; what stands before a fault is kept
  bool IsChanged = false;                              // since the last Save or Load

 private:
  using Contents = std::map<int, KitloCore::MinigameItem>;  // by slot
  struct Column {
    std::unordered_map<KitloCore::Vector3i, KitloCore::MinigameBlock> Blocks;
    std::unordered_map<KitloCore::Vector3i, Contents> Chests;
    KitloCore::DroppedItems Items;
  };

  const Column* Find(KitloCore::Vector3i place, KitloCore::DimensionType dimension) const;

  std::unordered_map<KitloCore::Chunk2i, Column> _columns;
  std::unordered_map<KitloCore::Guid, KitloCore::Chunk2i> _lying;  // the column of each lying item
  size_t _cells = 0;
};

}  // namespace Qel::Tools
