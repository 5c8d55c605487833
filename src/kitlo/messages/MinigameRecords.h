// Items, blocks, shop offers and results as the mini-game messages carry them. Their bytes depend on the version of
// the message around them.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "kitlo/enums/EnchantmentType.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/enums/MinigameTypes.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::KitloCore {

class MessageReader;
class MessageWriter;

class MinigameItem {  // a stack; fits into an ItemsHolder
 public:
  KitloCore::ItemId ItemId = KitloCore::ItemId::Air;
  uint8_t DecorId = 0;
  uint8_t PotionLvl = 0;
  std::map<EnchantmentType, uint8_t> Enchants;  // with their levels

  int StackCount() const { return _stackCount; }
  void SetStackCount(int count) { _stackCount = count; }
  int MaxStackCount() const { return _maxStackCount; }
  void SetMaxStackCount(int count) { _maxStackCount = count; }
  int BackpackId() const { return _backpackId; }
  void SetBackpackId(int slot) { _backpackId = slot; }

  std::shared_ptr<MinigameItem> Clone() const { return std::make_shared<MinigameItem>(*this); }
  // Every enchantment of this item must be on the other; what the other has besides does not count.
  bool IsSameItem(const MinigameItem& other) const;

  int SerializationSize(uint8_t version) const;
  void Serialize(MessageWriter& out) const;
  void Deserialize(MessageReader& in);  // below version 5 the slot stays as it is

 private:
  int32_t _stackCount = 0, _maxStackCount = 0, _backpackId = 0;
};

struct MinigameBlockData {  // the eight bytes of a cell
  static constexpr int Size = 8;

  uint8_t ItemId = 0, StateData = 0, DecorId = 0, HeightWidth = 0;
  uint8_t DirectionsFalling = 0, AdditionalData = 0, ExtraData = 0, ContentData = 0;

  bool operator==(const MinigameBlockData& other) const;  // any two blocks of air are equal
  std::string ToString() const;
};

struct MinigameTileEntityData {  // the text of a sign or the items of a chest
  uint8_t ItemId = 0;            // of the block; after reading the same as Data[0]
  std::vector<uint8_t> Data;

  // Writes the text of a sign or the items of a chest into Data.
  void Serialize(KitloCore::ItemId itemId, const std::string& text);
  void Serialize(uint8_t version, KitloCore::ItemId itemId, std::span<const MinigameItem> items);

  // Reads Data; the block's kind tells which of the two it is. Throws RecordError when the bytes do not fit.
  std::string DeserializeSign() const;
  std::vector<MinigameItem> DeserializeChest(uint8_t version) const;

  MinigameTileEntityData& Deserialize(std::span<const uint8_t> bytes);

  bool operator==(const MinigameTileEntityData&) const = default;
};

struct MinigameBlock {
  Vector3i WorldPos;  // carried below version 3 only, and no part of equality
  std::optional<MinigameBlockData> BlockData;
  std::optional<MinigameTileEntityData> TileEntityData;

  int SerializationSizeV1() const { return 12 + SerializationSizeV3(); }  // below version 3
  int SerializationSizeV3() const;
  void Serialize(MessageWriter& out) const;
  void Deserialize(MessageReader& in);

  bool operator==(const MinigameBlock& other) const {
    return BlockData == other.BlockData && TileEntityData == other.TileEntityData;
  }
};

struct MinigameShopItem {  // one offer
  static constexpr int SerializationSize = 10;

  KitloCore::ItemId ItemId = KitloCore::ItemId::Air;
  uint8_t DecorId = 0, PotionLvl = 0;
  uint8_t StackCount = 0;  // items for one purchase
  KitloCore::ItemId CurrencyItemId = KitloCore::ItemId::Air;
  uint8_t CurrencyDecorId = 0;
  uint8_t Price = 0;                // currency items for one purchase
  bool DecorDependsOnTeam = false;  // the buyer's colour

  bool operator==(const MinigameShopItem&) const = default;
};

struct PlayerResultData {  // at the end of a game
  int64_t UserId = 0;
  KitloCore::Team Team = KitloCore::Team::None;
  int32_t Reward = 0;
  bool IsWinner = false;
  std::string NickName;

  bool operator==(const PlayerResultData&) const = default;
};

}  // namespace Qel::KitloCore
