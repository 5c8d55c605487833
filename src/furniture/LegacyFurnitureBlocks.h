// The blocks of a model in the oldest worlds, where they have a file of their own: a stream of objects that describes
// their types.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "native/BlockData.h"

namespace Qel::Quarvo {

std::vector<BlockData> ReadLegacyFurnitureBlocks(std::span<const uint8_t> file);  // throws RecordError

}  // namespace Qel::Quarvo
