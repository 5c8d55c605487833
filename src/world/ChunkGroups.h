// Columns that guests have asked for and that have never been made. Each is sent once it is made. Main thread.
#pragma once

#include <cstdint>
#include <functional>
#include <unordered_set>
#include <vector>

#include "kitlo/math/Chunk2i.h"

namespace Qel::Quarvo {

class IGenerator;
class IServiceLocator;

struct ChunkGroup {
  int64_t ConnectionId = 0;  // of the guest
  Chunk2i Center;
  std::unordered_set<Chunk2i> Chunks;  // as IGenerator::BuildOrKeepChunksInRadius() keeps them, with the centre
  std::function<void()> Send;          // sends the centre column, once it is loaded
};

class ChunkGroups {
 public:
  void WaitForChunksRendered(ChunkGroup group) { _groups.push_back(std::move(group)); }
  size_t Count() const { return _groups.size(); }
  void CheckChunkGroups(const IServiceLocator& container);  // every frame
  void Clear(IGenerator& generator);                        // nobody waits for these columns any more

 private:
  std::vector<ChunkGroup> _groups;
};

}  // namespace Qel::Quarvo
