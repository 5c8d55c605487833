// Reads a file of recipes (content/sounds/*.syn) and makes its sounds. content/sounds/README.md explains the language.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "tools/sound/Samples.h"

namespace Qel::SoundTool {

struct Clip {
  std::string Name;  // "StoneDig2"
  SoundTool::Samples Samples;
  float Level = -23;  // LUFS
  float Limit = 1;    // s; the longest that it may last
  float Loop = 0;     // s; 0: it is played once
};

std::vector<Clip> ListClips(std::string_view recipes);  // names and levels, without any sound
std::vector<Clip> MakeClips(std::string_view recipes);  // std::runtime_error names the line

}  // namespace Qel::SoundTool
