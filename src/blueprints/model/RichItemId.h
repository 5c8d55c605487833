// The kinds of blocks in a building plan, and how many of each are needed. Plain values; any thread.
#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "kitlo/Guid.h"
#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

struct RichItemId {
  KitloCore::ItemId ItemId = KitloCore::ItemId::Air;
  uint8_t DecorId = 0;

  constexpr RichItemId() = default;
  constexpr RichItemId(KitloCore::ItemId itemId, uint8_t decorId) : ItemId(itemId), DecorId(decorId) {}
  constexpr explicit RichItemId(BlockData block) : RichItemId(block.InnerItemId(), block.DecorId()) {}  // ghosts too

  constexpr auto operator<=>(const RichItemId&) const = default;
  std::string ToString() const;  // "Stone/1"

  static constexpr size_t SIZE = 5;  // bytes in records
  void Serialize(KitloCore::ByteWriter& out) const;
  static RichItemId Deserialize(KitloCore::ByteReader& in);
};

struct BlueprintBlockData {
  Quarvo::RichItemId RichItemId;
  int32_t Count = 0;

  bool operator==(const BlueprintBlockData&) const = default;

  static constexpr size_t SIZE = Quarvo::RichItemId::SIZE + 4;
  void Serialize(KitloCore::ByteWriter& out) const;
  static BlueprintBlockData Deserialize(KitloCore::ByteReader& in);
};

using BlockCounts = std::map<RichItemId, int32_t>;  // kinds without blocks are left out

// How many blocks of a guide are missing.
struct CountBlocksData {
  std::string Name = "Empty", BpId;
  int32_t InitialBlockCount = 0;
  int32_t Count = INT32_MAX;  // all missing blocks
  BlockCounts Blocks;
  bool BuildAll = false;  // the player had all missing blocks filled at once

  bool Completed() const { return Count == 0; }
  bool IsEmpty() const { return Count == INT32_MAX; }  // no such guide
};

// A guide and its box. All zero: none.
struct BlueprintDimensions {
  KitloCore::Guid Guid;
  Vector3i Position, Size;

  bool operator==(const BlueprintDimensions&) const = default;
};

// What a search for ghosts without support has done.
struct CheckVisibiliryStats {
  int32_t ModifiedBlocks = 0;  // ghosts that were hidden
  int32_t QueriedBlocks = 0;
  int32_t MaxDepth = 0;

  void Add(const CheckVisibiliryStats& other);
  std::string ToString() const;
};

// Counts the blocks by kind, without air and ghosts, in the order in which the kinds appear.
std::vector<BlueprintBlockData> Convert(std::span<const BlockData> blocks);
// Turns a block of the world into the one that a player places: a lit furnace becomes a dark one, a bed loses its
// colour. So ghosts, counted kinds and held blocks can be compared. Returns true if no player can place such a block.
bool CorrectBlockData(BlockData& block);

}  // namespace Qel::Quarvo
