// Measures finished sounds, for those who cannot hear them.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "tools/sound/Cache.h"

namespace Qel::SoundTool {

// Lists what would not sound right in the files that were made of this source. Levels and lengths are those of the
// source.
std::vector<std::string> CheckSounds(const std::filesystem::path& source, const Files& files);

}  // namespace Qel::SoundTool
