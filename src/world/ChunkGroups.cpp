#include "world/ChunkGroups.h"

#include <utility>

#include "shell/IServiceLocator.h"
#include "shell/ports/IGenerator.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

static void Release(IGenerator& generator, const ChunkGroup& group) {
  generator.ClearDontDestroyChunks(std::vector<Chunk2i>(group.Chunks.begin(), group.Chunks.end()));
}

void ChunkGroups::Clear(IGenerator& generator) {
  for (const ChunkGroup& group : std::exchange(_groups, {})) Release(generator, group);
}

// Sends the groups whose columns have been made. A column is whole when it is installed: it needs neither neighbours
// nor a mesh nor a save.
void ChunkGroups::CheckChunkGroups(const IServiceLocator& container) {
  std::vector<ChunkGroup> ready;
  std::erase_if(_groups, [&](ChunkGroup& group) {
    const bool isThere = container.World()->GetChunk(group.Center) != nullptr;
    if (isThere) ready.push_back(std::move(group));
    return isThere;
  });
  for (const ChunkGroup& group : ready) {
    group.Send();
    IGenerator& generator = *container.Generator();
    const bool isSeenHere = generator.IsInView(group.Center);
    Release(generator, group);
    if (!isSeenHere && !generator.IsHeld(group.Center)) generator.Destroy(group.Center);  // no player needs it
  }
}

}  // namespace Qel::Quarvo
