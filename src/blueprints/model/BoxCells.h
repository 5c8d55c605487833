// Helpers that visit all cells of a box in the world. Main thread.
#pragma once

#include <vector>

#include "kitlo/enums/DimensionType.h"
#include "world/BlockDataPosition.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

// Whether all columns of the box are loaded.
inline bool IsLoaded(const IWorld& world, DimensionType dimension, Vector3i corner, Vector3i size) {
  for (int x = corner.x & ~15; x < corner.x + size.x; x += 16)
    for (int z = corner.z & ~15; z < corner.z + size.z; z += 16)
      if (!IsStable(world.GetChunk(x, z, dimension))) return false;
  return true;
}

// Calls `visit` with each loaded cell and its number: z fastest, then x, then y, as plans keep their blocks.
template <class F>
void ForEachCell(const IWorld& world, DimensionType dimension, Vector3i corner, Vector3i size, F visit) {
  const int firstX = corner.x >> 4, firstZ = corner.z >> 4, depth = ((corner.z + size.z - 1) >> 4) - firstZ + 1;
  std::vector<Chunk*> columns;
  for (int x = firstX; x <= (corner.x + size.x - 1) >> 4; ++x)
    for (int z = firstZ; z < firstZ + depth; ++z) columns.push_back(world.GetChunk(x * 16, z * 16, dimension));
  size_t index = 0;
  for (int y = corner.y; y < corner.y + size.y; ++y)
    for (int x = corner.x; x < corner.x + size.x; ++x)
      for (int z = corner.z; z < corner.z + size.z; ++z, ++index)
        if (Chunk* chunk = columns[size_t(((x >> 4) - firstX) * depth + (z >> 4) - firstZ)])
          visit(BlockDataPosition{.WorldPos = {x, y, z}, .Chunk = chunk, .InChunkPos = {x & 15, y, z & 15}}, index);
}

}  // namespace Qel::Quarvo
