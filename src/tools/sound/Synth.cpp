/*
 * Builds sounds by adding layers to one buffer, which is treated as a single channel. Each layer
 * gets its stretch from Room, shapes it with an Envelope and fills it with sines or with noise and
 * pulses sent through Filters; At moves pitches along a Path. Layers draw from the Dice they are
 * given, so changing the order of layers, or the number of draws in one, changes what follows.
 * Soften rewrites the buffer instead of adding to it, so it belongs after the layers it should
 * affect.
 */
#include "tools/sound/Synth.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Qel::SoundTool {
namespace {

constexpr float TURN = 2 * std::numbers::pi_v<float>;

// The samples of `to` from `start` on; makes room for as many as `seconds` need.
float* Room(Samples& to, float start, float seconds, size_t& count) {
  // `start` must not be negative, as it becomes an index. The pointer that is returned holds only
  // until the next call for the same sound, because resize may move the values.
  const auto first = size_t(start * RATE);
  count = size_t(std::max(seconds, 0.0f) * RATE) + 1;
  if (to.Values.size() < first + count) to.Values.resize(first + count);
  return to.Values.data() + first;
}

// Splits a sound into what lies below, around and above a pitch.
class Filter {
 public:
  // Leaves the memory of the filter alone, so a sweep can retune it in the middle of a sound. The
  // pitch is bounded because tan grows without limit towards half of RATE.
  void Tune(float pitch, float width) {  // `width`: 1.4 lets through much, 0.1 rings
    _g = std::tan(std::numbers::pi_v<float> * std::clamp(pitch, 10.0f, 18000.0f) / RATE);
    _k = width;
    _a = 1 / (1 + _g * (_g + _k));
  }
  // Takes the next sample; the three results hold until the next call. Below, Above and Around
  // times the width add up to the input. The filter remembers what came before, so samples must
  // come in order and each sound needs a filter of its own.
  void Take(float value) {
    const float high = value - _second, around = _a * (_g * high + _first);
    const float below = _second + _g * around;
    Around = around;
    Below = below;
    Above = value - _k * around - below;
    _first = 2 * around - _first;
    _second = 2 * below - _second;
  }
  float Below = 0, Around = 0, Above = 0;

 private:
  float _g = 0, _k = 1, _a = 1, _first = 0, _second = 0;
};

}  // namespace

float At(const Path& path, float share) {
  if (path.size() < 2) return path.empty() ? 0 : path[0];
  const float at = std::clamp(share, 0.0f, 1.0f) * float(path.size() - 1);
  // At a share of 1 this stays one short of the last point, so that path[i + 1] exists.
  const size_t i = std::min(size_t(at), path.size() - 2);
  const float rest = at - float(i), smooth = rest * rest * (3 - 2 * rest);
  // Moves by ratios, as pitch is heard: halfway from 200 to 800 is 400, not 500. Values must
  // therefore be above zero. The smoothed share makes the curve level out at each point.
  return path[i] * std::pow(path[i + 1] / path[i], smooth);
}

float Envelope::operator()(float time) const {
  // Rises from 0 to 1 along half a cosine, without a corner at either end. An Attack of 0 skips
  // this line, and with it the division.
  if (time < Attack) return 0.5f - 0.5f * std::cos(time / Attack * TURN / 2);
  time -= Attack + Hold;
  // Length() ends after six decays, where about 0.0025 is left, so the cut is hardly heard.
  return time < 0 ? 1 : std::exp(-time / Decay);
}

void AddKnock(Samples& to, const Envelope& shape, const std::vector<float>& partials, Dice& dice) {
  for (size_t i = 0; i < partials.size(); ++i) {
    const float order = float(i), pitch = partials[i] * dice.Next(0.99f, 1.01f);
    Envelope own = shape;
    // The third partial, with order 2, dies away 1.9 times as fast as the first and starts at
    // 1/2.8 of its gain, before chance is added.
    own.Decay = shape.Decay / (1 + 0.45f * order);
    size_t count;
    float* samples = Room(to, shape.Start, own.Length(), count);
    const float gain = shape.Gain / (1 + 0.9f * order) * dice.Next(0.85f, 1);
    for (size_t n = 0; n < count; ++n) {
      const float time = float(n) / RATE;
      // A struck string or plate is a little tighter at first, and sounds higher.
      const float bend = 1 + 0.04f * std::exp(-time / 0.008f);
      samples[n] += gain * own(time) * std::sin(TURN * pitch * time * bend);
    }
  }
}

