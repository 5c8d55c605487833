// Heights of a column for the log, row after row from the west to the east.
#pragma once

#include <span>
#include <string_view>

#include "kitlo/math/Vector2i.h"

namespace Qel::Quarvo {

class Chunk;

void ShowHeightmap(const Chunk& chunk, std::string_view custom);  // `custom` stands before the heights
void ShowHeightmap(std::span<const int> heightmap, KitloCore::Vector2i pos, std::string_view custom);

}  // namespace Qel::Quarvo
