/*
 * Takes one sound through its states on a clock that the caller passes in. Init must come first,
 * since the other steps use the source, clip and settings that it stores; Play then works out the
 * times of the end and of the next round. OnTimeUpdated compares the clock with them and moves on
 * to Stopping, or to Waiting and back to Playing for a loop with pauses. Changes of state go
 * through SetState, which tells the listeners.
 */
#include "audio/sounds/AudioSourceData.h"

#include <algorithm>
#include <utility>

#include "helpers/values/Conversions.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

const std::string& AudioSourceData::Id() const {
  static const std::string none;
  return _clip ? _clip->Name : none;
}

void AudioSourceData::Init(const Engine::AudioClipPtr& clip, Engine::Vec3 worldPos, const SoundOptions& options,
                           const IGameSettings& settings) {
  constexpr float LONGEST_DELAY = 3600;
  // What is set here survives a return to the pool, except for music: OnPutToPool drops its clip,
  // so the next Init comes through here again.
  if (!_clip) {
    _clip = clip;
    _source = std::make_unique<Engine::AudioSource>(clip);
    _guid = KitloCore::Guid::NewGuid();
    _settings = &settings;
    _baseVolume = options.Volume;
    _isMusic = options.IsMusic;
  }
  _loopWithDelay = options.IsLoop && options.LoopDelay;
  if (_loopWithDelay) _loopDelay = std::clamp(*options.LoopDelay, 0.0f, LONGEST_DELAY);
  _source->Place(worldPos, options.SpatialBlend, options.MaxDistance);
  _source->SetPitch(options.Pitch);
  // A loop with pauses is restarted by OnTimeUpdated. If the engine looped it as well, there would
  // be no pause.
  _source->SetLoop(options.IsLoop && !_loopWithDelay);
  _source->SetMute(false);
  WorldPos = ToV3i(worldPos);
  SetVolume(1);
}

void AudioSourceData::SetVolume(float ratio) {
  // With sound volume 0.5, music volume 0.4, base volume 0.2 and ratio 1, music gets 0.04 and
  // another sound 0.1.
  _source->SetVolume(_settings->SoundVolume() * (_isMusic ? _settings->MusicVolume() : 1) * _baseVolume * ratio);
}

void AudioSourceData::Play(float now) {
  _source->Play();
  _stopTime = now + _clip->Length;
  // A clip of 1.6 s with a delay of 0.2 s, played at 10, ends at 11.6 and starts again after 11.8.
  _resumeTime = _stopTime + _loopDelay;
  SetState(AudioSourceStateType::Playing);
}

void AudioSourceData::Stop(bool waitForEnd) {
  if (!waitForEnd) _source->Stop();
  SetState(waitForEnd ? AudioSourceStateType::Stopping : AudioSourceStateType::Stopped);
}

void AudioSourceData::OnTimeUpdated(float now) {
  switch (_state) {
    case AudioSourceStateType::Stopping:
      if (!_source->IsPlaying()) SetState(AudioSourceStateType::Stopped);
      return;
    case AudioSourceStateType::Playing:
      if (now <= _stopTime) return;
      // Stopping waits until the source is silent, so a clip that the engine loops stays in that
      // state and is heard until Stop(false).
      return SetState(_loopWithDelay ? AudioSourceStateType::Waiting : AudioSourceStateType::Stopping);
    case AudioSourceStateType::Waiting:
      if (now > _resumeTime) Play(now);
      return;
    case AudioSourceStateType::None:
    case AudioSourceStateType::Stopped:
      return;
  }
}

void AudioSourceData::OnPutToPool() {
  if (_source) _source->Stop();
  // Comes before the listeners are dropped, so they still hear of this change.
  SetState(AudioSourceStateType::None);
  StateChanged.Clear();
  if (!_isMusic) return;
  _source.reset();  // frees the memory of a music track: about a megabyte
  _clip.reset();
}

void AudioSourceData::SetState(AudioSourceStateType value) {
  const AudioSourceStateType old = std::exchange(_state, value);
  if (old != value) StateChanged.Raise(*this, old);
}

}  // namespace Qel::Quarvo
