// Sound as numbers from -1 to 1, 44100 a second and channel.
#pragma once

#include <cstddef>
#include <vector>

namespace Qel::SoundTool {

constexpr int RATE = 44100;

struct Samples {
  int Channels = 1;           // samples of the channels are interleaved
  std::vector<float> Values;  //

  size_t Count() const { return Values.size() / size_t(Channels); }
  float Seconds() const { return float(Count()) / RATE; }
};

}  // namespace Qel::SoundTool
