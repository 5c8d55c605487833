// Writes and reads stacks of items that are sent between players. MetaData, which only some kinds of items have, is
// left out.
#pragma once

#include "kitlo/records/ItemData.h"
#include "network/wire/UdpPacket.h"

namespace Qel::Quarvo::NetworkSerializerHelpers {

// The host saves what guests have, for each name under which somebody comes. So the rest of a longer name or list is
// not read. Players type 30 letters, and there are 36 enchantments.
constexpr int LONGEST_NAME = 60;  // letters
constexpr size_t MOST_ENCHANTMENTS = 64;

void Serialize(const KitloCore::ItemData& item, UdpPacket& packet);
KitloCore::ItemData DeserializeItemData(UdpPacket& packet);
void SerializeEnchantElement(const KitloCore::EnchantElement& element, UdpPacket& packet);
KitloCore::EnchantElement DeserializeEnchantElement(UdpPacket& packet);

}  // namespace Qel::Quarvo::NetworkSerializerHelpers
