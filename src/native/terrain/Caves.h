// The great halls under the land, for whoever must keep out of their way.
#pragma once

#include "native/terrain/Noise.h"

namespace Qel::Native {

inline constexpr float HALL = 0.62f;  // hollow where the noise is above it

struct HallNoise {
  QEL_INLINE HallNoise(uint32_t seed, int cornerX, int cornerZ)
      : Seed(seed), X(cornerX, 92), Y(0, 40), Z(cornerZ, 92) {}
  QEL_INLINE F8 At(F8 x, F8 y, F8 z) const { return Noise(Seed + 131, X, Y, Z, x, y, z); }
  uint32_t Seed;
  Lattice X, Y, Z;
};

}  // namespace Qel::Native
