// Writes and reads stacks of items that are sent between players. MetaData, which only some kinds of items have, is
// left out.
#pragma once

#include "kitlo/records/ItemData.h"
#include "network/wire/UdpPacket.h"

namespace Qel::Quarvo::NetworkSerializerHelpers {

void Serialize(const KitloCore::ItemData& item, UdpPacket& packet);
KitloCore::ItemData DeserializeItemData(UdpPacket& packet);
void SerializeEnchantElement(const KitloCore::EnchantElement& element, UdpPacket& packet);
KitloCore::EnchantElement DeserializeEnchantElement(UdpPacket& packet);

}  // namespace Qel::Quarvo::NetworkSerializerHelpers
