// The noise layers of one world, all from its seed. Main thread; the layers themselves are for any.
#pragma once

#include "attic/world/NoiseLayers.h"
#include "attic/world/SphericalGenerator.h"

namespace Qel::Quarvo {

class NoiseGenManager {
 public:
  NoiseGenManager(int32_t version, int64_t seed, IServiceLocator& container);

  const int32_t GeneratorVersion;
  const NoiseTerrainGen Terrain;
  const NoiseTreeGen Tree;
  const NoiseCaveGen Cave;
  const NoiseDecorationGen Decoration;
  Quarvo::SphericalGenerator SphericalGenerator;  // loads at once
};

}  // namespace Qel::Quarvo
