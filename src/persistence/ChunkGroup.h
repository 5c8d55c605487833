// A guest has asked for a column that the host has never made: what must stand before it can be sent.
#pragma once

#include <cstdint>
#include <unordered_set>

#include "kitlo/math/Chunk2i.h"

namespace Qel::Quarvo {

class ChunkEventController;

struct ChunkGroup {
  Quarvo::ChunkEventController* ChunkEventController = nullptr;  // sends it
  int64_t ConnectionId = 0;                                      // of the guest
  Chunk2i Center;
  std::unordered_set<Chunk2i> Chunks;  // as IGenerator::BuildOrKeepChunksInRadius() keeps them, with the centre
};

}  // namespace Qel::Quarvo
