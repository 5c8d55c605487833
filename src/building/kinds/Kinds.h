// What the behaviours of several families share. Only this folder includes it.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "blocks/kinds/Actions.h"
#include "helpers/values/Conversions.h"
#include "items/Item.h"
#include "mechanics/tiles/ITileEntity.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/ISoundManager.h"
#include "world/BlockChangedData.h"
#include "world/BlockDataPosition.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/tiles/BaseTileEntityManager.h"

namespace Qel::Quarvo {

// Who sneaks with something in his hand builds against what he taps.
bool IsBuildingInstead(IPlayerController* player);
bool IsSneaking(IPlayerController& player);

// With a hammer in a creative world he makes furniture of what he taps: whether something has come of it. Nothing: he
// holds none, or may make none there.
std::optional<bool> UseHammer(IPlayerController* player, DimensionType dimension, Vector3i at,
                              IServiceLocator& container);

// He has used so many of what he holds: they are gone, except in creative worlds.
inline void Spend(IPlayerController& player, const Item& held, IServiceLocator& container, int count = 1) {
  if (container.GameData()->IsSurvival()) player.Backpack()->RemoveByIndex(held.BackpackId(), count, true);
}

inline DimensionType DimensionOf(const BlockDataPosition& place) { return place.Chunk->WorldPos().Dimension; }

// Stairs and slabs whose top is not level with that of their cell.
inline bool IsLowShape(BlockData block) {
  return (Is::Stairs(block.ItemId()) && !Is::UpsideDown(block)) ||
         (Is::Slab(block.ItemId()) && !Is::SlabUpsideDown(block));
}

// For kinds that need no more than a fit place. What their Build answers.
inline bool WriteIf(bool isFit, BlockData block, const BlockDataPosition& place, bool checkOnly) {
  if (isFit && !checkOnly) place.SetBlock(block, true, false);
  return isFit;
}

// Its contents: those that come with the block, or new ones.
inline void RegisterContents(ItemId kind, const BlockDataPosition& place, const std::string& name,
                             ITileEntity* contents, IServiceLocator& container) {
  BaseTileEntityManager* manager = container.TileEntityManager()->GetTileEntityManager(kind);
  if (!manager) return;
  if (contents)
    manager->RegisterEntity(contents->shared_from_this(), DimensionOf(place), place.WorldPos);
  else
    manager->RegisterEntity(DimensionOf(place), place.WorldPos, name);
}

}  // namespace Qel::Quarvo
