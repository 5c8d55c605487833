// Layers of noise in a given range, each with its own scale: heights, trees, caves, decoration. The same seed gives the
// same values. The game's own land comes from Native::Terrain; these stand for themselves. Any thread.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "kitlo/math/Vector2i.h"

namespace Qel::Quarvo {

class BaseLayerGen {
 public:
  struct Settings {
    int32_t Seed = 0;
    int32_t MinValue = 0, MaxValue = 0;  // the usual range
    int32_t XOffset = 0, ZOffset = 0;    // blocks
    float Scale = 1;                     // bumps of the noise per block
  };
  explicit BaseLayerGen(const Settings& settings) : _settings(settings) {}

  const Settings& Values() const { return _settings; }

  // Noise of -1..1, or 0..1, spread over a range and kept in it. Whole numbers are rounded, a half to the even one.
  static int ConvertNoiseToVal11(float noise, int min, int max);
  static float ConvertNoiseToVal11(float noise, float min, float max);
  static int ConvertNoiseToVal01(float noise, int min, int max);
  static float ConvertNoiseToVal01(float noise, float min, float max);

  int GetNoise(int x, int y, int z, float scale, int min, int max) const;
  float GetNoise(int x, int y, int z, float scale, float min, float max) const;
  int GetNoiseDefault(int x, int y, int z) const;
  float NoiseGenerator(float x, float y, float z) const;  // -1..1

  // Noise that differs from block to block.
  int Get1DNoise(int x, int y, int z, int min, int max) const;
  float Get1DNoise(int x, int y, int z, float min, float max) const;
  float Get1DNoiseV2(int x, int y, int z, float min, float max) const;

  // Six layers in one. Each weight is for bumps half as large as those before. `exp` bends the values towards one end.
  int GetSixOctaveNoise(int x, int z, int min, int max, int xOffset, float scale, std::span<const float> weights,
                        float exp) const;
  static float PowNoise(float value, float exp);

 protected:
  Vector2i Shifted(int x, int z) const { return Vector2i(x, z) + Vector2i(_settings.XOffset, _settings.ZOffset); }

 private:
  float Sample(int x, int y, int z, float scale) const;

  Settings _settings;
};

class NoiseTerrainGen : public BaseLayerGen {
 public:
  NoiseTerrainGen(const Settings& settings, int height) : BaseLayerGen(settings), _height(height) {}
  std::vector<int> GetHeightMap(int x, int z, int xSize, int zSize) const;  // flat; by x, then z
  int GetBedrockHeight(int x, int z) const;                                 // 1..5
  bool IsVillage(int, int) const { return false; }

 private:
  int _height;
};

class NoiseTreeGen : public BaseLayerGen {
 public:
  using BaseLayerGen::BaseLayerGen;
  int GetTreeHeight(int x, int y, int z, int min, int max) const;
  int GetJungleTreeVinesLength(int x, int y, int z, int min, int max) const;
  int GetTreeRotation(int x, int y, int z) const;  // quarter turns, 0..3
  int GetTreeType(int x, int y, int z, int types) const;
};

class NoiseCaveGen : public BaseLayerGen {
 public:
  using BaseLayerGen::BaseLayerGen;
  int GetDirtDepth(int x, int z) const;  // 0..4
};

class NoiseDecorationGen : public BaseLayerGen {
 public:
  using BaseLayerGen::BaseLayerGen;
  float GetDecorationChance(int x, int y, int z) const;  // 0 to 1, like the next
  float GetMushroomDecorationChance(int x, int y, int z) const;
};

}  // namespace Qel::Quarvo
