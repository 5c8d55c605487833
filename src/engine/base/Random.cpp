/*
 * Steps a 64-bit counter by a fixed amount and scrambles it into each output; the other methods
 * shape those bits into ranges and fractions.
 */
#include "engine/base/Random.h"

#include <chrono>
#include <stdexcept>

namespace Qel::Engine {

namespace {

// Each step can be undone, so different inputs give different results.
uint64_t Scramble(uint64_t x) {
  x = (x ^ (x >> 30)) * 0xbf58476d1ce4e5b9;
  x = (x ^ (x >> 27)) * 0x94d049bb133111eb;
  return x ^ (x >> 31);
}

Random sharedRandom(static_cast<uint64_t>(std::chrono::system_clock::now().time_since_epoch().count()));

}  // namespace

Random::Random(uint64_t seed) : _state(Scramble(seed + 0x9e3779b97f4a7c15)) {}

uint32_t Random::NextBits() {
  // The step is odd, so the state takes all 2^64 values before it repeats.
  _state += 0x9e3779b97f4a7c15;
  return static_cast<uint32_t>(Scramble(_state) >> 32);
}

int Random::Next(int max) { return Next(0, max); }

int Random::Next(int min, int max) {
  if (min > max) throw std::out_of_range("Random::Next: the lower bound is above the upper one");
  // Unsigned, so that even the full int range does not overflow. For -2..4 the range is 6, and
  // bits of 2^31 give 3, hence 1.
  uint32_t range = static_cast<uint32_t>(max) - static_cast<uint32_t>(min);
  // The high half of the product is even to within 2^-32 of the range, which no game rule can notice.
  return static_cast<int>(static_cast<uint32_t>(min) + static_cast<uint32_t>(uint64_t{NextBits()} * range >> 32));
}

// A float holds 24 bits exactly, so the largest result is 1 - 2^-24 and never rounds up to 1.
float Random::NextFloat() { return static_cast<float>(NextBits() >> 8) * 0x1p-24f; }

double Random::NextDouble() {
  // 27 and 26 bits from two draws make the 53.
  uint64_t high = NextBits() >> 5, low = NextBits() >> 6;
  return static_cast<double>(high << 26 | low) * 0x1p-53;
}

Random& SharedRandom() { return sharedRandom; }

}  // namespace Qel::Engine
