// Random places around a column: where creatures stroll to, where fish swim, where water ends.
#include <algorithm>
#include <cmath>

#include "core/RandomManager.h"
#include "engine/base/Maths.h"
#include "engine/base/Random.h"
#include "world/Chunk.h"
#include "world/IWorld.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo {

namespace {

bool IsWater(const VoxelPtr& ptr) { return ptr.BlockData().ItemId() == ItemId::Flowing_Water; }
bool IsLava(const VoxelPtr& ptr) { return ptr.BlockData().ItemId() == ItemId::Flowing_Lava; }

}  // namespace

bool Chunk::FindPositionWithoutWater(Vector3i origin, Vector3i& pos) {
  // Searches from the middle of this column; of `origin` only the height counts.
  return GetNearRandomPosition(Vector3i(8, origin.y, 8) + _worldPos.Pos, 7, 2, pos);
}

// Tries up to ten places and settles each on the ground. After a failure newPos holds the last
// place tried, so the return value must be heeded.
bool Chunk::GetNearRandomPosition(Vector3i pos, float maxDist, float minDist, Vector3i& newPos) {
  newPos = pos;
  for (int attempt = 0; attempt < 10; ++attempt) {
    const float angle = Engine::SharedRandom().NextFloat() * 2 * Engine::PI;
    const int distance = Engine::SharedRandom().Next(int(minDist), std::max(int(minDist), int(maxDist)));
    newPos = pos + Vector3i(std::cos(angle), 0.0f, std::sin(angle)) * distance;  // one of eight directions

    // Sinks to the first solid block and then climbs out of it. A start inside rock skips the
    // sinking and only climbs; leaving the world either way spoils the attempt.
    VoxelPtr ptr(World(), _worldPos.Dimension, newPos);
    while (ptr.HasValue() && !ptr.IsCollider()) ptr.GoDown();
    while (ptr.HasValue() && ptr.IsCollider()) ptr.GoUp();
    if (ptr.HasValue() && !IsWater(ptr) && !IsLava(ptr)) {
      newPos = ptr.WorldPos();
      return true;
    }
  }
  return false;
}

// Gives up at once, without further attempts, when the chosen column is not loaded or has no water
// at the height of `pos`.
bool Chunk::GetRandomWaterNearPosition(Vector3i pos, float maxDist, float minDist, Vector3i& newPos) {
  using Core::RandomManager::Next;
  newPos = pos;
  const int reach = std::max(0, int(maxDist));
  for (int attempt = 0; attempt < 11; ++attempt) {
    const int dx = Next(-reach, reach + 1), dz = Next(-reach, reach + 1);
    const Vector3i column = pos + Vector3i(dx, dz);
    if (!GetNeighbourChunk({column.x, column.z})) return false;
    // With water from 55 to 62 and pos.y 60 the range is 57..62. If the cell at 60 is not water,
    // the two searches return 61 and 59, and the empty range ends the search.
    const int low = std::max(pos.y - 3, GetBotWaterY(column)), high = std::min(pos.y + 3, GetTopWaterY(column));
    if (high < low) return false;
    newPos = {column.x, Next(low, high + 1), column.z};
    if (float(dx * dx + dz * dz) >= minDist * minDist && pos != Vector3i::Undefined &&
        World().GetBlock(_worldPos.Dimension, newPos).ItemId() == ItemId::Flowing_Water)
      return true;
  }
  return false;
}

int Chunk::GetBotWaterY(Vector3i pos) const {
  // Stops on the first cell that is not water, one too far, hence the step back in the result.
  VoxelPtr ptr(World(), _worldPos.Dimension, pos);
  while (ptr.LocalY() > 0 && IsWater(ptr)) ptr.GoDown();
  return ptr.LocalY() + 1;
}

int Chunk::GetTopWaterY(Vector3i pos) const {
  VoxelPtr ptr(World(), _worldPos.Dimension, pos);
  while (ptr.LocalY() < 127 && IsWater(ptr)) ptr.GoUp();
  return ptr.LocalY() - 1;
}

Chunk* Chunk::GetNeighbourChunk(Vector2i pos) {
  const Vector2i corner = _worldPos.Pos;
  // Only the side is worked out, not how many columns away, so `pos` must lie in this column or
  // one next to it. The comparison gives 1 beyond the far edge and 0 inside.
  const int x = pos.x < corner.x ? -1 : pos.x >= corner.x + SIZE_X,
            z = pos.z < corner.z ? -1 : pos.z >= corner.z + SIZE_Z;
  if (!x && !z) return this;
  for (size_t i = 0; i < 8; ++i)
    if (LINK_STEPS[i] == Vector2i(x, z)) return _links[i];
  return nullptr;
}

}  // namespace Qel::Quarvo
