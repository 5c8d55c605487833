#include "tools/sound/Loudness.h"

#include <ebur128.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

namespace Qel::SoundTool {
namespace {

// The highest peaks, in dB. Coding adds a little to them, and more to music.
constexpr float LOUDEST = -2.5f, LOUDEST_MUSIC = -3.2f;

float Factor(float decibels) { return std::pow(10.0f, decibels / 20); }

// Presses down peaks: straight up to `knee`, then ever flatter towards 1.
float Press(float value) {
  constexpr float knee = 0.6f;
  const float size = std::abs(value);
  if (size <= knee) return value;
  const float over = (size - knee) / (1 - knee);
  return std::copysign(knee + (1 - knee) * std::tanh(over), value);
}

}  // namespace

Loudness Measure(const Samples& samples, bool isMusic) {
  const int mode = EBUR128_MODE_I | EBUR128_MODE_M | EBUR128_MODE_TRUE_PEAK;
  ebur128_state* state = ebur128_init(unsigned(samples.Channels), RATE, mode);
  Loudness found;
  double value = -HUGE_VAL;
  if (isMusic) {
    ebur128_add_frames_float(state, samples.Values.data(), samples.Count());
    ebur128_loudness_global(state, &value);
  } else {  // a short sound is measured with the silence around it
    Samples longer = samples;
    longer.Values.resize(longer.Values.size() + size_t(RATE * 2 / 5 * samples.Channels));
    constexpr size_t STEP = RATE / 100;
    const auto channels = size_t(samples.Channels);
    for (size_t at = 0; at < longer.Count(); at += STEP) {
      ebur128_add_frames_float(state, longer.Values.data() + at * channels, std::min(STEP, longer.Count() - at));
      double now;
      if (ebur128_loudness_momentary(state, &now) == EBUR128_SUCCESS) value = std::max(value, now);
    }
  }
  found.Lufs = std::max(float(value), -100.0f);
  for (int c = 0; c < samples.Channels; ++c) {
    double peak = 0;
    ebur128_true_peak(state, unsigned(c), &peak);
    found.Peak = std::max(found.Peak, 20 * std::log10(std::max(float(peak), 1e-5f)));
  }
  ebur128_destroy(&state);
  return found;
}

void SetLoudness(Samples& samples, float lufs, bool isMusic) {
  const float loudest = isMusic ? LOUDEST_MUSIC : LOUDEST;
  for (int pass = 0; pass < 8; ++pass) {
    const Loudness now = Measure(samples, isMusic);
    const float gain = lufs - now.Lufs;
    if (now.Lufs <= -99 || (std::abs(gain) < 0.1f && now.Peak <= loudest)) return;
    const float factor = Factor(gain), top = Factor(loudest);
    const bool isTooHigh = now.Peak + gain > loudest;
    for (float& value : samples.Values) value = isTooHigh ? Press(value * factor / top * 1.02f) * top : value * factor;
    if (!isTooHigh) return;  // the limiter changed nothing, so the loudness is right
  }
}

}  // namespace Qel::SoundTool
