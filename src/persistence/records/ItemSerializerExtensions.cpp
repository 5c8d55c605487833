/*
 * Serializes items, and the armour and backpack lists made of them. An item goes through
 * CommonFields, its enchantments and, from version 2 on, its metadata, for which a table supplies
 * a pair of functions by type. Metadata can hold an item again, so ReadItem and
 * DeserializeMetaData call each other with a growing depth. Lists store a version at their head,
 * from which the version of their items follows; the records themselves carry none.
 */
#include "persistence/records/ItemSerializerExtensions.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "items/Item.h"
#include "persistence/records/Lists.h"
#include "world/records/DataMapper.h"

namespace Qel::Quarvo {

using Core::DebugQel::LogError;
using KitloCore::CrossbowItemMetaData;
using KitloCore::EnchantElement;
using KitloCore::ItemMetaData;
using KitloCore::ItemMetaDataType;

namespace {

constexpr int MAX_DEPTH = 4;  // a crossbow holds a projectile, whose record could claim to hold another

ItemData ReadItem(ByteReader& in, uint8_t version, int depth);

// --- What only some kinds of items carry

using MetaDataPtr = std::shared_ptr<const ItemMetaData>;

void SerializeCrossbowMetaData(ByteWriter& out, const ItemMetaData& metaData) {
  const auto* crossbow = metaData.OfType<CrossbowItemMetaData>();
  // The flag, type and length field are already in the stream by now, so this leaves a part of
  // length 0. The reader then gives the item no metadata.
  if (!crossbow) return LogError("ItemMetaData is not crossbow");
  out(uint8_t(0), ItemSerializerExtensions::VERSION);
  ItemSerializerExtensions::SerializeItem(out, crossbow->Projectile);
}

MetaDataPtr DeserializeCrossbowMetaData(ByteReader& in, int depth) {
  // Two bytes come before the projectile: one that is skipped and the version of its record.
  if (in.Left() < 2) {
    LogError("DeserializeCrossbowMetaData: not enough size!");
    return nullptr;
  }
  in.Skip(1);
  const auto version = in.Read<uint8_t>();
  auto crossbow = std::make_shared<CrossbowItemMetaData>();
  crossbow->Projectile = ReadItem(in, version, depth + 1);
  return crossbow;
}

// A row joins the two directions for one type. Serialize writes the content alone; flag, type and
// length are the work of SerializeMetaData. Deserialize gets a reader limited to that content and
// must use it up.
struct MetaDataSerializer {
  ItemMetaDataType Type;
  void (*Serialize)(ByteWriter& out, const ItemMetaData& metaData);
  MetaDataPtr (*Deserialize)(ByteReader& in, int depth);
};

// The serializers of metadata. Metadata of a type without a row are not saved.
constexpr MetaDataSerializer META_DATA_SERIALIZERS[] = {
    {ItemMetaDataType::CrossbowProjectile, SerializeCrossbowMetaData, DeserializeCrossbowMetaData},
};

const MetaDataSerializer* FindSerializer(ItemMetaDataType type) {
  // Without a match the search ends at the end of the array, which must not be dereferenced and so
  // becomes null.
  const auto* found = std::ranges::find(META_DATA_SERIALIZERS, type, &MetaDataSerializer::Type);
  return found == std::end(META_DATA_SERIALIZERS) ? nullptr : found;
}

void SerializeMetaData(ByteWriter& out, const ItemMetaData* metaData) {
  const MetaDataSerializer* serializer = metaData ? FindSerializer(metaData->Type()) : nullptr;
  // The flag tells whether a serializer exists, not whether the item has metadata. For a type
  // without a row it is false, and the reader expects nothing more.
  out.Write(serializer != nullptr);
  if (!serializer) return;
  out.Write(serializer->Type);
  const size_t size = out.Reserve<int32_t>();
  serializer->Serialize(out, *metaData);
  // Counts what lies behind the length field: with the field at 20 and the end at 60, 60 - 20 - 4
  // gives 36.
  out.Patch(size, int32_t(out.Size() - size - 4));
}

MetaDataPtr DeserializeMetaData(ByteReader& in, int depth) {
  if (!in.Read<bool>()) return nullptr;
  const MetaDataSerializer* serializer = FindSerializer(in.Read<ItemMetaDataType>());
  // The length allows unknown types to be skipped. This must come before the return below, or `in`
  // would stop in the middle of the item and the next fields would be read from the metadata.
  ByteReader part = in.ReadPart(in.ReadCount(1));
  // The outer item has depth 0 and each projectile one more. At depth 4 the metadata is passed
  // over, which bounds the recursion whatever a record claims.
  if (!serializer || depth >= MAX_DEPTH) return nullptr;
  try {
    const MetaDataPtr metaData = serializer->Deserialize(part, depth);
    // A remainder means that the content was not understood as it was written, so the metadata is
    // dropped and the mismatch logged.
    if (part.Left() == 0) return metaData;
  } catch (const RecordError&) {  // it is longer than it says: the item itself is sound
  }
  LogError("ItemMetaDataDeserializers deserialize wrong size");
  return nullptr;
}

// --- Items

// The fields of an item that all versions hold; the same list reads and writes.
void CommonFields(auto& io, auto& item) {
  // The order here is the layout of the record. Changing it changes writing and reading together,
  // so both still agree with each other but no longer with existing saves.
  io(item.ItemId, item.DecorId, item.BackpackId, item.StackCount, item.Durability, item.IsBlock);
  io(item.Experience, item.WorkPenalty, item.PotionLvl, item.ItemName);
}

// One byte for the type and four for the level.
constexpr size_t ENCHANT = 5;  // bytes

void SerializeEnchant(ByteWriter& out, const EnchantElement& element) { out(element.EnchantmentType, element.Level); }

EnchantElement DeserializeEnchant(ByteReader& in) {
  EnchantElement element;
  in(element.EnchantmentType, element.Level);
  return element;
}

ItemData ReadItem(ByteReader& in, uint8_t version, int depth) {
  ItemData item;
  CommonFields(in, item);
  item.Enchantments = ReadOptionalList(in, ENCHANT, DeserializeEnchant);
  // The version must be the one the item was written with: in version 1 the next byte already
  // belongs to whatever follows the item.
  if (version > 1) item.MetaData = DeserializeMetaData(in, depth);
  return item;
}

}  // namespace

void ItemSerializerExtensions::SerializeItem(ByteWriter& out, const ItemData& item, uint8_t version) {
  CommonFields(out, item);
  WriteList(out, item.Enchantments, SerializeEnchant);
  if (version > 1) SerializeMetaData(out, item.MetaData.get());
}

// Starts at depth 0; nested projectiles go to ReadItem directly, so that their depth is not reset.
ItemData ItemSerializerExtensions::DeserializeItem(ByteReader& in, uint8_t version) { return ReadItem(in, version, 0); }

void ItemSerializerExtensions::RenameOldItem(ItemData& item) {
  // Touches just the one variant of dye; others keep their id and DecorId.
  if (item.ItemId != ItemId::Dye || item.DecorId != 4) return;
  item.ItemId = ItemId::Lapis_Lazuli;
  item.DecorId = 0;
}

// --- Lists of items

void ArmorItemsSerializerExtentions::Serialize(ByteWriter& out, const ArmorItems& items) {
  constexpr uint8_t VERSION = 1;  // of the list, and of the items in it
  out.Write(VERSION);
  // Passing 1 leaves out the metadata flag, and the reader hands the same number to each item.
  // Raising it would change the layout of the items as well as that of the list.
  for (const ItemPtr& item : items) ItemSerializerExtensions::SerializeItem(out, DataMapper::Convert(item), VERSION);
}

ArmorItemsSerializerExtentions::ArmorItems ArmorItemsSerializerExtentions::Deserialize(ByteReader& in) {
  const auto version = in.Read<uint8_t>();
  ArmorItems items;
  // Reads as many records as the array has places; no count is stored, so the size of ArmorItems
  // is part of the format.
  for (ItemPtr& item : items) item = DataMapper::Convert(ItemSerializerExtensions::DeserializeItem(in, version));
  return items;
}

void BackpackSerializerExtensions::Serialize(ByteWriter& out, const ItemsHolder<Item>& backpack) {
  constexpr uint8_t VERSION = 3;
  // The reader takes exactly this many records, so the number has to equal the items that Items()
  // yields below.
  out(VERSION, int32_t(backpack.OccupiedSlots()));
  for (const ItemPtr& item : backpack.Items()) ItemSerializerExtensions::SerializeItem(out, DataMapper::Convert(item));
}

void BackpackSerializerExtensions::Deserialize(ByteReader& in, ItemsHolder<Item>& backpack) {
  const auto version = in.Read<uint8_t>();
  for (size_t i = in.ReadCount(ItemSerializerExtensions::SMALLEST); i > 0; --i) {
    // Lists of version 1 hold items of version 1; lists of versions 2 and 3 hold items of version
    // 2.
    ItemData record = ItemSerializerExtensions::DeserializeItem(in, version < 2 ? 1 : 2);
    // Versions 2 and 3 differ in this step alone: from 3 on, ids are taken as they stand.
    if (version <= 2) ItemSerializerExtensions::RenameOldItem(record);
    // The item is put back at the index in its BackpackId, so gaps between stacks survive. A
    // record that gives no item is dropped, but its bytes are already read and the next one
    // follows correctly.
    if (const ItemPtr item = DataMapper::Convert(record))
      backpack.AddByIndex(item, item->StackCount(), item->BackpackId(), false);
  }
}

}  // namespace Qel::Quarvo
