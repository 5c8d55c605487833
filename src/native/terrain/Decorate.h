// The second step: what grows on, hangs over and lies in the land of one column. Reads the shapes of 3 x 3 columns and
// writes only its own, so that columns can be made in any order.
#pragma once

#include <array>

#include "native/Section.h"
#include "native/terrain/Shape.h"

namespace Qel::Native {

using Surroundings = std::array<const Shape*, 9>;  // by (dx + 1) * 3 + dz + 1

// Puts all that grows and lies on the land of a column into its cells; without `plants` only rock, ice and snow.
void Decorate(uint32_t seed, int x, int z, const Surroundings& shapes, bool plants,
              std::array<SectionCells, SECTIONS>& out);

}  // namespace Qel::Native
