// The form in which a stack of items travels between players. What only one kind of item carries (MetaData) stays
// behind.
#pragma once

#include "kitlo/records/ItemData.h"
#include "network/wire/UdpPacket.h"

namespace Qel::Quarvo::NetworkSerializerHelpers {

void Serialize(const KitloCore::ItemData& item, UdpPacket& packet);
KitloCore::ItemData DeserializeItemData(UdpPacket& packet);
void SerializeEnchantElement(const KitloCore::EnchantElement& element, UdpPacket& packet);
KitloCore::EnchantElement DeserializeEnchantElement(UdpPacket& packet);

}  // namespace Qel::Quarvo::NetworkSerializerHelpers
