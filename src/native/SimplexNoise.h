// Smooth random values in space. Pure, and the same on every machine; any thread.
#pragma once

#include <cstdint>

namespace Qel::Native {

// Noise from -1 to 1, and 0 on average. One unit is about the size of a bump.
float NoiseGenerate(float x, float y, float z, int32_t seed);

}  // namespace Qel::Native
