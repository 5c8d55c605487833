/*
 * Runs the sounds of all sources from two frame hooks. BeginVoice puts a voice into Playing; Step
 * then moves the voices on in time, drops those that have ended, and lets Choose give the loudest
 * ones an OpenAL source, while the rest go on silently by the clock. Short clips are decoded by
 * the worker and kept as one buffer per clip, long ones are fed piece by piece from a SoundStream.
 * With a mixer instead of a device, Step also renders the samples of the frame and hands them to
 * the listener.
 */
#include "engine/audio/AudioSystem.h"

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cassert>
#include <cmath>
#include <exception>
#include <limits>
#include <stdexcept>
#include <unordered_map>
#include <vector>

#include "engine/assets/Resources.h"
#include "engine/audio/Decoder.h"
#include "engine/audio/SoundStream.h"
#include "engine/audio/SoundWorker.h"
#include "engine/audio/Voice.h"
#include "engine/base/Log.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/platform/Window.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Engine {
namespace {

using Voice = AudioSource::Voice;

AudioSystem* current = nullptr;
// BeginVoice and EndVoice reach the system through this pointer; while it is null, playing a
// source has no effect.
AudioSystem::State* state = nullptr;
ObjectRef ears;

// The samples of a short clip.
struct Sound {
  // Weak, so that the table keeps no clip alive; ForgetSounds drops the entries whose clip is
  // gone.
  std::weak_ptr<AudioClip> Clip;
  struct Decoded {
    std::vector<int16_t> Samples;
    int Rate = 0;
    std::atomic<bool> IsDone = false;
  };
  std::shared_ptr<Decoded> Pending;
  ALuint Buffer = 0;  // OpenAL buffer; 0 with nothing pending: the clip is damaged
};

// Runs on the worker and makes no OpenAL calls. After an error Samples is empty, which Prepare
// takes for a damaged clip. IsDone is set all the same, or the voice would wait forever.
void Decode(const AudioClip& clip, Sound::Decoded& to) {
  try {
    Decoder decoder(clip.File);
    const auto channels = size_t(decoder.Channels());
    std::vector<int16_t> all(size_t(std::ceil(clip.Length * float(decoder.Rate()))) * channels);
    // The room is rounded up from the length, then cut to what was read, in whole groups of
    // channels: 7 values in stereo become 6.
    all.resize(decoder.Read(all) / channels * channels);
    to.Samples.resize(all.size() / channels);
    for (size_t i = 0; i < to.Samples.size(); ++i) {
      int sum = 0;
      for (size_t c = 0; c < channels; ++c) sum += all[i * channels + c];
      // The mean of the channels: 1000 on the left and 500 on the right give 750. The sum is an
      // int because it can exceed 16 bits.
      to.Samples[i] = int16_t(sum / int(channels));
    }
    to.Rate = decoder.Rate();
  } catch (const std::exception& error) {
    Log::Error("The sound " + clip.Name + " cannot be played: " + error.what());
  }
  // Pairs with the acquire in Prepare: once the main thread sees IsDone, it also sees the finished
  // Samples and Rate.
  to.IsDone.store(true, std::memory_order_release);
}

// OpenAL is right-handed: z changes its sign.
void Set(ALuint source, ALenum what, Vec3 value) { alSource3f(source, what, value.x, value.y, -value.z); }

}  // namespace

struct AudioSystem::State {
  State(Application& application, AudioSystem& self) : App(application), Self(self) {}

  Application& App;
  AudioSystem& Self;
  SoundWorker Worker;
  std::vector<Voice*> Playing;

  ALCdevice* Device = nullptr;
  ALCcontext* Context = nullptr;
  std::vector<ALuint> Free;  // OpenAL sources that no voice uses
  std::unordered_map<const AudioClip*, Sound> Sounds;
  bool IsPaused = false;
  Vec3 Ears{0};

  Listener Take;
  double Due = 0;     // samples that the mixer has to deliver since it was opened
  int64_t Mixed = 0;  // samples that it has delivered
  std::vector<float> Samples;
  std::vector<std::pair<float, Voice*>> Heard;  // voices by loudness
  std::array<Subscription, 2> Hooks;

  // --- The device