void AddNoise(Samples& to, const Envelope& shape, Band from, Band end, Dice& dice) {
  size_t count;
  float* samples = Room(to, shape.Start, shape.Length(), count);
  Filter low, high, again;
  // The bands reach their end after two decays, when 0.14 of the loudness is left. Spread over the
  // whole Length(), much of the movement would be too quiet to hear.
  const float length = shape.Attack + shape.Hold + shape.Decay * 2;
  // A narrow band lets less noise through and gets more gain: 3600 Hz of width gives a factor of
  // 1, 600 Hz a factor of 2. Only the first band counts, so the gain stays fixed while the band
  // moves.
  const float gain = shape.Gain * 1.6f * std::sqrt(4000 / (from.High - from.Low + 400));
  for (size_t n = 0; n < count; ++n) {
    const float time = float(n) / RATE;
    // Tuning costs a tangent and powers, so it is done once in 32 samples. The first sample is
    // among them, so no filter runs untuned.
    if (n % 32 == 0) {
      low.Tune(At({from.Low, end.Low}, time / length), 1.2f);
      high.Tune(At({from.High, end.High}, time / length), 1.2f);
      again.Tune(At({from.High, end.High}, time / length) * 1.3f, 1.4f);
    }
    low.Take(dice.Next(-1, 1));
    high.Take(low.Above);
    // A second low-pass, a little higher, makes the upper edge steeper.
    again.Take(high.Below);
    samples[n] += gain * shape(time) * again.Below;
  }
}

void AddGrains(Samples& to, const Envelope& each, int count, float over, float bunch, Band band, Dice& dice) {
  for (int i = 0; i < count; ++i) {
    Envelope grain = each;
    // With a `bunch` of 2, a draw of 0.5 lands at a quarter of `over`; with 1 the grains spread
    // evenly.
    const float late = std::pow(dice.Next(), bunch);
    grain.Start += over * late;
    // Bunched grains also get softer the later they come, down to nothing at the end of `over`.
    if (bunch > 1) grain.Gain *= 1 - late * late;
    const float size = dice.Next();
    // The square makes loud grains rare: a draw of 0.5 gives a gain of 0.44, not 0.63.
    grain.Gain *= 0.25f + 0.75f * size * size;
    grain.Decay *= dice.Next(0.6f, 1.4f);
    // Spreads the pitches evenly over octaves rather than over Hz, so the lower edge must be above
    // zero.
    const float pitch = band.Low * std::pow(band.High / band.Low, dice.Next());
    size_t length;
    float* samples = Room(to, grain.Start, grain.Length(), length);
    Filter ring;
    ring.Tune(pitch, 0.35f);
    for (size_t n = 0; n < length; ++n) {
      ring.Take(dice.Next(-1, 1));
      samples[n] += grain.Gain * grain(float(n) / RATE) * ring.Around * 1.8f;
    }
  }
}

void AddBubbles(Samples& to, const Envelope& each, int count, float over, float from, float end, Dice& dice) {
  for (int i = 0; i < count; ++i) {
    Envelope bubble = each;
    // A single bubble is played exactly as given and draws nothing from the dice.
    if (count > 1) {
      bubble.Start += over * dice.Next();
      bubble.Gain *= dice.Next(0.4f, 1);
    }
    const float scale = count > 1 ? dice.Next(0.8f, 1.3f) : 1;
    size_t length;
    float* samples = Room(to, bubble.Start, bubble.Length(), length);
    float phase = 0;
    for (size_t n = 0; n < length; ++n) {
      const float time = float(n) / RATE;
      // The phase counts turns and is summed step by step: multiplying the time by a pitch that
      // moves would give wrong pitches.
      phase += At({from * scale, end * scale}, time / (bubble.Attack + bubble.Hold + bubble.Decay * 2)) / RATE;
      samples[n] += bubble.Gain * bubble(time) * std::sin(TURN * phase);
    }
  }
}

void AddPluck(Samples& to, const Envelope& each, const Path& notes, float step) {
  for (size_t i = 0; i < notes.size(); ++i) {
    constexpr float PARTIALS[][3] = {{1, 1, 1}, {2, 0.25f, 0.6f}, {3.9f, 0.2f, 0.25f}, {9.2f, 0.04f, 0.1f}};
    for (const auto& [order, gain, decay] : PARTIALS) {
      // Leaves out shrill partials: a note of 800 Hz loses its last one, at 7360 Hz.
      if (notes[i] * order > 7000) continue;
      Envelope own = each;
      own.Decay *= decay;
      size_t count;
      float* samples = Room(to, each.Start + step * float(i), own.Length(), count);
      for (size_t n = 0; n < count; ++n) {
        const float time = float(n) / RATE;
        samples[n] += each.Gain * gain * own(time) * std::sin(TURN * notes[i] * order * time);
      }
    }
  }
}

