// Pictures of the land from above, one pixel a block, North up: for judging what the generator makes.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/assets/Bitmap.h"
#include "native/terrain/Sites.h"

namespace Qel::Quarvo {

struct LandMaps {
  Engine::Bitmap Biomes, Heights;
  std::vector<Native::Site> Sites;  // the places that have a frame on both pictures
};

// Draws a square of `columns` x `columns` around the origin of the world.
LandMaps DrawLand(int64_t seed, int columns);

// `map --seed N --out land` writes land-biomes.png and land-heights.png; gives the exit code.
int RunLandMap(std::span<const char* const> arguments);

}  // namespace Qel::Quarvo
