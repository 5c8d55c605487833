// Writes what is heard into a WAV file, and beside it, in NAME.tsv, which sounds started when. For developers: it takes
// the place of the sound device. Main thread.
#pragma once
#include <filesystem>
#include <fstream>

#include "engine/audio/AudioSystem.h"
#include "engine/base/Event.h"

namespace Qel::Engine {

class SoundRecorder {
 public:
  SoundRecorder(AudioSystem& sounds, const std::filesystem::path& file);  // std::runtime_error if it cannot be written
  ~SoundRecorder();
  SoundRecorder(const SoundRecorder&) = delete;

 private:
  void WriteHead();
  void Take(std::span<const float> samples);

  AudioSystem& _sounds;
  std::ofstream _file, _list;
  uint32_t _count = 0;  // samples per channel
  Subscription _starts;
};

}  // namespace Qel::Engine
