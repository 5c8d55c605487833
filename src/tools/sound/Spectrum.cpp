/*
 * Computes a spectrum with an FFT in place. The channels are averaged under a window, put in
 * bit-reversed order, merged into ever longer transforms and squared.
 */
#include "tools/sound/Spectrum.h"

#include <cmath>
#include <complex>
#include <numbers>
#include <utility>

namespace Qel::SoundTool {

std::vector<float> Spectrum(const Samples& samples, size_t start, size_t size) {
  constexpr float PI = std::numbers::pi_v<float>;
  const auto channels = size_t(samples.Channels);
  std::vector<std::complex<float>> values(size);
  // What lies past the end of the sound stays zero, so `start` may be close to the end.
  for (size_t i = 0; i < size && start + i < samples.Count(); ++i) {
    const float window = 0.5f - 0.5f * std::cos(2 * PI * (float(i) + 0.5f) / float(size));
    for (size_t c = 0; c < channels; ++c)
      values[i] += window * samples.Values[(start + i) * channels + c] / float(channels);
  }
  // `j` counts with its bits mirrored: for size 8 it runs 4, 2, 6. Swapping only if i < j keeps a
  // pair from being swapped back.
  for (size_t i = 1, j = 0; i < size; ++i) {  // FFT: first the bit-reversed order
    size_t bit = size >> 1;
    for (; j & bit; bit >>= 1) j ^= bit;
    j ^= bit;
    if (i < j) std::swap(values[i], values[j]);
  }
  for (size_t length = 2; length <= size; length *= 2) {
    const std::complex<float> step = std::polar(1.0f, -2 * PI / float(length));
    for (size_t at = 0; at < size; at += length) {
      std::complex<float> turn = 1;
      for (size_t i = at; i < at + length / 2; ++i, turn *= step) {
        const std::complex<float> low = values[i], high = values[i + length / 2] * turn;
        values[i] = low + high;
        values[i + length / 2] = low - high;
      }
    }
  }
  // The input is real, so the upper half would only mirror this one.
  std::vector<float> energy(size / 2);
  for (size_t i = 0; i < energy.size(); ++i) energy[i] = std::norm(values[i]) / float(size);
  return energy;
}

}  // namespace Qel::SoundTool
