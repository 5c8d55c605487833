/*
 * Answers from the furniture models and the drawn chunklet mesh whether a piece can be shown and
 * still fits.
 */
#include "building/placing/FurnitureHelper.h"

#include <algorithm>

#include "engine/gfx/Mesh.h"
#include "render/chunklets/ChunkletGO.h"
#include "render/mesh/MeshBuilder.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IFurnitureManager.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

bool FurnitureHelper::HasModel(const IServiceLocator& container, uint8_t id) {
  const IFurnitureManager* all = container.FurnitureManager();
  // Without a manager each id counts as known.
  return !all || all->IsKnown(id);
}

int FurnitureHelper::VerticesOf(uint8_t id) {
  constexpr int LEAST = 384;
  const auto models = MeshBuilder::AllFurniture();
  // An id past the list or with an empty slot counts as 384 vertices, and so does a model with
  // fewer.
  return id < models->size() && (*models)[id] ? std::max(int((*models)[id]->Mesh.Positions.size()), LEAST) : LEAST;
}

bool FurnitureHelper::CanBuildFurniture(const BlockDataPosition& place, int verticesCountCorrection) {
  constexpr int MOST = 50000;  // vertices of furniture in a chunklet
  // Places that are not loaded or out of range are not limited here, nor are chunklets without a
  // drawn mesh.
  if (!place.Chunk || !Chunk::IsInRange(place.InChunkPos)) return true;
  const auto* drawn = dynamic_cast<const ChunkletGO*>(place.Chunk->GetChunklet(place.InChunkPos.y).ChunkletGo());
  // With 49,616 drawn vertices a correction of 384 just fits; one more is refused.
  return !drawn || drawn->Filter()->VertexCount() + verticesCountCorrection <= MOST;
}

bool FurnitureHelper::CanBuildFurniture(const IWorld& world, DimensionType dimension, Vector3i worldPos) {
  return CanBuildFurniture(world.GetBlockDataPosition(dimension, worldPos), 0);
}

}  // namespace Qel::Quarvo
