// How much of which pitch there is in a piece of sound.
#pragma once

#include <cstddef>
#include <vector>

#include "tools/sound/Samples.h"

namespace Qel::SoundTool {

// Energy at i * RATE / size, for i up to half of `size` (a power of two) samples from `start` on; both channels.
std::vector<float> Spectrum(const Samples& samples, size_t start, size_t size);

}  // namespace Qel::SoundTool
