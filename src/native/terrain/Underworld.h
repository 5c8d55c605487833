// The second dimension: a red land of caverns over seas of lava, closed above and below.
#pragma once

#include <array>

#include "native/Section.h"

namespace Qel::Native {

void MakeUnderworld(uint32_t seed, int x, int z, std::array<SectionCells, SECTIONS>& out);

}  // namespace Qel::Native