  void Open(ALCdevice* device, std::vector<ALCint> attributes) {
    Device = device;
    // OpenAL reads the attributes as pairs of key and value up to a closing 0, so anything else
    // has to stand before these.
    attributes.insert(attributes.end(), {ALC_OUTPUT_LIMITER_SOFT, ALC_TRUE, 0});
    Context = alcCreateContext(Device, attributes.data());
    if (!Context || !alcMakeContextCurrent(Context)) throw std::runtime_error("Sound cannot be mixed on this machine.");
    alDistanceModel(AL_LINEAR_DISTANCE_CLAMPED);
    Free.resize(VOICES);
    alGenSources(VOICES, Free.data());
  }

  // Voices stay in Playing and run on by the clock, so a device opened later can take them up
  // again. Silence comes first: it returns the sources to Free, from which they are deleted, and
  // detaches the buffers, which OpenAL does not delete while they are in use.
  void Close() {
    if (!Device) return;
    for (Voice* voice : Playing) Silence(*voice);
    if (Context) {
      alDeleteSources(ALsizei(Free.size()), Free.data());
      for (auto& [clip, sound] : Sounds) alDeleteBuffers(sound.Buffer ? 1 : 0, &sound.Buffer);
      alcMakeContextCurrent(nullptr);
      alcDestroyContext(std::exchange(Context, nullptr));
    }
    alcCloseDevice(std::exchange(Device, nullptr));
    Free.clear();
    Sounds.clear();
    Take = nullptr;
  }

  void CheckPause() {  // in every frame, also when there is nothing to do but to wait
    const IWindow* window = App.Window();
    const bool isPaused = window && window->IsMinimized();
    // Acts only when the state changes. A mixer needs no pausing, as Step asks it for nothing
    // while the window is minimized.
    if (std::exchange(IsPaused, isPaused) == isPaused || !Device || Take) return;
    isPaused ? alcDevicePauseSOFT(Device) : alcDeviceResumeSOFT(Device);
  }

  // --- Samples

  enum class Readiness { Ready, Later, Never };
  Readiness Prepare(const AudioClipPtr& clip) {
    Sound& sound = Sounds[clip.get()];
    if (sound.Clip.expired()) {  // the sound is new, or another clip lay at this address
      alDeleteBuffers(sound.Buffer ? 1 : 0, &sound.Buffer);
      sound = {clip, std::make_shared<Sound::Decoded>()};
      // The job shares ownership of the clip and the result, so it can finish even when Sounds is
      // cleared in the meantime.
      Worker.Add([clip, to = sound.Pending] { Decode(*clip, *to); });
      return Readiness::Later;
    }
    if (sound.Pending) {
      if (!sound.Pending->IsDone.load(std::memory_order_acquire)) return Readiness::Later;
      // The move empties Pending, so the samples are uploaded once. Without samples Buffer stays
      // 0, and later calls answer Never.
      const std::shared_ptr<Sound::Decoded> decoded = std::move(sound.Pending);
      if (!decoded->Samples.empty()) {
        alGenBuffers(1, &sound.Buffer);
        alBufferData(sound.Buffer, AL_FORMAT_MONO16, decoded->Samples.data(), ALsizei(decoded->Samples.size() * 2),
                     decoded->Rate);
      }
    }
    return sound.Buffer ? Readiness::Ready : Readiness::Never;
  }

  void ForgetSounds() {
    for (auto entry = Sounds.begin(); entry != Sounds.end();) {
      const Sound& sound = entry->second;
      if (sound.Clip.expired() && sound.Buffer) alDeleteBuffers(1, &sound.Buffer);
      entry = sound.Clip.expired() ? Sounds.erase(entry) : std::next(entry);
    }
  }

  // --- Voices

  float Loudness(const Voice& voice) const {
    if (voice.Stream) return std::numeric_limits<float>::max();  // streams always sound: they could not skip ahead
    if (voice.IsMuted) return 0;
    if (voice.SpatialBlend <= 0 || voice.MaxDistance <= 1) return voice.Volume;
    // Follows the linear distance model that Open selects, with the values from Tell: full up to
    // 1, falling evenly to MaxDistance. At distance 15.5 of 30 the share is 14.5 / 29 = 0.5, so a
    // fully spatial voice of volume 0.8 counts 0.4.
    const float share = (std::min(glm::length(voice.Position - Ears), voice.MaxDistance) - 1) / (voice.MaxDistance - 1);
    return voice.Volume * (1 - voice.SpatialBlend * std::max(share, 0.0f));
  }

