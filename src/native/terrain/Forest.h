// Decides which trees and rocks stand in a column, from its own ground alone.
#pragma once

#include "native/terrain/Shape.h"

namespace Qel::Native {

void PlantTrees(uint32_t seed, int x, int z, Shape& shape);
void PlaceOutcrops(uint32_t seed, int x, int z, Shape& shape);

}  // namespace Qel::Native
