// A seeded generator: the same seed gives the same numbers on every machine. Not synchronised; one owner each.
#pragma once
#include <cstdint>

namespace Qel::Engine {

class Random {
 public:
  explicit Random(uint64_t seed = 0);

  uint32_t NextBits();
  int Next(int max);           // 0 <= result < max, and 0 for max 0; std::out_of_range below 0
  int Next(int min, int max);  // min <= result < max, and min when they are equal; std::out_of_range when min > max
  float NextFloat();           // 0 <= result < 1
  double NextDouble();         // 0 <= result < 1, 53 bits

 private:
  uint64_t _state;
};

// The main thread's own, for effects that nobody has to repeat. Runs under the virtual clock seed it with a fixed
// value.
Random& SharedRandom();

}  // namespace Qel::Engine
