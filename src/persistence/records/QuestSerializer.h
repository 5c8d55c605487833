// A quest that a player has begun, inside his record. Any thread.
#pragma once

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "kitlo/records/PlayerData.h"

namespace Qel::Quarvo::QuestSerializer {

inline constexpr size_t SMALLEST = 18;  // bytes

void Serialize(ByteWriter& out, const KitloCore::QuestData& quest);
KitloCore::QuestData Deserialize(ByteReader& in);

}  // namespace Qel::Quarvo::QuestSerializer