  // Takes the output away, but leaves the voice in Playing. Stopping marks the queued buffers as
  // processed, and only such buffers can be unqueued. Those of a stream belong to this voice alone
  // and are deleted; the buffer of a short clip is shared and stays.
  void Silence(Voice& voice) {
    if (!voice.Output) return;
    const ALuint output = std::exchange(voice.Output, 0);
    alSourceStop(output);
    if (voice.Stream) {
      ALint queued = 0;
      alGetSourcei(output, AL_BUFFERS_QUEUED, &queued);
      std::vector<ALuint> buffers(static_cast<size_t>(queued));
      alSourceUnqueueBuffers(output, queued, buffers.data());
      alDeleteBuffers(queued, buffers.data());
    }
    alSourcei(output, AL_BUFFER, 0);
    Free.push_back(output);
  }

  // Free must not be empty. Choose sees to that by silencing the voices that lost before it hands
  // out outputs.
  void TakeOutput(Voice& voice) {
    voice.Output = Free.back();
    Free.pop_back();
    // The source still has the settings of the voice that used it before, so Tell must write them
    // all.
    voice.HasChanged = true;
    if (voice.Stream) return;
    alSourcei(voice.Output, AL_BUFFER, ALint(Sounds[voice.Clip.get()].Buffer));
  }

  void Tell(Voice& voice) {
    const ALuint output = voice.Output;
    const bool isPlaced = voice.SpatialBlend > 0;
    // A voice that is not placed sits at the listener itself: position 0, relative to the ears.
    alSourcei(output, AL_SOURCE_RELATIVE, !isPlaced);
    alSourcei(output, AL_SOURCE_SPATIALIZE_SOFT, isPlaced ? AL_TRUE : AL_AUTO_SOFT);
    Set(output, AL_POSITION, isPlaced ? voice.Position : Vec3(0));
    alSourcef(output, AL_ROLLOFF_FACTOR, voice.SpatialBlend);
    alSourcef(output, AL_REFERENCE_DISTANCE, 1);
    alSourcef(output, AL_MAX_DISTANCE, std::max(voice.MaxDistance, 1.0f));
    alSourcef(output, AL_PITCH, voice.Pitch);
    alSourcef(output, AL_GAIN, voice.IsMuted ? 0 : voice.Volume);
    if (!voice.Stream) alSourcei(output, AL_LOOPING, voice.IsLoop);
    voice.HasChanged = false;
  }

  void Feed(Voice& voice) {
    constexpr int QUEUED = 3;
    const ALuint output = voice.Output;
    ALint played = 0, queued = 0;
    alGetSourcei(output, AL_BUFFERS_PROCESSED, &played);
    alGetSourcei(output, AL_BUFFERS_QUEUED, &queued);
    // Played pieces go first, then the queue is filled up to three. At half a second each, that
    // bridges about 1.5 s at normal pitch.
    for (; played > 0; --played, --queued) {
      ALuint buffer;
      alSourceUnqueueBuffers(output, 1, &buffer);
      alDeleteBuffers(1, &buffer);
    }
    for (; queued < QUEUED; ++queued) {
      const std::optional<SoundStream::Piece> piece = voice.Stream->Take();
      if (!piece) break;
      ALuint buffer;
      alGenBuffers(1, &buffer);
      alBufferData(buffer, piece->Channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16, piece->Samples.data(),
                   ALsizei(piece->Samples.size() * 2), piece->Rate);
      alSourceQueueBuffers(output, 1, &buffer);
    }
    voice.Stream->Ask(Worker, voice.IsLoop);
    // An empty queue alone is not the end, since the worker may just be late.
    if (queued == 0 && voice.Stream->IsOver()) voice.IsPlaying = false;
  }

