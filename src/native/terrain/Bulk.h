// Fills a column with ground, caves and water.
#pragma once

#include "native/terrain/Grid.h"
#include "native/terrain/Shape.h"

namespace Qel::Native {

// What the cells of the ground are made of, by PlaneIndex.
struct Layers {
  alignas(32) uint32_t Top[COLUMN_AREA], Under[COLUMN_AREA], Deep[COLUMN_AREA], Bed[COLUMN_AREA];
  alignas(32) uint32_t Liquid[COLUMN_AREA];
  alignas(32) int32_t Level[COLUMN_AREA];  // the highest cell of that liquid
  Sheet Rise;                              // of the ground, in blocks up to MOST_RISE: knolls too small for the grid
  static constexpr float MOST_RISE = 2;
};

void FillGround(uint32_t seed, int x, int z, const Land& land, const Layers& layers, Shape& out);

}  // namespace Qel::Native
