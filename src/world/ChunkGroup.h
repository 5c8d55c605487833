// A guest has asked for a column that has never been made: it is sent when it stands.
#pragma once

#include <cstdint>
#include <functional>
#include <unordered_set>

#include "kitlo/math/Chunk2i.h"

namespace Qel::Quarvo {

struct ChunkGroup {
  int64_t ConnectionId = 0;  // of the guest
  Chunk2i Center;
  std::unordered_set<Chunk2i> Chunks;  // as IGenerator::BuildOrKeepChunksInRadius() keeps them, with the centre
  std::function<void()> Send;          // the centre, which is loaded now
};

}  // namespace Qel::Quarvo