  // Moves the time of a sound on, whether it is heard or not.
  void Advance(Voice& voice) {
    if (voice.IsWaiting) return;
    // Time in the clip, not in the world: 0.02 s at pitch 1.5 move it on by 0.03 s.
    voice.At += double(Time::Delta() * voice.Pitch);
    if (voice.Output && voice.Stream) {
      Feed(voice);
    } else if (voice.Output) {
      ALint now;
      alGetSourcei(voice.Output, AL_SOURCE_STATE, &now);
      voice.IsPlaying = now != AL_STOPPED;
    } else {
      // Without an output there is nothing to ask, so the clock decides when the sound ends.
      voice.IsPlaying = voice.IsLoop || voice.At < voice.Clip->Length;
    }
    if (voice.IsLoop && voice.At >= voice.Clip->Length) voice.At = std::fmod(voice.At, double(voice.Clip->Length));
  }

  // Gives the loudest voices an output, and starts those that have just got one.
  void Choose() {
    Heard.clear();
    // An index stays valid when Playing grows, and the new voices are still reached in this pass.
    for (size_t i = 0; i < Playing.size(); ++i) {  // handlers of Started may start other sounds
      Voice* voice = Playing[i];
      bool canSound = Context;
      if (voice->IsWaiting) {
        if (Context && !voice->Clip->IsStreamed()) {
          const Readiness readiness = Prepare(voice->Clip);
          // The voice keeps waiting, and Advance holds its clock, so nothing of its beginning is
          // lost to decoding.
          if (readiness == Readiness::Later) continue;
          canSound = readiness == Readiness::Ready;
        } else if (Context) {
          voice->Stream = std::make_shared<SoundStream>(voice->Clip);
        }
        voice->IsWaiting = false;
        // Raised once per start, before it is known whether the voice gets an output; sounds too
        // quiet to be heard are reported too.
        Self.Started.Raise({*voice->Clip, voice->Position, voice->SpatialBlend, voice->Volume, voice->Pitch});
      } else if (Context && !voice->Output && !voice->Stream) {
        // An unheard voice gets no output for its last 0.05 s: a clip of 2 s is left silent from
        // 1.95 s on.
        const bool isEnding = !voice->IsLoop && voice->At > voice->Clip->Length - 0.05f;
        canSound = !isEnding && !voice->Clip->IsStreamed() && Prepare(voice->Clip) == Readiness::Ready;
      }
      // Of two equally loud voices, the one that is heard goes on.
      const float loudness = canSound ? Loudness(*voice) * (voice->Output ? 1.1f : 1) : 0;
      if (loudness > 0)
        Heard.emplace_back(loudness, voice);
      else
        Silence(*voice);
    }
    if (Heard.size() > VOICES) {
      // Brings the 64 loudest to the front in no particular order, which is cheaper than sorting
      // and enough here.
      std::ranges::nth_element(Heard, Heard.begin() + VOICES, std::greater());
      for (size_t i = VOICES; i < Heard.size(); ++i) Silence(*Heard[i].second);
      Heard.resize(VOICES);
    }
    for (auto [loudness, voice] : Heard) {
      const bool isNew = !voice->Output;
      if (isNew) TakeOutput(*voice);
      if (voice->HasChanged) Tell(*voice);
      if (voice->Stream && isNew) Feed(*voice);
      ALint now = AL_PLAYING;
      // A stream is asked each time, because its source stops when the pieces run out too early
      // and has to be started again once more have come.
      if (isNew || voice->Stream) alGetSourcei(voice->Output, AL_SOURCE_STATE, &now);
      if (now == AL_PLAYING) continue;
      alSourcePlay(voice->Output);
      // A voice that was unheard for a while joins in where its clock stands, not at the
      // beginning.
      if (isNew && !voice->Stream && voice->At > 0) alSourcef(voice->Output, AL_SEC_OFFSET, ALfloat(voice->At));
    }
  }

  void Step() {
    // Stops the clocks of the voices as well, so sounds without an output do not run ahead while
    // the window is minimized.
    if (IsPaused) return;
    if (Context) {
      alcSuspendContext(Context);  // all changes are heard together
      // Without such an object the listener stays where it was last.
      if (SceneObject* object = ears.Get()) {
        const Transform& place = object->Pose;
        Ears = place.Position();
        const Vec3 forward = place.Forward(), up = place.Up();
        const ALfloat orientation[] = {forward.x, forward.y, -forward.z, up.x, up.y, -up.z};
        alListener3f(AL_POSITION, Ears.x, Ears.y, -Ears.z);
        alListenerfv(AL_ORIENTATION, orientation);
      }
    }
    for (Voice* voice : Playing) Advance(*voice);
    std::erase_if(Playing, [this](Voice* voice) {
      if (voice->IsPlaying) return false;
      // Has to come before the stream is released: Silence looks at Stream to know that there are
      // queued buffers to delete.
      Silence(*voice);
      voice->Stream.reset();
      return true;
    });
    Choose();
    if (!Context) return;
    if (Time::Frame() % 1024 == 0) ForgetSounds();
    alcProcessContext(Context);
    if (Take) Mix();
  }

