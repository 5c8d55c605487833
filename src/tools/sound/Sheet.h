// Pictures of sounds, for those who cannot hear them: the wave, and below it which pitches sound when.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "tools/sound/Samples.h"

namespace Qel::SoundTool {

struct Portrait {
  std::string Name;
  SoundTool::Samples Samples;
  bool IsMusic = false;  // takes a whole row
};
void DrawSheet(const std::vector<Portrait>& sounds, const std::filesystem::path& png);

}  // namespace Qel::SoundTool
