/*
 * Queues columns by pointer and turns their mesh bits into build requests. Masks in the column,
 * one bit for each chunklet, hold what is wanted and what is being built. A flush empties the
 * queue: a column that is not ready is dropped from it and has to be added again.
 */
#include "world/MeshRequests.h"

#include <algorithm>
#include <bit>

#include "shell/ports/IGenerator.h"
#include "shell/ports/IMeshBuilderUpdater.h"
#include "world/Chunk.h"

namespace Qel::Quarvo {

namespace {

bool AreNeighboursLit(const Chunk& chunk, const IGenerator* generator) {
  for (int i = 0; i < 8; ++i) {
    const Chunk* link = chunk.GetNeighbors()[i];
    // A missing neighbour holds the column back only if the generator wants it. Without a
    // generator a gap counts as lit.
    if (link ? !link->State().IsHasLight() : generator && generator->IsWanted(chunk.NeighborPos(i))) return false;
  }
  return true;
}

}  // namespace

void MeshRequests::Add(Chunk& chunk) {
  if (chunk._isMeshQueued) return;
  chunk._isMeshQueued = true;
  _chunks.push_back(&chunk);
}

void MeshRequests::Remove(Chunk& chunk) {
  if (chunk._isMeshQueued) std::erase(_chunks, &chunk);
  chunk._isMeshQueued = false;
}

void MeshRequests::Flush(IMeshBuilderUpdater* updater, const IGenerator* generator) {
  if (!updater) return;
  // Columns added while the loop runs land in _chunks, for the next flush.
  std::swap(_chunks, _flushed);
  for (Chunk* chunk : _flushed) {
    chunk->_isMeshQueued = false;
    if (!chunk->State().IsHasLight()) continue;
    // Columns out of view wait until World::OnWantedChanged() adds them again.
    if (!chunk->_isFirstMeshDone && generator && !generator->IsInView(chunk->WorldPos())) continue;
    const bool isSettled = (!chunk->_isFirstMeshDone || chunk->_joinedMeshes) && AreNeighboursLit(*chunk, generator);
    if (!chunk->_isFirstMeshDone) {
      if (!isSettled) continue;
      chunk->_isFirstMeshDone = true;
      chunk->_joinedMeshes = 0xFF;
    }

    uint8_t lit = chunk->_litMeshes;
    if (isSettled) lit |= std::exchange(chunk->_joinedMeshes, 0);
    // With lit 0b0110 and 0b0010 in progress, 0b0010 stays for later and 0b0100 is asked for now.
    chunk->_litMeshes = lit & chunk->_meshesInProgress;  // chunklets that are being built get another mesh afterwards
    lit &= uint8_t(~chunk->_meshesInProgress);

    const uint8_t edited = std::exchange(chunk->_editedMeshes, 0), urgent = std::exchange(chunk->_urgentMeshes, 0);
    // Edited chunklets are asked for even while they are being built.
    for (uint32_t bits = edited | lit; bits; bits &= bits - 1) {
      int i = std::countr_zero(bits);
      chunk->_meshesInProgress |= uint8_t(1 << i);
      updater->AddChunkletToRender(*chunk, i, urgent >> i & 1, false);
    }
  }
  _flushed.clear();
}

}  // namespace Qel::Quarvo
