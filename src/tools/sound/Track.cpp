#include "tools/sound/Track.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <utility>

#include "tools/sound/Loudness.h"
#include "tools/sound/Score.h"

namespace Qel::SoundTool {
namespace {

constexpr float ECHO = 2, PAUSE = 60;  // s; silence after a track that is looped

}  // namespace

TrackKind KindOf(const std::string& abc) {
  if (abc.find("%%quarvo biome\n") != abc.npos) return {true};
  if (abc.find("%%quarvo background\n") != abc.npos) return {false};
  throw std::runtime_error("A line \"%%quarvo biome\" or \"%%quarvo background\" is missing");
}

// Brings a wave back to its middle, which pressed peaks shift: takes away what swings slower than one hears.
static void Centre(Samples& samples) {
  constexpr float KEPT = 0.9995f;
  const auto channels = size_t(samples.Channels);
  for (size_t channel = 0; channel < channels; ++channel) {
    float before = 0, now = 0;
    for (size_t i = channel; i < samples.Values.size(); i += channels) {
      const float value = samples.Values[i];
      now = value - std::exchange(before, value) + KEPT * now;
      samples.Values[i] = now;
    }
  }
}

Samples MakeTrack(const std::string& abc) {
  const TrackKind kind = KindOf(abc);
  Samples track = PlayScore(abc);
  std::vector<float>& values = track.Values;
  float peak = 0;
  for (float value : values) peak = std::max(peak, std::abs(value));
  size_t end = values.size();  // cuts off the silence after the last echo
  while (end > 2 && std::abs(values[end - 1]) < 0.002f * peak) --end;
  end = (end + 1) / 2 * 2;
  values.resize(std::min(values.size(), end));
  const size_t fade = std::min(size_t(ECHO * RATE) * 2, values.size() / 4);
  for (size_t i = 0; i < fade; ++i)
    values[values.size() - 1 - i] *= std::min(1.0f, float(i / 2 * 2) / float(fade) * 1.5f);
  SetLoudness(track, kind.Level(), true);
  Centre(track);
  if (kind.IsBiome) values.resize(values.size() + size_t(PAUSE * RATE) * 2);
  return track;
}

}  // namespace Qel::SoundTool
