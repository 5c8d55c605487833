// Mixes what all sources play: 64 voices, the loudest. It stays silent until a device or a mixer is opened; sources run
// their length in any case. One at a time, made after the scenes. Main thread.
#pragma once
#include <functional>
#include <memory>
#include <span>

#include "engine/base/Event.h"
#include "engine/base/Vec.h"

namespace Qel::Engine {

class Application;
class AudioClip;

class AudioSystem {
 public:
  static constexpr int VOICES = 64, SAMPLES_PER_SECOND = 44100;

  explicit AudioSystem(Application& application);
  ~AudioSystem();
  AudioSystem(const AudioSystem&) = delete;

  static AudioSystem* Current();  // may be null

  bool OpenDevice();  // the machine's; without one a line in the log says so
  // Instead of a device: gets what each frame sounds like, exactly as long as the frame lasts. Left and right take
  // turns. std::runtime_error when there can be none.
  using Listener = std::function<void(std::span<const float> samples)>;
  void OpenMixer(Listener take);
  void Close();

  struct Start {
    const AudioClip& Clip;
    Vec3 Position;
    float SpatialBlend, Volume, Pitch;
  };
  Event<const Start&> Started;

  struct State;

 private:
  std::unique_ptr<State> _state;
};

}  // namespace Qel::Engine
