// The settings file of one kind of entity: a record for each edition of the game. Any thread.
#pragma once

#include <map>
#include <span>

#include "entities/CreatureInfo.h"
#include "kitlo/enums/CloneId.h"

namespace Qel::Quarvo::CreatureInfoSerializer {

std::vector<uint8_t> Serialize(const std::map<KitloCore::CloneId, CreatureInfo>& infos);
// By the lower half of CloneId. RecordError when the bytes make no sense.
std::map<int16_t, CreatureInfo> Deserialize(std::span<const uint8_t> bytes);

}  // namespace Qel::Quarvo::CreatureInfoSerializer
