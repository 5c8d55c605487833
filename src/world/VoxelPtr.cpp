/*
 * Moves a cursor through columns. The index packs y, x and z as y << 8 | x << 4 | z, so a step
 * inside a column is one addition, and only a border needs a link or the world.
 */
#include "world/VoxelPtr.h"

#include <algorithm>
#include <cstdlib>

#include "blocks/BlockTraitsTable.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

VoxelPtr::VoxelPtr(IWorld& world, Vector3i worldPos) : VoxelPtr(world, world.CurrentDimension(), worldPos) {}

VoxelPtr::VoxelPtr(IWorld& world, DimensionType dimension, Vector3i worldPos)
    : _world(&world), _chunkPos(worldPos.x & ~15, worldPos.z & ~15, dimension) {
  constexpr int HIGHEST = 1 << 20;  // so that the index cannot overflow
  // For (17, 64, -1) this is 16384 + 16 + 15 = 16415 in the column at (16, -16).
  _index = std::clamp(worldPos.y, 0, HIGHEST) << 8 | (worldPos.x & 15) << 4 | (worldPos.z & 15);
  _chunk = world.GetChunk(_chunkPos);
}

bool VoxelPtr::IsCollider() const { return Quarvo::IsCollider(BlockData()); }

void VoxelPtr::UpdateChunk(Vector2i columns) {
  _chunkPos.Pos += columns * 16;
  _chunk = _world ? _world->GetChunk(_chunkPos) : nullptr;
}

// The index comes already wrapped to the far side. The corner moves even where nothing is loaded,
// so that a later lookup asks for the right column.
void VoxelPtr::Cross(int index, int link, Vector2i step) {
  _index = index;
  if (!_chunk) return UpdateChunk(step);
  _chunkPos.Pos += step * 16;
  _chunk = _chunk->GetNeighbors()[size_t(link)];
}

void VoxelPtr::GoToDirection(Vector3i steps) {
  for (int i = std::abs(steps.x); i > 0; --i) steps.x > 0 ? GoRight() : GoLeft();
  for (int i = std::abs(steps.y); i > 0; --i) steps.y > 0 ? GoUp() : GoDown();
  for (int i = std::abs(steps.z); i > 0; --i) steps.z > 0 ? GoForward() : GoBack();
}

VoxelPtr VoxelPtr::GetToDirection(Vector3i steps) const {
  VoxelPtr moved = *this;
  moved.GoToDirection(steps);
  return moved;
}

void VoxelPtr::SetY(int y) { _index = std::clamp(y, 0, 127) << 8 | (_index & 0xFF); }

std::string VoxelPtr::ToString() const {
  return _chunk ? WorldPos().ToString() + " " + BlockData().ToString() : "Null";
}

}  // namespace Qel::Quarvo
