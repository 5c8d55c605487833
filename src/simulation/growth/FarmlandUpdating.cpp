/*
 * Keeps farmland wet or lets it dry out. Evolve asks CheckFarmHydration about rain and water, then
 * moves the moisture by one step per tick; dry farmland that stays without water turns to dirt and
 * loses its crop.
 */
#include "blocks/Is.h"
#include "native/BlockDatas.h"
#include "shell/IServiceLocator.h"
#include "simulation/growth/EvolutionStrategies.h"
#include "simulation/weather/WeatherController.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

std::optional<bool> FarmlandUpdating::CheckFarmHydration(const IServiceLocator& container, DimensionType dimension,
                                                         Vector3i worldPos) {
  const WeatherController* weather = container.WeatherController();
  if (weather && weather->IsBlockUnderRain(dimension, worldPos)) return true;
  bool isWhole = true;
  for (int x = -REACH; x <= REACH; ++x)
    for (int z = -REACH; z <= REACH; ++z) {
      const Vector3i at = worldPos + Vector3i(x, 0, z);
      const Chunk* chunk = container.World()->GetChunk(dimension, at);
      if (!chunk) isWhole = false;
      // With the layers below and above, up to 9 * 9 * 3 = 243 blocks are looked at. Water that is
      // found settles the answer even if other land is not loaded.
      for (int y = -1; chunk && y <= 1; ++y)
        if (chunk->GetBlock(at.x & 15, at.y + y, at.z & 15).ItemId() == ItemId::Flowing_Water) return true;
    }
  return isWhole ? std::optional(false) : std::nullopt;
}

// Farmland gets wet near water and in the rain, and else dries up.
void FarmlandUpdating::Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) {
  constexpr int WET = 7;
  const BlockData block = chunk.GetBlock(position);
  if (block.ItemId() != ItemId::Farmland) return;
  const DimensionType dimension = chunk.WorldPos().Dimension;
  const Vector3i place = WorldPos(chunk, position);
  const int moisture = block.DecorId();
  const std::optional<bool> isWatered = CheckFarmHydration(Container, dimension, place);
  // Without a sure answer nothing changes, so farmland at the edge of the loaded land does not dry
  // out by mistake.
  if (!isWatered) return;
  if (*isWatered) {
    if (moisture < WET) Write(evolved, chunk, position, block, BlockData(ItemId::Farmland, uint8_t(moisture + 1)));
    return;
  }
  // From 7, seven dry ticks lead to 0, and the eighth makes dirt.
  if (moisture > 0) return Write(evolved, chunk, position, block, BlockData(ItemId::Farmland, uint8_t(moisture - 1)));
  Write(evolved, chunk, position, block, BlockDatas::DirtBlock);
  const Vector3i up = position + Vector3i::Up;
  if (const BlockData crop = chunk.GetBlock(up); Is::Crops(crop.ItemId())) {
    Write(evolved, chunk, up, crop, BlockDatas::AirBlock);
    // The crop is passed on as it was, since its place holds air by now.
    BreakAfterPass(dimension, place + Vector3i::Up, crop);
  }
}

}  // namespace Qel::Quarvo
