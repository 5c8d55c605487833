// The record of one player in the world file, and the smaller records inside it. Any thread.
#pragma once

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "kitlo/records/PlayerData.h"

namespace Qel::Quarvo::PlayerSerializer {

inline constexpr size_t SMALLEST = 198;  // bytes

void Write(ByteWriter& out, const KitloCore::PlayerData& player);
// Any version, except that the creatures of version 1 cannot be read. RecordError when it makes no sense.
KitloCore::PlayerData Read(ByteReader& in);

void WriteQuest(ByteWriter& out, const KitloCore::QuestData& quest);
KitloCore::QuestData ReadQuest(ByteReader& in);

// Everything but what the offers cost.
void WriteEnchantmentTable(ByteWriter& out, const KitloCore::EnchantmentTableRecords& table);
KitloCore::EnchantmentTableRecords ReadEnchantmentTable(ByteReader& in);

}  // namespace Qel::Quarvo::PlayerSerializer
