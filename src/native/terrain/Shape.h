// The first of two steps: the bare land of one column, with what is to grow on it. A pure function of seed and place.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "native/BiomeId.h"
#include "native/Section.h"
#include "native/terrain/Ground.h"
#include "native/terrain/Land.h"
#include "native/trees/TreeTemplates.h"

namespace Qel::Native {

// A tree that may reach into neighbouring columns. It is decided on here, from this column alone, so that all columns
// it touches agree on it.
struct Plant {
  uint8_t X, Y, Z;  // its first trunk cell, in the column
  TreeKind Kind;
  uint8_t Template, Turns, Decor;
  bool Vines;
};

// Rock or ice that stands out of the ground.
struct Outcrop {
  uint8_t X, Y, Z;  // the middle of its foot, in the column
  uint8_t Radius, Height;
  bool Pointed;
  BlockData Block;
};

struct Shape {
  Shape() = default;
  Shape(const Shape&) = delete;

  // A byte for each cell of a column is as much as the cells of one section take: they share a pool.
  SectionCells Memory = SectionCells::New();
  static_assert(SectionCells::BYTES == COLUMN_CELLS * sizeof(Ground));

  Ground* const Cells = reinterpret_cast<Ground*>(Memory.Writable());  // by CellIndex, up to Highest
  std::array<uint8_t, COLUMN_AREA> Top;                                // highest cell of ground
  std::array<BiomeId, COLUMN_AREA> Biomes;
  std::array<bool, COLUMN_AREA> Freezes;
  int Highest = 0;                // from here on there is only air
  std::vector<uint16_t> Hanging;  // ground that nothing in this column holds; its neighbours may. By CellIndex, sorted
  std::vector<Plant> Plants;
  std::vector<Outcrop> Outcrops;

  bool Hangs(int cell) const { return std::binary_search(Hanging.begin(), Hanging.end(), cell); }
};

class Levels;

// `levels`: of the buildings that are near, for which the ground is shaped and kept free.
void MakeShape(uint32_t seed, LakeOptions lakes, std::span<const Levels* const> levels, int x, int z, Shape& out);

// The heat at one place, as in Land; MakeShape() decides on snow by it.
float HeatAt(uint32_t seed, LakeOptions lakes, int x, int z);

}  // namespace Qel::Native
