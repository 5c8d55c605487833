#include "world/ChunkGroups.h"

#include <span>
#include <utility>

#include "shell/IServiceLocator.h"
#include "shell/ports/IGenerator.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

// Lets go of the columns of all groups in one call, for which the generator looks through all loaded columns.
static void Release(IGenerator& generator, std::span<const ChunkGroup> groups) {
  std::vector<Chunk2i> places;
  for (const ChunkGroup& group : groups) places.insert(places.end(), group.Chunks.begin(), group.Chunks.end());
  if (!places.empty()) generator.ClearDontDestroyChunks(places);
}

void ChunkGroups::Clear(IGenerator& generator) { Release(generator, std::exchange(_groups, {})); }

// Sends the groups whose columns have been made. A column is whole when it is installed: it needs neither neighbours
// nor a mesh nor a save.
void ChunkGroups::CheckChunkGroups(const IServiceLocator& container) {
  std::vector<ChunkGroup> ready;
  std::erase_if(_groups, [&](ChunkGroup& group) {
    const bool isThere = container.World()->GetChunk(group.Center) != nullptr;
    if (isThere) ready.push_back(std::move(group));
    return isThere;
  });
  if (ready.empty()) return;
  IGenerator& generator = *container.Generator();
  std::vector<Chunk2i> unseen;  // by the player at this device
  for (const ChunkGroup& group : ready) {
    group.Send();
    if (!generator.IsInView(group.Center)) unseen.push_back(group.Center);
  }
  Release(generator, ready);
  // Without waiting for the next tick, because a guest who comes in needs hundreds of columns, which would pile up.
  for (const Chunk2i& place : unseen)
    if (!generator.IsHeld(place)) container.World()->UnloadColumn(place);
}

}  // namespace Qel::Quarvo
