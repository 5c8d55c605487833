// What the sources of this folder and the AudioSystem share about one sound.
#pragma once
#include "engine/audio/AudioSource.h"

namespace Qel::Engine {

class SoundStream;

struct AudioSource::Voice {
  AudioClipPtr Clip;
  Vec3 Position{0};
  float SpatialBlend = 0, MaxDistance = 30, Pitch = 1, Volume = 1;
  bool IsLoop = false, IsMuted = false;

  bool IsPlaying = false;
  bool IsWaiting = false;  // starts in the next frame, or when its clip is decoded
  bool HasChanged = true;  // since the OpenAL source was last updated
  double At = 0;           // s from the start of the clip
  unsigned Output = 0;     // the OpenAL source; 0: not heard
  std::shared_ptr<SoundStream> Stream;
};

namespace Detail {
void BeginVoice(AudioSource::Voice& voice);
void EndVoice(AudioSource::Voice& voice);
}  // namespace Detail

}  // namespace Qel::Engine
