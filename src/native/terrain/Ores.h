// Veins and lumps in solid rock. Those of a neighbour reach into a column, so that none is cut off at its side.
#pragma once

#include <span>

#include "native/BiomeId.h"
#include "native/terrain/Canvas.h"

namespace Qel::Native {

struct Vein {
  BlockData Block;
  int Count, Length;  // veins in a column; steps in the random walk of each
  int From, To;       // heights
};

struct Lump {
  BlockData Block;
  int Count, Radius, From, To;
};

struct Rock {
  KitloCore::ItemId Host;  // what they replace
  std::span<const Lump> Lumps;
  std::span<const Vein> Veins;
};

extern const Rock STONE_ROCK, NETHER_ROCK;

// `x` and `z` are the column's corner.
void PlaceOres(uint32_t seed, int x, int z, const Rock& rock, Canvas& canvas);

// Puts single emeralds into rock, only in mountains.
void PlaceEmeralds(uint32_t seed, int x, int z, std::span<const BiomeId, COLUMN_AREA> biomes, Canvas& canvas);

}  // namespace Qel::Native
