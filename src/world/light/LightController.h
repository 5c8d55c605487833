// Turns stored light into the brightness with which faces, items, creatures and signs are tinted, and knows how far
// light reaches on this device. Main thread.
#pragma once

#include "engine/base/Vec.h"
#include "kitlo/enums/DevicePerformance.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"
#include "native/Light.h"

namespace Qel::Quarvo {

class Chunk;
class IWorld;
class VoxelPtr;

class LightController {
 public:
  static constexpr int MaxSkyLight = 15, MinSkyLight = 1, MaxBlockLight = 15, MaxLightIntensity = 255;
  static constexpr int LightIntensityThresholdUpper = 10, LightIntensityThresholdNether = 80;
  static constexpr bool IsSimpleLight = false;  // true: faces differ only by their direction, wherever they are

  struct RR {  // brightness 0..255 by light of blocks and of the sky
    uint8_t Block = 0, Sky = 0;

    int Sum() const { return Block + Sky; }
    uint8_t Visual(float visualSkyLightLevel) const;  // brightness while the sky gives that much light, 0..15
    // PropertyBlock::Custom of a thing in this light: its hue, beside the brightness in its main colour.
    Engine::Vec4 InShaders() const { return {float(Block) / 255, float(Sky) / 255, 0, 0}; }
    static constexpr RR One() { return {255, 255}; }
    bool operator==(const RR&) const = default;
  };

  explicit LightController(DevicePerformance performance) : _rules(Rules(performance)) {}

  // The light on the face `dir` of the block at `pos`, a local position. `own` is the light of the block's own cell. An
  // upper face is the mean of four cells: the one above it, and that one moved by p1, by p2 and by both.
  static RR GetLightIntensity(LightData own, Direction dir, Vector3i pos, const Chunk* chunk, Vector3i p1, Vector3i p2);
  static RR GetLightIntensity(const VoxelPtr& cell);  // of a thing that stands in it
  // The light on a thing that fills a cell, where it is dark: that of the brightest cell beside it, as it looks now.
  static RR BrightestBeside(const IWorld& world, DimensionType dimension, Vector3i cell, float visualSkyLightLevel);
  static RR ComputeLightSimple(Direction dir);                     // by direction alone, whatever the light around
  static int GetLightIntensityThreshold(DimensionType dimension);  // nothing is ever darker

  static Native::LightRules Rules(DevicePerformance performance);
  int SkyStep() const { return _rules.SkyStep; }
  int BlockStep() const { return _rules.BlockStep; }
  int SkyRuby() const { return (MaxSkyLight + SkyStep() - 1) / SkyStep(); }  // reach in blocks
  int BlockRuby() const { return (MaxBlockLight + BlockStep() - 1) / BlockStep(); }

 private:
  Native::LightRules _rules;
};

}  // namespace Qel::Quarvo
