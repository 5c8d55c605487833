// How loud a sound is to people, and how to bring it there.
#pragma once

#include "tools/sound/Samples.h"

namespace Qel::SoundTool {

struct Loudness {
  float Lufs = -100;  // of a clip its loudest 0.4 s, of music the whole
  float Peak = -100;  // dB, also between samples
};
Loudness Measure(const Samples& samples, bool isMusic);

// Makes a sound that loud. Peaks that have no room above the rest are pressed down softly.
void SetLoudness(Samples& samples, float lufs, bool isMusic);

}  // namespace Qel::SoundTool
