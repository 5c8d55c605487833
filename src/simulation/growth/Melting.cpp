/*
 * Turns ice and snow layers back once the strongest light beside them reaches the melting level:
 * ice leaves water, but air in the Nether, and snow leaves air.
 */
#include "native/BlockDatas.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IBuildManager.h"
#include "simulation/AfterPass.h"
#include "simulation/growth/EvolutionStrategies.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"

namespace Qel::Quarvo {

void Melting::Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) {
  const BlockData block = chunk.GetBlock(position);
  const bool isIce = BlockHelper::IsIce(block);
  if (!isIce && block.ItemId() != ItemId::Snow) return;
  if (GetMaxAdjacentLight(chunk, position) < MeltingLightLevel) return;
  const DimensionType dimension = chunk.WorldPos().Dimension;
  const bool leavesWater = isIce && dimension != DimensionType::Nether;
  Write(evolved, chunk, position, block, leavesWater ? BlockDatas::WaterBlock : BlockDatas::AirBlock);
  // A block above may have lost its support. It is checked from After, and found by its world
  // place captured by value.
  After.Add([&container = Container, dimension, above = WorldPos(chunk, position) + Vector3i::Up] {
    if (container.GeneralBuildManager()) container.GeneralBuildManager()->CheckFallingBlock(dimension, above, true);
  });
}

}  // namespace Qel::Quarvo
