// Land that floats, and what grows on it, for maps in the air.
#pragma once

#include "content/rounds/MapCanvas.h"

namespace Qel::Quarvo {

struct Island {
  int X, Z, Top;      // of its middle; Top is the ground on which one stands
  int Radius, Depth;  // its ends towards the four sides lie exactly `Radius` away
  Native::Mark Ground, Under, Deep;
};
void Raise(MapCanvas& map, const Island& island, int seed);

// A ball of leaves that never wither.
void PutCrown(MapCanvas& map, int x, int y, int z, int radius, int decor);

// Flowers and grass on bare ground: one cell in `rarity`.
void Sow(MapCanvas& map, int x, int z, int radius, int rarity, std::span<const Native::Mark> kinds);

}  // namespace Qel::Quarvo
