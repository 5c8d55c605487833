// The record of one player in the world file. Any thread.
#pragma once

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "kitlo/records/PlayerData.h"

namespace Qel::Quarvo::PlayerSerializer {

inline constexpr size_t SMALLEST = 198;  // bytes

void Serialize(ByteWriter& out, const KitloCore::PlayerData& player);
// Reads a player's record of any version. Throws RecordError when it makes no sense.
KitloCore::PlayerData Deserialize(ByteReader& in);
void Correct(KitloCore::PlayerData& player);  // places and turns that make no sense

}  // namespace Qel::Quarvo::PlayerSerializer
