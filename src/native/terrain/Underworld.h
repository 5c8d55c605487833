// The second dimension: a red land of caverns over seas of lava, closed above and below.
#pragma once

#include <array>

#include "native/Section.h"

namespace Qel::Native {

inline constexpr int LAVA_SEA_LEVEL = 31;  // the highest cell of its seas

void MakeUnderworld(uint32_t seed, int x, int z, std::array<SectionCells, SECTIONS>& out);

// How well a line through that place spans hollow land over the lava, from bank to bank: for whoever builds across.
int SpanAlong(uint32_t seed, int x, int z, int reach, bool isNorthward);

}  // namespace Qel::Native
