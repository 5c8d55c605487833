/*
 * Turns the two light levels of a cell, block and sky, into brightness bytes, keeping them apart
 * so that the sky part can be scaled later by how bright the sky is. Face brightness goes through
 * Sample, which also reaches into neighbouring columns, and is then lifted to the least brightness
 * of the dimension and dimmed by face direction. Nothing is kept between calls but the light steps
 * chosen for the device.
 */
#include "world/light/LightController.h"

#include <algorithm>
#include <stdexcept>

#include "helpers/values/Conversions.h"
#include "world/Chunk.h"
#include "world/IWorld.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo {

namespace {

// The light of a cell. Cells that are not loaded, and those above and below the world, are dark here.
LightData Sample(const Chunk& chunk, Vector3i local) {
  if (Chunk::IsInRange(local)) return chunk.GetLightData(local);
  const BlockDataPosition place = chunk.World().GetBlockDataPosition(const_cast<Chunk*>(&chunk), local);
  return place.Chunk ? place.Chunk->GetLightData(place.InChunkPos) : LightData::Undefined;
}

}  // namespace

uint8_t LightController::RR::Visual(float visualSkyLightLevel) const {
  // The stronger source wins and the two are never added: Block 120 and Sky 200 at sky level 7.5
  // give max(120, 100) = 120.
  return uint8_t(std::max(float(Block), float(Sky) * visualSkyLightLevel / MaxSkyLight));
}

LightController::RR LightController::GetLightIntensity(LightData own, Direction dir, Vector3i pos, const Chunk* chunk,
                                                       Vector3i p1, Vector3i p2) {
  if (!chunk || IsSimpleLight) return ComputeLightSimple(dir);
  float sky = float(own.SkyLight()), block = float(own.BlockLight());
  if (dir != Direction::None) {
    const LightData next = Sample(*chunk, pos + ToV3i(dir));
    sky = std::max(sky, float(next.SkyLight()));
    block = std::max(block, float(next.BlockLight()));
  }
  if (dir == Direction::Up) {
    const Vector3i above = pos + Vector3i::Up;
    for (Vector3i corner : {above + p1, above + p2, above + p2 + p1}) {
      const LightData light = Sample(*chunk, corner);
      sky += float(light.SkyLight());
      block += float(light.BlockLight());
    }
    // The sum holds four cells: the brighter of the own cell and the one above, plus three
    // corners.
    sky *= 0.25f;
    block *= 0.25f;
  }
  const auto threshold = float(GetLightIntensityThreshold(chunk->WorldPos().Dimension));
  const float perLevel = (float(MaxLightIntensity) - threshold) / 15, luminance = float(ToLuminance(dir));
  auto intensity = [&](float level) {
    // In the Upper dimension a level is worth (255 - 10) / 15 = 16.3, so level 6 at luminance 255
    // gives 108. The clamp keeps a dim direction from falling below the threshold.
    return uint8_t(std::clamp((threshold + perLevel * level) * luminance / 255, threshold, 255.0f));
  };
  return {.Block = intensity(block), .Sky = intensity(sky)};
}

LightController::RR LightController::GetLightIntensity(const VoxelPtr& cell) {
  return GetLightIntensity(cell.GetLightData(), Direction::None, cell.LocalPos(), cell.Chunk(), {}, {});
}

LightController::RR LightController::BrightestBeside(const IWorld& world, DimensionType dimension, Vector3i cell,
                                                     float visualSkyLightLevel) {
  RR brightest;
  for (Vector3i step : Vector3i::Directions6) {
    const Vector3i place = cell + step;
    const Chunk* chunk = world.GetChunk(dimension, place);
    // A missing chunk gets a position out of range, so the check below skips it together with
    // places above and below the world.
    const Vector3i local = chunk ? place - chunk->WorldPos().Pos : Vector3i::Down;
    if (!Chunk::IsInRange(local)) continue;
    const RR light = GetLightIntensity(chunk->GetLightData(local), Direction::None, local, chunk, {}, {});
    if (light.Visual(visualSkyLightLevel) > brightest.Visual(visualSkyLightLevel)) brightest = light;
  }
  return brightest;
}

LightController::RR LightController::ComputeLightSimple(Direction dir) { return {.Block = 0, .Sky = ToLuminance(dir)}; }

int LightController::GetLightIntensityThreshold(DimensionType dimension) {
  if (dimension == DimensionType::Upper) return LightIntensityThresholdUpper;
  if (dimension == DimensionType::Nether) return LightIntensityThresholdNether;
  throw std::invalid_argument("Unexpected argument value: dimType");
}

Native::LightRules LightController::Rules(DevicePerformance performance) {
  // A larger step means a shorter reach: sky step 2 carries 8 blocks and step 4 carries 4.
  return {.SkyStep = uint8_t(performance == DevicePerformance::High ? 2 : 4),
          .BlockStep = uint8_t(performance <= DevicePerformance::Low ? 2 : 1)};
}

}  // namespace Qel::Quarvo
