// One sound that plays: an engine source, bound to one clip for life and used again by the next play of that clip. Its
// volume, its identity and whether it is music are those of its first play. Main thread.
#pragma once

#include <memory>

#include "engine/audio/AudioSource.h"
#include "kitlo/math/Vector3i.h"
#include "shell/ports/ISoundManager.h"

namespace Qel::Quarvo {

class IGameSettings;

class AudioSourceData final : public IAudioSourceData {
 public:
  const std::string& Id() const override;
  const Engine::AudioClipPtr& Clip() const { return _clip; }
  Vector3i WorldPos;  // of the last play, in blocks

  void Init(const Engine::AudioClipPtr& clip, Engine::Vec3 worldPos, const SoundOptions& options,
            const IGameSettings& settings);
  void SetVolume(float ratio);  // share of the volume that settings and sound give
  void Play(float now);         // `now`: s on the SoundManager's clock
  void Stop(bool waitForEnd);   // `waitForEnd`: a looped clip never ends by itself
  void Mute(bool muted) { _source->SetMute(muted); }
  void OnTimeUpdated(float now);

  void OnPutToPool();

 private:
  void SetState(AudioSourceStateType value);

  Engine::AudioClipPtr _clip;  // null before its first play
  std::unique_ptr<Engine::AudioSource> _source;
  const IGameSettings* _settings = nullptr;
  float _baseVolume = 1;
  bool _isMusic = false, _loopWithDelay = false;
  float _loopDelay = 0, _stopTime = 0, _resumeTime = 0;  // s
};

}  // namespace Qel::Quarvo
