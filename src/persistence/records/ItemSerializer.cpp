/*
 * Turns item stacks into records and back, alone, as worn armour or as the contents of a
 * container. A record has fixed fields, then enchantments, then, from version 2 on, metadata that
 * may hold another item. That makes reading recursive, with a depth passed along. The version is
 * not in the record: armour and containers write it once at their head and pass it to each item.
 * Both directions must agree on order and version, since nothing marks where an item ends.
 */
#include "persistence/records/ItemSerializer.h"

#include "core/DebugQel.h"
#include "items/Item.h"
#include "world/records/DataMapper.h"

namespace Qel::Quarvo::ItemSerializer {

using KitloCore::CrossbowItemMetaData;
using KitloCore::EnchantElement;
using KitloCore::ItemMetaDataType;

namespace {

constexpr uint8_t ARMOR_VERSION = 1, BACKPACK_VERSION = 3;
constexpr int32_t NO_LIST = -1;
constexpr int MAX_DEPTH = 4;  // a crossbow holds a projectile, whose record could claim to hold another

ItemData Read(ByteReader& in, uint8_t version, int depth);

void WriteMetaData(ByteWriter& out, const ItemData& item) {
  const auto* crossbow = item.MetaData ? item.MetaData->OfType<CrossbowItemMetaData>() : nullptr;
  out.Write(crossbow != nullptr);
  if (!crossbow) return;
  out.Write(crossbow->Type());
  const size_t size = out.Reserve<int32_t>();
  // A zero byte, which the reader skips, and the version for the projectile's record.
  out(uint8_t(0), VERSION);
  Write(out, crossbow->Projectile, VERSION);
  // The length does not include its own 4 bytes: with the field at 50 and the end at 92, it is 38.
  out.Patch(size, int32_t(out.Size() - size - 4));
}

std::shared_ptr<const KitloCore::ItemMetaData> ReadMetaData(ByteReader& in, int depth) {
  if (!in.Read<bool>()) return nullptr;
  const auto type = in.Read<ItemMetaDataType>();
  // Cut out before the type and depth are checked, so metadata that is not wanted is passed over
  // and the next item starts in the right place.
  ByteReader part = in.ReadPart(in.ReadCount(1));
  if (type != ItemMetaDataType::CrossbowProjectile || depth >= MAX_DEPTH) return nullptr;
  if (part.Left() < 2) {
    Core::DebugQel::LogError("DeserializeCrossbowMetaData: not enough size!");
    return nullptr;
  }
  part.Skip(1);
  const auto version = part.Read<uint8_t>();
  auto crossbow = std::make_shared<CrossbowItemMetaData>();
  crossbow->Projectile = Read(part, version, depth + 1);
  // Metadata counts only if the projectile fills its part exactly; otherwise the item goes
  // without.
  if (part.Left() == 0) return crossbow;
  Core::DebugQel::LogError("ItemMetaDataDeserializers deserialize wrong size");
  return nullptr;
}

ItemData Read(ByteReader& in, uint8_t version, int depth) {
  ItemData item;
  in(item.ItemId, item.DecorId, item.BackpackId, item.StackCount, item.Durability, item.IsBlock);
  in(item.Experience, item.WorkPenalty, item.PotionLvl, item.ItemName);
  if (const auto count = in.Read<int32_t>(); count > 0)
    for (size_t i = in.CheckCount(count, 5); i > 0; --i) {
      // The type comes first in the record but second in the element, so it is read before the
      // braces. With the level, it takes the 5 bytes checked above.
      const auto type = in.Read<KitloCore::EnchantmentType>();
      item.Enchantments.push_back({in.Read<int32_t>(), type});
    }
  // Version 1 has no flag here; reading one would eat the first byte of the next item.
  if (version > 1) item.MetaData = ReadMetaData(in, depth);
  return item;
}

}  // namespace

void Write(ByteWriter& out, const ItemData& item, uint8_t version) {
  out(item.ItemId, item.DecorId, item.BackpackId, item.StackCount, item.Durability, item.IsBlock);
  out(item.Experience, item.WorkPenalty, item.PotionLvl, item.ItemName);
  // An empty slot is marked with -1 instead of a count, and no enchantments follow.
  out.Write(item.ItemId == ItemId::Void ? NO_LIST : int32_t(item.Enchantments.size()));
  if (item.ItemId != ItemId::Void)
    for (const EnchantElement& element : item.Enchantments) out(element.EnchantmentType, element.Level);
  if (version > 1) WriteMetaData(out, item);
}

ItemData Read(ByteReader& in, uint8_t version) { return Read(in, version, 0); }

void WriteArmor(ByteWriter& out, const ArmorItems& items) {
  out.Write(ARMOR_VERSION);
  // Five records without a count, so their number and order are part of the format. In version 1,
  // metadata of worn items is not saved.
  for (const ItemPtr& item : items) Write(out, DataMapper::Convert(item), ARMOR_VERSION);
}

ArmorItems ReadArmor(ByteReader& in) {
  const auto version = in.Read<uint8_t>();
  ArmorItems items;
  for (ItemPtr& item : items) item = DataMapper::Convert(Read(in, version));
  return items;
}

void WriteBackpack(ByteWriter& out, const ItemsHolder<Item>& backpack) {
  // The count must match the number of items that the loop writes, because the reader relies on
  // it.
  out(BACKPACK_VERSION, int32_t(backpack.OccupiedSlots()));
  for (const ItemPtr& item : backpack.Items()) Write(out, DataMapper::Convert(item));
}

void ReadBackpack(ByteReader& in, ItemsHolder<Item>& backpack) {
  const auto version = in.Read<uint8_t>();
  for (size_t i = in.ReadCount(SMALLEST); i > 0; --i) {
    // The container's version is not the item's: 1 goes with items of version 1, while 2 and 3
    // both go with items of version 2.
    ItemData record = Read(in, version < 2 ? 1 : 2);
    // Has to happen before Convert, which makes the item from the id in the record.
    if (version <= 2) RenameOldItem(record);
    if (const ItemPtr item = DataMapper::Convert(record))
      backpack.AddByIndex(item, item->StackCount(), item->BackpackId(), false);
  }
}

void RenameOldItem(ItemData& item) {
  if (item.ItemId != ItemId::Dye || item.DecorId != 4) return;
  item.ItemId = ItemId::Lapis_Lazuli;
  item.DecorId = 0;
}

}  // namespace Qel::Quarvo::ItemSerializer
