// Searching near a place goes by the columns that the area touches. Main thread.
#pragma once

#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

// Visits the loaded columns between two blocks, both included. Their heights do not matter.
template <class Visit>
void ForColumns(const IWorld& world, DimensionType dimension, Vector3i from, Vector3i to, Visit&& visit) {
  for (int x = from.x & ~15; x <= to.x; x += Chunk::SIZE_X)
    for (int z = from.z & ~15; z <= to.z; z += Chunk::SIZE_Z)
      if (Chunk* column = world.GetChunk(x, z, dimension)) visit(*column);
}

}  // namespace Qel::Quarvo
