/*
 * Gives the strategies their common tools: writing a block together with its entry in the batch,
 * putting off the breaking until the pass is over, and reading the light of blocks.
 */
#include "simulation/growth/EvolutionStrategy.h"

#include <algorithm>

#include "shell/EventManager.h"
#include "shell/IServiceLocator.h"
#include "simulation/AfterPass.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

// The chunk must be loaded, as it is used without a check. The column takes the place inside it,
// the batch the place in the world.
void EvolutionStrategy::Write(EvolvedBlocks& evolved, const BlockDataPosition& place, BlockData old, BlockData block) {
  place.Chunk->SetBlock(place.InChunkPos, block, false);
  IWorld::AddUpdatedBlock(evolved, *place.Chunk, place.WorldPos, old, block);
}
void EvolutionStrategy::Write(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position, BlockData old, BlockData block) {
  chunk.SetBlock(position, block, false);
  IWorld::AddUpdatedBlock(evolved, chunk, WorldPos(chunk, position), old, block);
}

void EvolutionStrategy::BreakAfterPass(DimensionType dimension, Vector3i worldPos, BlockData old) {
  // Captures the container and copies of the values, not the strategy, because this runs later.
  After.Add([&container = Container, dimension, worldPos, old] {
    container.EventManager()->RaiseNonSolidBlockDestroyedByWater(dimension, worldPos, old, true);
  });
}

Vector3i EvolutionStrategy::WorldPos(const Chunk& chunk, Vector3i position) { return position + chunk.WorldPos().Pos; }

int EvolutionStrategy::GetLight(const BlockDataPosition& place) {
  return place.Chunk && Chunk::IsInRange(place.InChunkPos) ? place.Chunk->GetLightData(place.InChunkPos).BlockLight()
                                                           : 0;
}

int EvolutionStrategy::GetMaxAdjacentLight(Chunk& chunk, Vector3i position) const {
  int most = 0;
  // A neighbour may lie in the next column or outside the height range; GetLight counts it as 0
  // where it cannot be read.
  for (Vector3i step : Vector3i::Directions6)
    most = std::max(most, GetLight(Container.World()->GetBlockDataPosition(&chunk, position + step)));
  return most;
}

}  // namespace Qel::Quarvo
