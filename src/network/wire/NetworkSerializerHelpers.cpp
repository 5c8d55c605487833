/*
 * Writes an item as its plain fields, a count and that many enchantments, and reads them in the
 * same order. ItemFields() lists the plain fields once for both directions, so that the two can't
 * drift apart. Names and lists beyond the limits are cut after reading.
 */
#include "network/wire/NetworkSerializerHelpers.h"

#include "engine/base/Utf8.h"

namespace Qel::Quarvo::NetworkSerializerHelpers {

using KitloCore::EnchantElement;
using KitloCore::EnchantmentType;
using KitloCore::ItemData;

// The fields of an item before its enchantments, for writing and reading.
static void ItemFields(auto&& io, auto& item) {
  io(item.ItemId, item.DecorId, item.BackpackId, item.StackCount, item.Durability, item.IsBlock, item.Experience,
     item.WorkPenalty, item.ItemName, item.PotionLvl);
}

void Serialize(const ItemData& item, UdpPacket& packet) {
  ItemFields([&](const auto&... values) { packet.Write(values...); }, item);
  // A missing list is sent as 0, just like an empty one.
  packet.Write(item.Enchantments ? int32_t(item.Enchantments->size()) : 0);
  if (item.Enchantments) {
    for (const EnchantElement& element : *item.Enchantments) SerializeEnchantElement(element, packet);
  }
}

ItemData DeserializeItemData(UdpPacket& packet) {
  ItemData item;
  ItemFields([&](auto&... values) { packet.Read(values...); }, item);
  item.ItemName.resize(Engine::FirstLetters(item.ItemName, LONGEST_NAME).size());
  // An enchantment takes 8 bytes, two int32. A count that the rest of the packet can't hold throws
  // here.
  for (size_t left = packet.ReadCount(8); left > 0; --left) {
    const EnchantElement element = DeserializeEnchantElement(packet);
    // Elements over the limit are still read: of 70, the last 6 are dropped, and the position ends
    // behind the list.
    if (item.Enchantments->size() < MOST_ENCHANTMENTS) item.Enchantments->push_back(element);
  }
  return item;
}

void SerializeEnchantElement(const EnchantElement& element, UdpPacket& packet) {
  packet.Write(int32_t(element.EnchantmentType), element.Level);
}

EnchantElement DeserializeEnchantElement(UdpPacket& packet) {
  auto type = EnchantmentType(packet.ReadInt32());  // only the lowest byte counts
  // The type is sent first but stands second in the struct, so it is read in a statement of its
  // own.
  return {packet.ReadInt32(), type};
}

}  // namespace Qel::Quarvo::NetworkSerializerHelpers
