/*
 * Turns grass into dirt outside the Nether once the block above is not transparent and has no
 * light reduction of its own, judged by its traits and not by the light measured there; a block in
 * the topmost cell stays grass.
 */
#include "blocks/BlockTraitsTable.h"
#include "native/BlockDatas.h"
#include "simulation/growth/EvolutionStrategies.h"
#include "world/Chunk.h"

namespace Qel::Quarvo {

void TurnToDirt::Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) {
  const BlockData block = chunk.GetBlock(position);
  if (block.ItemId() != ItemId::Grass_Block || chunk.WorldPos().Dimension == DimensionType::Nether) return;
  if (position.y > Chunk::SIZE_Y - 2 || !chunk.LightProcessor().IsReady()) return;
  const Native::BlockTraits& above = Traits()[chunk.GetBlock(position + Vector3i::Up)];
  if (above.Has(Native::BlockTraits::LightTransparent) || above.SkyLightReduction || above.BlockLightReduction) return;
  Write(evolved, chunk, position, block, BlockDatas::DirtBlock);
}

}  // namespace Qel::Quarvo
