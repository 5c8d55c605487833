/*
 * Samples the noise on a coarse grid to check its range, mean, smoothness and dependence on the
 * seed, then pins a few exact values.
 */
#include "native/SimplexNoise.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>

namespace Qel::Native {
namespace {

TEST(SimplexNoise, IsSmoothAndFillsItsRange) {
  constexpr float STEP = 0.01f;
  float lowest = 0, highest = 0, steepest = 0;
  double sum = 0;
  int count = 0, changed = 0;
  for (float x = -20; x < 20; x += 0.37f)
    for (float y = -20; y < 20; y += 0.41f)
      for (float z = -9; z < 9; z += 0.43f, ++count) {
        const float value = NoiseGenerate(x, y, z, 7);
        lowest = std::min(lowest, value), highest = std::max(highest, value);
        sum += value;
        // Moves 0.01 along all three axes at once, so the limit of 0.1 below allows a slope of
        // about 5.8 along that diagonal.
        steepest = std::max(steepest, std::abs(NoiseGenerate(x + STEP, y - STEP, z + STEP, 7) - value));
        changed += std::abs(NoiseGenerate(x, y, z, -7) - value) > 0.01f;
      }
  EXPECT_GE(lowest, -1);
  EXPECT_LE(highest, 1);
  EXPECT_LT(lowest, -0.8f);
  EXPECT_GT(highest, 0.8f);
  EXPECT_NEAR(sum / count, 0, 0.01);
  EXPECT_LT(steepest, 0.1f);
  EXPECT_GT(changed, count * 9 / 10) << "another seed is another noise";
}

TEST(SimplexNoise, IsTheSameOnEveryMachine) {
  // Compared without tolerance, so even a change in the order of the float operations can fail
  // here.
  EXPECT_EQ(NoiseGenerate(0.3f, -12.7f, 5.1f, 42), 0.594369233f);
  EXPECT_EQ(NoiseGenerate(-1000.4f, 64, 2000.8f, -300), -0.123969585f);
  // NaN and coordinates far beyond any world give 0.
  EXPECT_EQ(NoiseGenerate(std::numeric_limits<float>::quiet_NaN(), 0, 0, 1), 0);
  EXPECT_EQ(NoiseGenerate(0, std::numeric_limits<float>::max(), 0, 1), 0);
}

}  // namespace
}  // namespace Qel::Native
