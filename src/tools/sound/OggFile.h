// Ogg Vorbis files in memory. The same samples give the same bytes.
#pragma once

#include <cstddef>
#include <vector>

#include "tools/sound/Samples.h"

namespace Qel::SoundTool {

std::vector<std::byte> EncodeOgg(const Samples& samples, float quality);  // 0 to 10
Samples DecodeOgg(const std::vector<std::byte>& file);                    // std::runtime_error when it is damaged

}  // namespace Qel::SoundTool