  void Mix() {
    Due += double(Time::Delta()) * SAMPLES_PER_SECOND;
    // The total is rounded, not each frame, so errors do not add up. Frames of 0.016 s are 705.6
    // samples long and get 706, 705, 706.
    const int64_t count = std::llround(Due) - Mixed;
    Samples.resize(size_t(count) * 2);
    alcRenderSamplesSOFT(Device, Samples.data(), ALCsizei(count));
    Mixed += count;
    Take(Samples);
  }
};

namespace Detail {

// Keeps the address of the voice until it ends or EndVoice is called, so the voice must not move
// or die before.
void BeginVoice(Voice& voice) {
  if (!state) return;
  voice.IsPlaying = voice.IsWaiting = true;
  voice.At = 0;
  state->Playing.push_back(&voice);
}

void EndVoice(Voice& voice) {
  voice.IsPlaying = false;
  if (state) {
    state->Silence(voice);
    std::erase(state->Playing, &voice);
  }
  voice.Stream.reset();
}

}  // namespace Detail

void Audio::SetListener(ObjectRef object) { ears = object; }

AudioSystem::AudioSystem(Application& application) : _state(new State(application, *this)) {
  assert(!current && "one at a time");
  current = this;
  state = _state.get();
  Resources::Register<AudioClip>(
      {.Name = "sound", .Extensions = {".ogg"}, .Read = [](const AssetSource& source) -> std::shared_ptr<void> {
         // The name is what follows the last slash. Without a slash, rfind gives npos, and adding
         // 1 wraps it to 0: the whole path.
         return std::make_shared<AudioClip>(source.Path.substr(source.Path.rfind('/') + 1), source.Content);
       }});
  FrameLoop& frames = application.Frames();
  state->Hooks = {frames.AddHook(Step::Events, Delegate<>::Bind<&State::CheckPause>(state)),
                  frames.AddHook(Step::Layout, Delegate<>::Bind<&State::Step>(state))};
  frames.AddBusyTest(Delegate<bool&>::Bind<&SoundWorker::IsBusy>(&state->Worker));
}

AudioSystem::~AudioSystem() {
  // The delegate does not keep the worker alive, so it is removed before the state goes. An equal
  // one is enough to find it.
  _state->App.Frames().RemoveBusyTest(Delegate<bool&>::Bind<&SoundWorker::IsBusy>(&_state->Worker));
  Close();
  // Sources may outlive the system; with this, their Stop finds nothing to end.
  for (Voice* voice : _state->Playing) voice->IsPlaying = false;
  ears = nullptr;
  state = nullptr;
  current = nullptr;
}

AudioSystem* AudioSystem::Current() { return current; }

bool AudioSystem::OpenDevice() {
  Close();
  ALCdevice* device = alcOpenDevice(nullptr);
  if (device) try {
      _state->Open(device, {});
      return true;
    } catch (const std::runtime_error&) {
      // Open stores the device before it can throw, so Close finds it and releases it.
      Close();
    }
  Log::Info("There is no sound device: the game is silent.");
  return false;
}

void AudioSystem::OpenMixer(Listener take) {
  Close();
  ALCdevice* device = alcLoopbackOpenDeviceSOFT(nullptr);
  if (!device) throw std::runtime_error("Sound cannot be mixed on this machine.");
  _state->Open(device, {ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT, ALC_FORMAT_TYPE_SOFT, ALC_FLOAT_SOFT, ALC_FREQUENCY,
                        SAMPLES_PER_SECOND, ALC_HRTF_SOFT, ALC_FALSE});
  // Set after the call to Close above, which clears the listener.
  _state->Take = std::move(take);
  _state->Due = 0;
  _state->Mixed = 0;
}

void AudioSystem::Close() { _state->Close(); }

}  // namespace Qel::Engine
