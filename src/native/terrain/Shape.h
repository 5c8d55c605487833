// The first of two steps: the bare land of one column, with what is to grow on it. A pure function of seed and place.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "native/BiomeId.h"
#include "native/Section.h"
#include "native/terrain/Ground.h"

namespace Qel::Native {

// Something that may reach into neighbouring columns. It is decided on here, from this column alone, so that all
// columns it touches agree on it.
struct Plant {
  uint8_t X, Y, Z;  // its lowest trunk cell, in the column
  uint8_t Kind, Template, Turns;
};

struct Shape {
  std::array<Ground, COLUMN_CELLS> Cells;  // by CellIndex
  std::array<uint8_t, COLUMN_AREA> Top;    // highest cell of ground
  std::array<BiomeId, COLUMN_AREA> Biomes;
  std::array<int8_t, COLUMN_AREA> Heat;  // times 100: snow lies up to 15
  int Highest = 0;                       // nothing but air above
  std::vector<Plant> Plants;
};

void MakeShape(uint32_t seed, int x, int z, Shape& out);

}  // namespace Qel::Native
