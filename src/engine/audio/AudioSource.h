// Plays one clip. Without a sound device it runs its length all the same. Main thread.
#pragma once
#include <memory>

#include "engine/audio/AudioClip.h"
#include "engine/base/Vec.h"
#include "engine/scene/Ref.h"

namespace Qel::Engine {

class AudioSource {
 public:
  explicit AudioSource(AudioClipPtr clip);
  ~AudioSource();
  AudioSource(const AudioSource&) = delete;

  const AudioClipPtr& Clip() const;
  // `spatialBlend`: 0 = heard the same everywhere, 1 = from `position`. Silent at `maxDistance`.
  void Place(Vec3 position, float spatialBlend, float maxDistance);
  void Play();  // from its start, also while it plays
  void Stop();
  bool IsPlaying() const;
  void SetLoop(bool on);
  void SetPitch(float pitch);  // 0.5 to 2.5
  void SetVolume(float volume);
  void SetMute(bool on);

  struct Voice;

 private:
  std::unique_ptr<Voice> _voice;
};

namespace Audio {
void SetListener(ObjectRef ears);  // the player's camera
}

}  // namespace Qel::Engine
