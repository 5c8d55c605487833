/*
 * Takes over the audio system with a mixer and turns its float samples into a 16-bit stereo WAV
 * file. The head is written twice: first as a placeholder that moves the samples to their place,
 * then with the final size.
 */
#include "engine/audio/SoundRecorder.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <stdexcept>
#include <vector>

#include "engine/audio/AudioClip.h"

namespace Qel::Engine {
namespace {

constexpr uint32_t CHANNELS = 2, BYTES = 2, RATE = AudioSystem::SAMPLES_PER_SECOND;

}  // namespace

SoundRecorder::SoundRecorder(AudioSystem& sounds, const std::filesystem::path& file)
    : _sounds(sounds), _file(file, std::ios::binary), _list(std::filesystem::path(file).replace_extension(".tsv")) {
  if (!_file || !_list) throw std::runtime_error("The sound cannot be written into " + file.string());
  WriteHead();
  _list << "seconds\tclip\tx\ty\tz\tspatial\tvolume\tpitch\n";
  sounds.OpenMixer([this](std::span<const float> samples) { Take(samples); });
  _starts = sounds.Started.Subscribe([this](const AudioSystem::Start& start) {
    // The samples written so far give the time within the WAV file: 22050 are 0.5 s.
    _list << float(_count) / RATE << '\t' << start.Clip.Name << '\t' << start.Position.x << '\t' << start.Position.y
          << '\t' << start.Position.z << '\t' << start.SpatialBlend << '\t' << start.Volume << '\t' << start.Pitch
          << '\n';
  });
}

SoundRecorder::~SoundRecorder() {
  // Ends the calls to Take, which use this object, before the sizes are written.
  _sounds.Close();
  WriteHead();  // now that the length is known
}

void SoundRecorder::WriteHead() {
  const auto number = [this](uint32_t value, int length) {
    // WAV numbers have their lowest byte first.
    for (int i = 0; i < length; ++i) _file.put(char(value >> 8 * i));
  };
  const uint32_t size = _count * CHANNELS * BYTES;
  _file.seekp(0);
  _file << "RIFF";
  // Counts what follows this field: the head has 44 bytes, less the 8 up to here.
  number(size + 36, 4);
  _file << "WAVEfmt ";
  number(16, 4);
  number(1, 2);
  number(CHANNELS, 2);
  number(RATE, 4);
  number(RATE * CHANNELS * BYTES, 4);
  number(CHANNELS * BYTES, 2);
  number(BYTES * 8, 2);
  _file << "data";
  number(size, 4);
}

void SoundRecorder::Take(std::span<const float> samples) {
  std::vector<char> bytes;
  bytes.reserve(samples.size() * BYTES);
  for (const float sample : samples) {
    // Louder samples are cut off, as they would wrap around in 16 bits: 1.5 becomes 32767.
    const auto value = int16_t(std::lround(std::clamp(sample, -1.0f, 1.0f) * INT16_MAX));
    bytes.push_back(char(value & 0xff));
    bytes.push_back(char(value >> 8));
  }
  _file.write(bytes.data(), std::streamsize(bytes.size()));
  _count += uint32_t(samples.size()) / CHANNELS;
}

}  // namespace Qel::Engine
