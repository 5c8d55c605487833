/*
 * Converts the items and blocks nested in mini-game messages to bytes and back. Items and blocks
 * take the version from the writer or reader of the message around them and do not store it. Tile
 * entity data is packed beforehand into a byte block of its own, an item id and then a text or a
 * list of items, which a block carries as counted bytes. A chest must therefore be unpacked with
 * the version it was packed with.
 */
#include "kitlo/messages/MinigameRecords.h"

#include "kitlo/messages/MessageIo.h"

namespace Qel::KitloCore {

// Stack counts and the backpack slot are left out, so two stacks of different size can match.
bool MinigameItem::IsSameItem(const MinigameItem& other) const {
  if (ItemId != other.ItemId || DecorId != other.DecorId || PotionLvl != other.PotionLvl) return false;
  for (auto [type, level] : Enchants) {
    auto found = other.Enchants.find(type);
    if (found == other.Enchants.end() || found->second != level) return false;
  }
  return true;
}

// 16 covers the fixed fields and the count of enchantments, each enchantment adds 2, and the slot
// adds 4 from version 5 on. Three enchantments make 22 bytes in version 4 and 26 in version 5.
// Must change together with Serialize.
int MinigameItem::SerializationSize(uint8_t version) const {
  return (version < 5 ? 16 : 20) + 2 * static_cast<int>(Enchants.size());
}

void MinigameItem::Serialize(MessageWriter& out) const {
  out(ItemId, DecorId, PotionLvl, _stackCount, _maxStackCount);
  out.Each(Enchants, 2, [&](auto& entry) { out(entry.first, entry.second); });
  if (out.Version >= 5) out(_backpackId);
}

void MinigameItem::Deserialize(MessageReader& in) {
  in(ItemId, DecorId, PotionLvl, _stackCount, _maxStackCount);
  in.Each(Enchants, 2, [&](auto& entry) { in(entry.first, entry.second); });
  if (in.Version >= 5) in(_backpackId);
}

// The byte comparison works because every field is a single byte and there is no padding. For two
// blocks of id 0 the other seven bytes are ignored.
bool MinigameBlockData::operator==(const MinigameBlockData& other) const {
  return (ItemId == 0 && other.ItemId == 0) || std::memcmp(this, &other, Size) == 0;
}

std::string MinigameBlockData::ToString() const {
  return "Item id=" + std::to_string(ItemId) + ", State=" + std::to_string(StateData) +
         ", Decor id=" + std::to_string(DecorId) + ", Height width=" + std::to_string(HeightWidth) +
         ", Directions=" + std::to_string(DirectionsFalling) + ", Additional data=" + std::to_string(AdditionalData) +
         ", Extra data=" + std::to_string(ExtraData) + ", Content data=" + std::to_string(ContentData);
}

void MinigameTileEntityData::Serialize(KitloCore::ItemId itemId, const std::string& text) {
  // Signs use a fixed 0 here and in DeserializeSign, so their bytes do not depend on the message
  // version. Only Data is set; the ItemId field keeps its value.
  MessageWriter out(0);
  out.AsByte(itemId);
  out(text);
  Data = out.Take();
}

void MinigameTileEntityData::Serialize(uint8_t version, KitloCore::ItemId itemId, std::span<const MinigameItem> items) {
  MessageWriter out(version);
  out.AsByte(itemId);
  // Each item goes through Value to its own Serialize, where the version decides about the slot.
  out.Each(items, 16, [&](const MinigameItem& item) { out(item); });
  Data = out.Take();
}

std::string MinigameTileEntityData::DeserializeSign() const {
  MessageReader in(Data, 0);
  std::string text;
  // Steps over the item id that Serialize put in front.
  in.Skip(1);
  in(text);
  return text;
}

std::vector<MinigameItem> MinigameTileEntityData::DeserializeChest(uint8_t version) const {
  MessageReader in(Data, version);
  std::vector<MinigameItem> items;
  in.Skip(1);
  // 16 is the smallest item: below version 5 and without enchantments.
  in.Each(items, 16, [&](MinigameItem& item) { in(item); });
  return items;
}

MinigameTileEntityData& MinigameTileEntityData::Deserialize(std::span<const uint8_t> bytes) {
  ItemId = ByteReader(bytes).Read<uint8_t>();
  // The id byte stays in Data as well, so Data can be sent on unchanged and the unpacking methods
  // can skip it.
  Data.assign(bytes.begin(), bytes.end());
  return *this;
}

// Comparing and copying the struct as raw bytes relies on this size; a wider or additional field
// stops the build here.
static_assert(sizeof(MinigameBlockData) == MinigameBlockData::Size);

// 8 is the two four-byte lengths, present even when both parts are missing. Block data and 20
// bytes of tile data make 8 + 8 + 20 = 36.
int MinigameBlock::SerializationSizeV3() const {
  return 8 + (BlockData ? MinigameBlockData::Size : 0) +
         (TileEntityData ? static_cast<int>(TileEntityData->Data.size()) : 0);
}

void MinigameBlock::Serialize(MessageWriter& out) const {
  if (out.Version < 3) out(WorldPos);
  out(BlockData ? int32_t{MinigameBlockData::Size} : 0);
  // The order of the fields in the struct is the order on the wire, so moving one changes the
  // format.
  if (BlockData) out.WriteBytes({reinterpret_cast<const uint8_t*>(&*BlockData), MinigameBlockData::Size});
  out(TileEntityData ? static_cast<int32_t>(TileEntityData->Data.size()) : 0);
  if (TileEntityData) out.WriteBytes(TileEntityData->Data);
}

void MinigameBlock::Deserialize(MessageReader& in) {
  if (in.Version < 3) in(WorldPos);
  // Clears what a reused block held before; the same goes for the tile data below.
  BlockData.reset();
  if (in.Read<int32_t>() != 0) {  // any other length also means eight bytes
    in.ReadInto({reinterpret_cast<uint8_t*>(&BlockData.emplace()), MinigameBlockData::Size});
  }
  TileEntityData.reset();
  // Length 0 means no tile data, so a tile entity written with empty Data comes back as none.
  if (size_t length = in.ReadCount(1); length > 0) TileEntityData.emplace().Deserialize(in.ReadBytes(length));
}

}  // namespace Qel::KitloCore
