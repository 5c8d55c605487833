// Blocks and creatures that a scene puts into its world. Main thread.
#pragma once

#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/records/EntityData.h"
#include "world/BlockChangedData.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

inline IServiceLocator& Locator() { return *IServiceLocator::Instance; }

// Set and Fill only gather changes in _blocks; Done hands the whole batch to the world and starts
// an empty one, so a Site can serve again. Changes without a later Done never reach the world.
class Site {
 public:
  void Set(Vector3i place, BlockData block) {
    // A place that has no chunk is skipped silently.
    const BlockDataPosition at = World().GetBlockDataPosition(place);
    if (at.Chunk) IWorld::AddUpdatedBlock(_blocks, BlockChangedData(BlockChangedDataItem(at, block)));
  }
  void Set(Vector3i place, ItemId id) { Set(place, BlockData(id, 0)); }
  void Fill(Vector3i from, Vector3i to, ItemId id) { Fill(from, to, BlockData(id, 0)); }
  void Fill(Vector3i from, Vector3i to, BlockData block) {
    // Both corners belong to the box: from x 0 to x 2 are three blocks. If from lies beyond to on
    // one axis, nothing is set.
    for (int x = from.x; x <= to.x; ++x)
      for (int y = from.y; y <= to.y; ++y)
        for (int z = from.z; z <= to.z; ++z) Set({x, y, z}, block);
  }
  void Done(bool isAnnounced = true) {
    World().UpdateBlockWithRender(_blocks, isAnnounced, true);
    _blocks = {};
  }

 private:
  static IWorld& World() { return *Locator().World(); }
  EvolvedBlocks _blocks;
};

inline Entity* Come(EntityId kind, Vector3i place) {
  EntityData data;
  data.Id = kind;
  data.Pos = place;
  // Without a chunk at the place nothing is spawned and the result is null, so callers must check
  // it.
  Chunk* chunk = Locator().World()->GetChunk(place);
  if (!chunk) return nullptr;
  return Locator().EntityLifeCycleSystem()->SpawnEntity(*chunk, data, EntitySpawnPolicy::OnlySpawnDisableChecks,
                                                        EntitySpawnRules::None);
}

}  // namespace Qel::Quarvo
