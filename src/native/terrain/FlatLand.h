// Flat land: six layers, and shallow ponds where the player has asked for lakes.
#pragma once

#include "native/Terrain.h"
#include "native/terrain/Sites.h"

namespace Qel::Native {

inline constexpr int FLAT_GROUND = 5;  // the highest cell of ground

void MakeFlatLand(const Sites& sites, int x, int z, GeneratedColumn& out);

// Whether that is the middle of a column without a pond or a village.
bool IsPlainFlatLand(const Sites& sites, int x, int z);

}  // namespace Qel::Native
