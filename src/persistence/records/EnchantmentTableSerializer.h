// What an enchanting table has offered a player, inside his record. Any thread.
#pragma once

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "kitlo/records/PlayerData.h"

namespace Qel::Quarvo::EnchantmentTableSerializer {

inline constexpr size_t SMALLEST = 34;  // bytes

void Serialize(ByteWriter& out, const KitloCore::EnchantmentTableRecords& table);  // all but what the offers cost
KitloCore::EnchantmentTableRecords Deserialize(ByteReader& in);

}  // namespace Qel::Quarvo::EnchantmentTableSerializer
