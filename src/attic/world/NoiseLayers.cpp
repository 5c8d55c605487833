/*
 * Turns coordinates into repeatable values for terrain, trees, caves and decoration. The base
 * class takes either simplex noise, treated as -1 to 1, or a sine hash of 0 to 1, and the matching
 * ConvertNoiseToVal11 or ConvertNoiseToVal01 maps it to the wanted range. The layers choose the
 * scale, the range and the shift of the coordinates. No call changes any state, so the same place
 * and settings give the same value.
 */
#include "attic/world/NoiseLayers.h"

#include <algorithm>
#include <cmath>

#include "kitlo/math/MathHelper.h"
#include "native/SimplexNoise.h"

namespace Qel::Quarvo {

namespace {

namespace MathHelper = KitloCore::MathHelper;

// Clamps a value. The upper bound wins where the bounds are crossed.
template <class T>
T Keep(T value, T min, T max) {
  // Unlike std::clamp, this is defined for crossed bounds: GetTreeType with 0 types has the bounds
  // 0 and -1 and returns -1.
  return std::min(std::max(value, min), max);
}

// A random number of 0..1 for a place, from the digits of a sine far behind the point.
float SineHash(int32_t u, int32_t v) {
  const float sine = std::sin(float(u) * 12.9898f + float(v) * 78.233f) * 43758.547f;
  return sine - std::floor(sine);
}

}  // namespace

int BaseLayerGen::ConvertNoiseToVal11(float noise, int min, int max) {
  const double low = min, high = max;
  // Maps -1 to min, 0 to the middle and 1 to max: for 1 to 5 a noise of 0.3 gives 3.6, rounded to
  // 4. Doubles keep low + high from overflowing int.
  return int(Keep(std::nearbyint((low + high) * 0.5 + (high - low) * 0.5 * double(noise)), low, high));
}
float BaseLayerGen::ConvertNoiseToVal11(float noise, float min, float max) {
  return Keep((min + max) * 0.5f + (max - min) * 0.5f * noise, min, max);
}
int BaseLayerGen::ConvertNoiseToVal01(float noise, int min, int max) {
  const double low = min, high = max;
  return int(Keep(std::nearbyint(low + (high - low) * double(noise)), low, high));
}
float BaseLayerGen::ConvertNoiseToVal01(float noise, float min, float max) {
  return Keep(min + (max - min) * noise, min, max);
}

float BaseLayerGen::NoiseGenerator(float x, float y, float z) const {
  // Only the remainder of the seed counts, so 5 and 261 give the same noise.
  return Native::NoiseGenerate(x, y, z, _settings.Seed % 256);
}
float BaseLayerGen::Sample(int x, int y, int z, float scale) const {
  return NoiseGenerator(float(x) * scale, float(y) * scale, float(z) * scale);
}

int BaseLayerGen::GetNoise(int x, int y, int z, float scale, int min, int max) const {
  return ConvertNoiseToVal11(Sample(x, y, z, scale), min, max);
}
float BaseLayerGen::GetNoise(int x, int y, int z, float scale, float min, float max) const {
  return ConvertNoiseToVal11(Sample(x, y, z, scale), min, max);
}
int BaseLayerGen::GetNoiseDefault(int x, int y, int z) const {
  const Vector2i at = Shifted(x, z);
  return GetNoise(at.x, y, at.z, _settings.Scale, _settings.MinValue, _settings.MaxValue);
}

int BaseLayerGen::Get1DNoise(int x, int y, int z, int min, int max) const {
  return ConvertNoiseToVal01(SineHash(MathHelper::WrapAdd(x, y), MathHelper::WrapAdd(z, _settings.Seed % 256)), min,
                             max);
}
float BaseLayerGen::Get1DNoise(int x, int y, int z, float min, float max) const {
  return ConvertNoiseToVal01(SineHash(MathHelper::WrapAdd(x, y), MathHelper::WrapAdd(z, _settings.Seed % 256)), min,
                             max);
}
float BaseLayerGen::Get1DNoiseV2(int x, int y, int z, float min, float max) const {
  // x and y are multiplied, so where either is 0 the value depends on z and the seed alone.
  return ConvertNoiseToVal01(SineHash(MathHelper::WrapMul(x, y), MathHelper::WrapAdd(z, _settings.Seed % 256)), min,
                             max);
}

int BaseLayerGen::GetSixOctaveNoise(int x, int z, int min, int max, int xOffset, float scale,
                                    std::span<const float> weights, float exp) const {
  constexpr float WITHOUT_WEIGHTS = -0.1f;
  float total = 0, sum = 0, finer = scale;
  for (const float weight : weights) {
    if (weight > 0) {
      total += weight * Sample(MathHelper::WrapAdd(x, xOffset), 0, z, finer);
      sum += weight;
    }
    // Doubled for skipped weights too, so that the position of a weight fixes its scale: from 0.01
    // the third is at 0.04.
    finer *= 2;
  }
  const float value = sum > 0 ? PowNoise(total / sum, exp) : WITHOUT_WEIGHTS;
  // A mean below -1 with a fractional exp makes std::pow give NaN, which must not reach the cast
  // to int.
  return ConvertNoiseToVal11(std::isnan(value) ? WITHOUT_WEIGHTS : value, min, max);
}

float BaseLayerGen::PowNoise(float value, float exp) {
  // For a positive exp this bends the curve but keeps -1 and 1 in place: with exp 2, 0 becomes (1
  // - 2) / 2 = -0.5, and exp 1 changes nothing.
  const float middle = std::pow(2.0f, exp - 1);
  return (std::pow(value + 1, exp) - middle) / middle;
}

// --- The layers

std::vector<int> NoiseTerrainGen::GetHeightMap(int, int, int xSize, int zSize) const {
  // The ground is flat. Negative sizes count as 0, since the cast to size_t would make them huge.
  return std::vector<int>(size_t(std::max(xSize, 0)) * size_t(std::max(zSize, 0)), _height);
}
int NoiseTerrainGen::GetBedrockHeight(int x, int z) const {
  const Vector2i at = Shifted(x, z);
  return GetNoise(at.x, 0, at.z, Values().Scale, 1, 5);
}

int NoiseTreeGen::GetTreeHeight(int x, int y, int z, int min, int max) const {
  const Vector2i at = Shifted(x, z);
  return GetNoise(at.x, y, at.z, Values().Scale, min, max);
}
int NoiseTreeGen::GetJungleTreeVinesLength(int x, int y, int z, int min, int max) const {
  const Vector2i at = Shifted(x, z);
  return Get1DNoise(at.x, y, at.z, min, max);
}
int NoiseTreeGen::GetTreeRotation(int x, int y, int z) const { return GetTreeHeight(x, y, z, 0, 3); }
// Uses the same sample as height and rotation, so at one place the three rise and fall together.
int NoiseTreeGen::GetTreeType(int x, int y, int z, int types) const { return GetTreeHeight(x, y, z, 0, types - 1); }

int NoiseCaveGen::GetDirtDepth(int x, int z) const {
  return GetNoise(Shifted(x, z).x, 0, z, Values().Scale * 10, 0, 4);
}

float NoiseDecorationGen::GetDecorationChance(int x, int y, int z) const {
  const Vector2i at = Shifted(x, z);
  return Get1DNoiseV2(at.x, y, at.z, 0, 1);
}
float NoiseDecorationGen::GetMushroomDecorationChance(int x, int y, int z) const {
  const Vector2i at = Shifted(x, z);
  // The float literals choose the overload that does not round; with ints the result would be just
  // 0 or 1.
  return GetNoise(at.x, y, at.z, Values().Scale, 0.0f, 1.0f);
}

}  // namespace Qel::Quarvo
