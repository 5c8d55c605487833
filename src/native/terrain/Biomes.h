// What each biome looks like: its soil, its trees and what grows between them. One row a biome.
#pragma once

#include <cstdint>
#include <span>

#include "native/BiomeId.h"
#include "native/BlockData.h"
#include "native/terrain/Ground.h"
#include "native/terrain/Land.h"
#include "native/trees/TreeTemplates.h"

namespace Qel::Native {

struct TreeMix {
  TreeKind Kind;
  uint8_t First, Last;  // range of tree templates to choose from
  uint8_t Weight;
  bool Large = false;  // stands alone on its quarter of a column
  int8_t Decor = -1;   // wood of another kind in the same shape
};

// A plant of one cell.
struct Cover {
  BlockData Block;
  uint16_t Share;     // of 10,000 cells
  uint8_t Patch = 0;  // 0 everywhere, else together with all others of that number, and ten times as dense
};

struct BiomeLook {
  BiomeId Id;
  Ground Top = Ground::Grass, Under = Ground::Dirt, Deep = Ground::Stone;
  Ground Bed = Ground::Dirt;  // under water
  float Trees = 0;            // share of places, sixteen a column, that carry one
  std::span<const TreeMix> Mix{};
  std::span<const Cover> Covers{};
  bool Vines = false;            // hang from trees
  Ground Patches = Ground::Air;  // replaces Top here and there
};

const BiomeLook& LookOf(BiomeId biome);

BiomeId Classify(const Climate& climate);

}  // namespace Qel::Native
