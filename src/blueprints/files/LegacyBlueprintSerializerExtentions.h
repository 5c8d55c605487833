// Files of building plans of the oldest builds, ".bp": little-endian, in a stream of LZ4 blocks or plain. Any thread.
#pragma once

#include <span>
#include <vector>

#include "blueprints/model/Blueprint.h"

namespace Qel::Quarvo::LegacyBlueprintSerializerExtentions {

// False if the file has another format or is damaged. The plan does not change then.
bool LoadLegacy(std::span<const uint8_t> file, Blueprint& plan);
std::vector<uint8_t> Serialize(const Blueprint& plan);  // leaves out the name, and the last two bytes of each block
Blueprint LegacyClone(const Blueprint& plan);           // a copy with what such a file keeps

}  // namespace Qel::Quarvo::LegacyBlueprintSerializerExtentions
