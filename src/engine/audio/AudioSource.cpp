/*
 * Keeps the settings and progress of one sound in a Voice that the audio system works on. The
 * setters write a field and raise HasChanged; OpenAL hears of it in the next frame in which the
 * voice has an output.
 */
#include "engine/audio/AudioSource.h"

#include <algorithm>

#include "engine/audio/SoundStream.h"
#include "engine/audio/Voice.h"

namespace Qel::Engine {

AudioSource::AudioSource(AudioClipPtr clip) : _voice(new Voice{.Clip = std::move(clip)}) {}
AudioSource::~AudioSource() { Stop(); }

const AudioClipPtr& AudioSource::Clip() const { return _voice->Clip; }
bool AudioSource::IsPlaying() const { return _voice->IsPlaying; }

void AudioSource::Place(Vec3 position, float spatialBlend, float maxDistance) {
  _voice->Position = position;
  _voice->SpatialBlend = spatialBlend;
  _voice->MaxDistance = maxDistance;
  _voice->HasChanged = true;
}

void AudioSource::Play() {
  // BeginVoice appends the voice to the list of playing ones, so it has to leave that list first
  // or it would stand there twice.
  Stop();
  Detail::BeginVoice(*_voice);
}

void AudioSource::Stop() {
  if (_voice->IsPlaying) Detail::EndVoice(*_voice);
}

void AudioSource::SetLoop(bool on) {
  _voice->IsLoop = on;
  _voice->HasChanged = true;
}
void AudioSource::SetPitch(float pitch) {
  _voice->Pitch = std::clamp(pitch, 0.5f, 2.5f);
  _voice->HasChanged = true;
}
void AudioSource::SetVolume(float volume) {
  _voice->Volume = std::clamp(volume, 0.0f, 1.0f);
  _voice->HasChanged = true;
}
void AudioSource::SetMute(bool on) {
  _voice->IsMuted = on;
  _voice->HasChanged = true;
}

}  // namespace Qel::Engine
