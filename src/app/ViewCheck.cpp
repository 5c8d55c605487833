/*
 * Explains in words why the view is not complete yet. MissingInView goes from coarse checks to
 * fine ones and returns the first failure; only when the others pass does MissingColumns walk the
 * columns around the local player.
 */
#include "app/ViewCheck.h"

#include "shell/IServiceLocator.h"
#include "shell/ports/IGenerator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

// Dereferences the world, the network and the local player unchecked, so it may run only once the
// game is injected.
std::string MissingColumns(const IServiceLocator& container) {
  const IWorld& world = *container.World();
  const IPlayerController& player = *container.Network()->PlayerManager().GetLocalPlayer();
  const Vector3i center = player.CurrentPosChunk();
  const int reach = player.BorderSize();
  int missing = 0;
  std::string first;
  // Both ends count: a reach of two chunk sizes gives five columns along each axis, 25 in all.
  for (int x = center.x - reach; x <= center.x + reach; x += Chunk::SIZE_X)
    for (int z = center.z - reach; z <= center.z + reach; z += Chunk::SIZE_Z) {
      const Chunk2i place(x, z, world.CurrentDimension());
      const Chunk* chunk = world.GetChunk(place);
      // Columns the generator does not want are no gap; a wanted one without a chunk is.
      if (!container.Generator()->IsWanted(place) || (chunk && chunk->IsRendered())) continue;
      if (missing++ == 0)
        first = std::to_string(x) + ", " + std::to_string(z) + ": " +
                (chunk ? ToString(chunk->State().State()) : std::string("not there"));
    }
  return missing == 0 ? std::string() : std::to_string(missing) + " columns are not drawn (the first at " + first + ")";
}

}  // namespace

std::string MissingInView(const IServiceLocator& container) {
  if (!container.GameInjected()) return "the world is not loaded";
  if (!container.World()->IsWorldBuilded()) return "the start area is not drawn";
  if (const int count = container.Generator()->WaitingForCreateChunks())
    return std::to_string(count) + " columns are still being made";
  if (!container.World()->IsSettled()) return "light, meshes or news of the world are still under way";
  return MissingColumns(container);
}

}  // namespace Qel::Quarvo
