// How the world of one room differs from the land or map that every game makes by itself: blocks, the contents of
// chests and signs, and what lies about. Cells that are again as they were stay in it, because somebody may have been
// away in between. One thread at a time.
#pragma once

#include <cstddef>
#include <filesystem>
#include <fstream>
#include <future>
#include <memory>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "kitlo/math/Vector3iD.h"
#include "kitlo/messages/WorldMessages.h"

namespace Qel::Tools {

class RoundsWorld {
 public:
  static constexpr uint8_t VERSION = 5;            // of the rounds' protocol
  static constexpr size_t MOST_CELLS = 4'000'000;  // the most cells that may differ
  // Limits for what signs and chests hold, in bytes: for one of them, for all in a column, for all in the world.
  // Players can write sixty letters, and games draw them all. Each sign and chest counts at least LEAST_CONTENTS, which
  // a chest full of enchanted things takes. So one that stands can always be changed, also when the land around it is
  // full.
  static constexpr size_t LARGEST_SIGN = 300, LEAST_CONTENTS = 1 << 10, LARGEST_CHEST = 4 << 10;
  static constexpr size_t MOST_IN_COLUMN = 512 << 10, MOST_IN_WORLD = 32 << 20;

  static KitloCore::Chunk2i ColumnOf(KitloCore::Vector3i place, KitloCore::DimensionType dimension) {
    return {place.x & ~15, place.z & ~15, dimension};
  }
  static bool IsPlace(KitloCore::Vector3i place, KitloCore::DimensionType dimension);

  // Sets a block; false when it is refused. Then Word tells the sender which block is there.
  bool Set(const KitloCore::SetBlockMessage& change);
  // The server's own message about a cell; nothing when it knows neither the block nor what the sender says it was.
  std::optional<KitloCore::SetBlockMessage> Word(const KitloCore::SetBlockMessage& change) const;

  // Changes a chest; false when the items are not there, something else lies in that slot, or they are too much.
  bool Apply(const KitloCore::UpdateChestMessage& change);
  // The message with all that a chest holds; nothing when there is none.
  std::optional<KitloCore::UpdateChestMessage> Refill(KitloCore::Vector3i place,
                                                      KitloCore::DimensionType dimension) const;
  // A chest of the map itself, before anybody has changed anything there.
  void AddChest(KitloCore::Vector3i place);

  bool Drop(const KitloCore::DropItemMessage& item);                            // false: it lies there already
  std::optional<KitloCore::DropItemMessage> Take(const KitloCore::Guid& guid);  // nothing: somebody was faster
  bool Lies(const KitloCore::Guid& guid) const { return _lying.contains(guid); }
  int CountOf(const KitloCore::Guid& guid) const;  // pieces of a lying item
  size_t LyingCount() const { return _lying.size(); }

  KitloCore::ChunkDiffMessage Diff(const KitloCore::Chunk2i& column, bool withOlder = true) const;

  // Saves these differences in a file, which takes the place of the old one when it is whole and on the disk. A large
  // world takes seconds, and may change between two columns. Throws std::runtime_error.
  class Saving {
   public:
    Saving(const RoundsWorld& world, std::filesystem::path file);
    ~Saving();
    bool Continue();         // writes a column, or waits for the disk; false when the file is in its place
    bool IsWaiting() const;  // all is written, and another thread forces it onto the disk

   private:
    const RoundsWorld& _world;
    const std::filesystem::path _file, _part;
    std::ofstream _out;
    std::vector<KitloCore::Chunk2i> _columns;  // that are not written yet
    std::future<bool> _sync;
  };
  void Save(const std::filesystem::path& file) const;  // all at once
  // Reads a file; nothing when there is none. One that cannot be read whole is set aside under another name, and the
  // next Save writes what could be read. Throws std::runtime_error when it cannot be set aside.
  void Load(const std::filesystem::path& file);
  bool IsChanged = false;  // since the last Save or Load

  // With its differences this world began, and others may have, too. Only what has changed since then is saved here.
  std::shared_ptr<const RoundsWorld> Older;
  static std::shared_ptr<const RoundsWorld> LoadOlder(const std::filesystem::path& file);  // never renames the file

  size_t ContentsSize() const { return _contents; }  // of all signs and chests, as the limits count them
  bool IsFull = false;                               // whoever builds now may add no contents

 private:
  struct Column {
    std::unordered_map<KitloCore::Vector3i, KitloCore::MinigameBlock> Blocks;  // with what chests and signs hold
    KitloCore::DroppedItems Items;
    size_t Contents = 0;  // bytes, as the limits count them
  };

  // Writes a cell; false when what it holds is too much.
  bool Write(KitloCore::Vector3i place, KitloCore::DimensionType dimension, KitloCore::MinigameBlock block);
  bool Read(const std::filesystem::path& file);  // false: some of it cannot be read
  const KitloCore::MinigameBlock* Find(KitloCore::Vector3i place, KitloCore::DimensionType dimension) const;

  std::unordered_map<KitloCore::Chunk2i, Column> _columns;
  std::unordered_map<KitloCore::Guid, KitloCore::Chunk2i> _lying;  // the column of each lying item
  size_t _cells = 0, _contents = 0;                                // the latter: bytes in all columns
  bool _isLoading = false;
};

}  // namespace Qel::Tools
