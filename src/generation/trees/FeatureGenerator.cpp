/*
 * Tests whether a place can be reached from a column, and plants features that consist of one
 * block.
 */
#include "generation/trees/FeatureGenerator.h"

#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"

namespace Qel::Quarvo {

bool BaseFeatureGenerator::IsPointInChunk(int x, int y, int z, bool checkNeighbour, const Chunk* chunk) {
  if (x >= 0 && x <= 15 && y >= 0 && y <= 126 && z >= 0 && z <= 15) return true;
  if (!checkNeighbour) return false;
  // A corner takes two steps, x before z: {-1, 5, 16} leads to the left neighbour and on to its
  // forward one. A missing neighbour gives false.
  if (chunk && x < 0)
    chunk = chunk->LeftNeighbor();
  else if (chunk && x > 15)
    chunk = chunk->RightNeighbor();
  if (chunk && z < 0)
    chunk = chunk->BackNeighbor();
  else if (chunk && z > 15)
    chunk = chunk->ForwardNeighbor();
  return chunk;
}

bool SingleBlockFeatureGenerator::GenerateFeature(Chunk& chunk, Vector3i position, bool, EvolvedBlocks& updated) {
  updated = {};
  // Both tests precede the write, so a refusal leaves the column untouched.
  if (chunk.GetBlock(position).ItemId() != ItemId::Air) return false;
  if (!CheckGround(chunk.GetBlock(position + Vector3i::Down).ItemId())) return false;
  chunk.SetBlock(position, Block, false);
  return true;
}

}  // namespace Qel::Quarvo
