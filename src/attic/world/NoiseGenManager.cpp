/*
 * Builds the noise layers of a world from the low 32 bits of its seed, so equal seeds give equal
 * layers.
 */
#include "attic/world/NoiseGenManager.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "core/DebugQel.h"
#include "engine/base/Random.h"

namespace Qel::Quarvo {

namespace {

NoiseTerrainGen MakeTerrain(int32_t seed) {
  constexpr float FLATTEST = 0.0001f, ROUGHEST = 0.0015f, LEVEL = 0.01f;
  constexpr int LOWEST = 35, HIGHEST = 120;
  // Going through uint32_t avoids sign extension: -1 becomes 4294967295. The draws below must keep
  // their order, or the same seed gives other terrain.
  Engine::Random random{uint64_t(uint32_t(seed))};
  const float scale = std::clamp(FLATTEST + (ROUGHEST - FLATTEST) * float(random.NextDouble()), FLATTEST, ROUGHEST);
  // The length of one noise unit: a scale of 0.001 gives 1000 blocks.
  const int bump = int(std::nearbyint(1 / scale));  // blocks
  const int xOffset = random.Next(bump), zOffset = random.Next(bump);
  // The second value is a fixed height: 35 + 85 * 0.01 = 35.85, rounded to 36.
  return {
      {.Seed = seed, .MinValue = LOWEST, .MaxValue = HIGHEST, .XOffset = xOffset, .ZOffset = zOffset, .Scale = scale},
      BaseLayerGen::ConvertNoiseToVal01(LEVEL, LOWEST, HIGHEST)};
}

}  // namespace

// Only the low half of the seed counts.
NoiseGenManager::NoiseGenManager(int32_t version, int64_t seed, IServiceLocator& container)
    : GeneratorVersion(version),
      Terrain(MakeTerrain(int32_t(seed))),
      Tree({.Seed = int32_t(seed), .Scale = 0.1f}),
      Cave({.Seed = int32_t(seed), .XOffset = 200, .Scale = 0.01f}),
      Decoration({.Seed = int32_t(seed), .Scale = 0.1f}),
      SphericalGenerator(container) {
  Core::DebugQel::Log("SEED = " + std::to_string(int32_t(seed)));
}

}  // namespace Qel::Quarvo
