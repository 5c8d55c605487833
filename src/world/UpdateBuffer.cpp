/*
 * Writes cells and marks meshes at once, but collects the columns to report as changed until
 * Flush(). The list holds bare pointers, so Flush() has to come while those columns still exist.
 */
#include "world/UpdateBuffer.h"

#include <algorithm>

#include "world/BlockChangedData.h"

namespace Qel::Quarvo {

void Chunk::UpdateBuffer::SetBlock(Chunk& chunk, Vector3i worldPos, BlockData block, bool render) {
  const Vector3i p = worldPos - chunk.WorldPos().Pos;
  if (!IsInRange(p)) return;
  chunk.WriteCell(p.x, p.y, p.z, block);
  if (render) chunk.MarkMeshes(p.x, p.y, p.z, false);
  Touch(&chunk);
  // A cell at the border also touches the column beyond it; one at x 15 and z 0 touches two
  // neighbours.
  if (p.x == 15) Touch(chunk.RightNeighbor());
  if (p.x == 0) Touch(chunk.LeftNeighbor());
  if (p.z == 15) Touch(chunk.ForwardNeighbor());
  if (p.z == 0) Touch(chunk.BackNeighbor());
}

void Chunk::UpdateBuffer::SetBlock(const BlockChangedData& changes, bool render) {
  for (const BlockChangedDataItem& change : changes)
    if (change.Chunk && !change.RecordOnly) SetBlock(*change.Chunk, change.WorldBlockPos, change.NewData, render);
}

void Chunk::UpdateBuffer::SetBlock(Chunk& chunk, std::span<const Vector3i> worldPos, std::span<const BlockData> blocks,
                                   bool render) {
  // Stops at the end of the shorter span.
  for (size_t i = 0; i < worldPos.size() && i < blocks.size(); ++i) SetBlock(chunk, worldPos[i], blocks[i], render);
}

void Chunk::UpdateBuffer::Touch(Chunk* chunk) {
  // Neighbours may be null, and a column is listed once however many cells change.
  if (chunk && std::ranges::find(_touched, chunk) == _touched.end()) _touched.push_back(chunk);
}

void Chunk::UpdateBuffer::Flush() {
  for (Chunk* chunk : _touched) chunk->SetIsChanged(true);
  _touched.clear();
}

}  // namespace Qel::Quarvo
