// The layers that sounds are made of. Each adds itself to a sound, at `Start`; all times are in seconds, all pitches
// and bands in Hz. The same numbers and the same generator give the same sound.
#pragma once

#include <cstdint>
#include <random>
#include <vector>

#include "tools/sound/Samples.h"

namespace Qel::SoundTool {

class Dice {  // random numbers, the same on every machine
 public:
  explicit Dice(uint32_t seed) : _numbers(seed) {}
  float Next() { return float(_numbers() >> 8) / float(1 << 24); }  // 0 to 1
  float Next(float from, float to) { return from + (to - from) * Next(); }

 private:
  std::mt19937 _numbers;
};

using Path = std::vector<float>;  // a curve: values at equal distances in time
float At(const Path& path, float share);

struct Envelope {
  float Start = 0, Gain = 1;
  float Attack = 0.002f, Hold = 0, Decay = 0.05f;  // Decay: time until a third is left

  float Length() const { return Attack + Hold + Decay * 6; }
  float operator()(float time) const;
};

struct Band {
  float Low = 100, High = 5000;
};

// Partials that die away, the higher the sooner: knocks on wood, stone, metal or glass.
void AddKnock(Samples& to, const Envelope& shape, const std::vector<float>& partials, Dice& dice);
// Hiss between two pitches, which may move to others.
void AddNoise(Samples& to, const Envelope& shape, Band from, Band end, Dice& dice);
// Many tiny knocks: gravel, leaves, fire, rain. More of them come early for a `bunch` above 1.
void AddGrains(Samples& to, const Envelope& each, int count, float over, float bunch, Band band, Dice& dice);
// Short sines that rise.
void AddBubbles(Samples& to, const Envelope& each, int count, float over, float from, float end, Dice& dice);
// Notes one after the other, like keys of wood.
void AddPluck(Samples& to, const Envelope& each, const Path& notes, float step);
// Uneven pulses that make partials ring: hinges, ropes.
void AddCreak(Samples& to, const Envelope& shape, const Path& rate, const std::vector<float>& partials, Dice& dice);
// A voice: pulses through formants. `Rough` makes the pulses uneven, `Breath` adds air.
struct Throat {
  Path Pitch;
  std::vector<float> Formants;
  float Rough = 0.1f, Breath = 0.1f, Tremble = 0, TrembleRate = 6;
};
void AddVoice(Samples& to, const Envelope& shape, const Throat& throat, Dice& dice);

// Takes away what is too low for small speakers and too sharp for tired ears.
void Soften(Samples& samples, float low, float high);

}  // namespace Qel::SoundTool
