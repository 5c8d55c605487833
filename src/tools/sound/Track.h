// A whole piece of music.
#pragma once

#include <string>

#include "tools/sound/Samples.h"

namespace Qel::SoundTool {

// `abc` as in Score.h. What it is for stands in a line of its own, and decides its loudness:
//   %%quarvo biome          it is looped: ends in its own echo and in a minute of silence, which is the seam
//   %%quarvo background
struct TrackKind {
  bool IsBiome = true;
  float Level() const { return IsBiome ? -12 : -18; }  // LUFS
};
TrackKind KindOf(const std::string& abc);  // std::runtime_error when the tune does not name its kind

Samples MakeTrack(const std::string& abc);

}  // namespace Qel::SoundTool
