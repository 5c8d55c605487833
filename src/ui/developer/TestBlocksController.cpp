/*
 * Numbers the variants of all blocks in one run and lays those from _sIndex up to, but not
 * including, _eIndex out in a grid. Changes are gathered in `placed` and given to the world
 * together at the end.
 */
#include "ui/developer/TestBlocksController.h"

#include <algorithm>

#include "blocks/Block.h"
#include "blocks/BlockSet.h"
#include "core/DebugQel.h"
#include "native/terrain/FlatLand.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

bool TestBlocksController::GenerateBlocks(IServiceLocator& container) {
  constexpr int ROW = 8, STEP = 2;
  IWorld& world = *container.World();
  if (container.GameData()->WorldData.WorldType != WorldType::Flat || !world.GetChunk(Vector3i())) return false;
  // Grows only after the checks, so a refused call skips no block.
  ++_eIndex;
  EvolvedBlocks placed;
  std::string last;
  int number = 0;
  std::vector<ItemId> catalogue = KitloCore::ValuesOf<ItemId>();
  // Sorted so that a number means the same block on each call.
  std::ranges::sort(catalogue);
  for (const ItemId id : catalogue)
    for (int decor = 0; decor <= BlockSet::GetBlock(id, 0).MaxDecorId(); ++decor, ++number) {
      if (number < _sIndex || number >= _eIndex) continue;
      // Place 9 of the stretch, with rows of 8 and steps of 2, lies at x 2, z 2.
      const int i = number - _sIndex;
      // On the ground itself, so that the next press puts the same blocks there again.
      const BlockDataPosition place =
          world.GetBlockDataPosition({i % ROW * STEP, Native::FLAT_GROUND + 1, i / ROW * STEP});
      if (!place.Chunk) continue;
      IWorld::AddUpdatedBlock(placed, BlockChangedData(BlockChangedDataItem(place, BlockData(id, uint8_t(decor)))));
      last = KitloCore::ToString(id) + "(" + std::to_string(decor) + ")";
    }
  Core::DebugQel::Log(last);
  world.UpdateBlockWithRender(placed, false, false);
  return true;
}

}  // namespace Qel::Quarvo