void AddCreak(Samples& to, const Envelope& shape, const Path& rate, const std::vector<float>& partials, Dice& dice) {
  size_t count;
  float* samples = Room(to, shape.Start, shape.Length(), count);
  std::vector<Filter> rings(partials.size());
  // So narrow a filter rings on after a pulse, which gives the creak its pitches.
  for (size_t i = 0; i < partials.size(); ++i) rings[i].Tune(partials[i], 0.06f);
  const float length = shape.Attack + shape.Hold + shape.Decay * 2;
  float next = 0, force = 0;
  for (size_t n = 0; n < count; ++n) {
    const float time = float(n) / RATE;
    if (time >= next) {
      // The gap is one over the rate, give or take 40%: at 50 pulses a second it is 12 to 28 ms.
      // The rate must not be zero.
      next = time + dice.Next(0.6f, 1.4f) / At(rate, time / length);
      force = dice.Next(0.5f, 1);
    }
    float sum = 0;
    for (size_t i = 0; i < rings.size(); ++i) {
      rings[i].Take(force * dice.Next(0.6f, 1.4f));
      sum += rings[i].Around / (1 + 0.6f * float(i));
    }
    // Halves the force about every ten samples, so each pulse is a short burst of noise.
    force *= 0.93f;
    samples[n] += shape.Gain * 0.5f * shape(time) * sum;
  }
}

void AddVoice(Samples& to, const Envelope& shape, const Throat& throat, Dice& dice) {
  size_t count;
  float* samples = Room(to, shape.Start, shape.Length(), count);
  std::vector<Filter> formants(throat.Formants.size());
  for (size_t i = 0; i < formants.size(); ++i) formants[i].Tune(throat.Formants[i], 0.16f + 0.05f * float(i));
  const float length = shape.Attack + shape.Hold + shape.Decay * 2;
  float phase = 0, jitter = 1, force = 1, drift = 0;
  for (size_t n = 0; n < count; ++n) {
    const float time = float(n) / RATE;
    const float tremble = 1 + throat.Tremble * std::sin(TURN * throat.TrembleRate * time);
    phase += At(throat.Pitch, time / length) * jitter * tremble / RATE;
    if (phase >= 1) {
      phase -= 1;
      // Roughness changes only where a new pulse begins, so no pulse is bent midway. Part of the
      // old drift is kept, which lets the pitch wander instead of leaping.
      drift = 0.6f * drift + 0.4f * dice.Next(-1, 1);
      jitter = 1 + 0.12f * throat.Rough * drift;
      force = 1 - 0.7f * throat.Rough * dice.Next();
    }
    // The folds of a voice open slowly and fall shut.
    const float open = phase < 0.6f    ? 0.5f - 0.5f * std::cos(TURN * phase / 0.9f)
                       : phase < 0.72f ? 1 - (phase - 0.6f) / 0.12f
                                       : 0;
    // Breath is loudest while the folds are open, but 0.3 of it remains when they are shut.
    const float air = throat.Breath * dice.Next(-1, 1) * (0.3f + open);
    // Taking 0.35 away lets the pulse swing from -0.35 to 0.65, around zero rather than above it.
    // A quarter goes past the formants directly.
    float sum = 0.25f * force * (open - 0.35f);
    for (size_t i = 0; i < formants.size(); ++i) {
      formants[i].Take(force * (open - 0.35f) + air);
      sum += formants[i].Around * (i == 0 ? 1 : 0.8f / float(i));
    }
    samples[n] += shape.Gain * shape(time) * sum;
  }
}

// One set of filters runs through the values in order, so they must belong to one channel. The
// first takes away the lows; the other two together cut the highs more steeply than one would.
void Soften(Samples& samples, float low, float high) {
  Filter first, second, third;
  first.Tune(low, 1.4f);
  second.Tune(high, 1.2f);
  third.Tune(high * 1.1f, 1.4f);
  for (float& value : samples.Values) {
    first.Take(value);
    second.Take(first.Above);
    third.Take(second.Below);
    value = third.Below;
  }
}

}  // namespace Qel::SoundTool
