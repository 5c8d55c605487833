/*
 * Breaks a cactus once something that it cannot stand beside is next to it. The base class ties
 * one handler to both block events of the world, the ordinary and the liquid one. The handler
 * reads each changed place anew and hands it to CheckCactus, which looks both ways: from an
 * obstacle to the cacti around it, and from a cactus to the obstacles around it.
 */
#include "mechanics/tiles/CactusManager.h"

#include <algorithm>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "kitlo/Utils.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IBuildManager.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

BaseBlockChangeMonitoringManager::BaseBlockChangeMonitoringManager(IServiceLocator& container) : _container(container) {
  using Self = BaseBlockChangeMonitoringManager;
  _subscriptions.Add<&Self::OnBlockChanged>(container.World()->BlockChanged, this);
  _subscriptions.Add<&Self::OnBlockChanged>(container.World()->LiquidBlockChanged, this);
}

bool CactusManager::CanDestroyCactus(BlockData block) {
  using enum KitloCore::ItemId;
  const ItemId id = block.ItemId();
  if (id == Standing_Sign) return true;
  // The four named blocks spare a cactus even if they are colliders; a standing sign has been
  // answered above, whether it is one or not.
  return block.Block().IsCollider() &&
         !Is::OneOf<Flower_Pot_Block, Redstone_Comparator, Redstone_Repeater_active, Redstone_Repeater_inactive>(id);
}

void CactusManager::OnBlockChanged(const BlockChangedData& changes) {
  // CheckCactus uses the build manager without a test of its own, so whoever calls it directly
  // must make sure that there is one.
  if (changes.IsFromElsewhere || !_container.GeneralBuildManager() || !RulesOf(_container).NeighboursFollow) return;
  for (const BlockChangedDataItem& change : changes) {
    const BlockDataPosition place = _container.World()->GetBlockDataPosition(change.Dimension, change.WorldBlockPos);
    CheckCactus(place, place.BlockData());  // another change may have replaced the block since
  }
}

void CactusManager::CheckCactus(const BlockDataPosition& place, BlockData newData) {
  const auto destroy = [&](const BlockDataPosition& cactus) {
    EvolvedBlocks updated;
    _container.GeneralBuildManager()->ProcessDestroy(cactus, nullptr, true, updated, true, false);
    // Raised only after ProcessDestroy has filled the list, so listeners hear of the destruction
    // when it is done.
    _container.World()->RaiseUpdatedBlockEvents(updated);
  };
  if (CanDestroyCactus(newData))
    for (const BlockDataPosition& beside : place.Neighbors4())
      if (beside.BlockData().ItemId() == ItemId::Cactus) destroy(beside);
  if (newData.ItemId() == ItemId::Cactus &&
      std::ranges::any_of(place.Neighbors4(), CanDestroyCactus, &BlockDataPosition::BlockData))
    destroy(place);
}

}  // namespace Qel::Quarvo
