#include "building/placing/FurnitureHelper.h"

#include "engine/gfx/Mesh.h"
#include "render/chunklets/ChunkletGO.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

bool FurnitureHelper::CanBuildFurniture(const BlockDataPosition& place, int verticesCountCorrection) {
  constexpr int MOST = 50000;  // vertices
  if (!place.Chunk || !Chunk::IsInRange(place.InChunkPos)) return true;
  const auto* drawn = dynamic_cast<const ChunkletGO*>(place.Chunk->GetChunklet(place.InChunkPos.y).ChunkletGo());
  return !drawn || drawn->Filter()->VertexCount() + verticesCountCorrection <= MOST;
}

bool FurnitureHelper::CanBuildFurniture(const IWorld& world, DimensionType dimension, Vector3i worldPos) {
  return CanBuildFurniture(world.GetBlockDataPosition(dimension, worldPos), 0);
}

}  // namespace Qel::Quarvo
