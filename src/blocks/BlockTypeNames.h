// What the shapes of blocks are called in statistics.
#pragma once

#include <string_view>

#include "native/BlockType.h"

namespace Qel::Native {

std::string_view NameOf(BlockType type);

}  // namespace Qel::Native
