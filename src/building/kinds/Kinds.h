// Helpers for the behaviours of several families of blocks. Only this folder includes it.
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

// A player who sneaks with an item in his hand places it against the tapped block, and does not use that block.
bool IsBuildingInstead(IPlayerController* player);
bool IsSneaking(IPlayerController& player);

// Makes furniture of the tapped blocks if the player holds a hammer in a creative world; true: it worked. None: he
// holds no hammer, or furniture is not allowed there.
std::optional<bool> UseHammer(IPlayerController* player, DimensionType dimension, Vector3i at,
                              IServiceLocator& container);

// Removes `count` of the held items, except in creative worlds.
inline void Spend(IPlayerController& player, const Item& held, IServiceLocator& container, int count = 1) {
  if (container.GameData()->IsSurvival()) player.Backpack()->RemoveByIndex(held.BackpackId(), count, true);
}

inline DimensionType DimensionOf(const BlockDataPosition& place) { return place.Chunk->WorldPos().Dimension; }

// Stairs and slabs that are lower than their cell.
inline bool IsLowShape(BlockData block) {
  return (Is::Stairs(block.ItemId()) && !Is::UpsideDown(block)) ||
         (Is::Slab(block.ItemId()) && !Is::SlabUpsideDown(block));
}

// The Build function of kinds that need nothing but a fitting place. Returns whether the block can be there.
inline bool WriteIf(bool isFit, BlockData block, const BlockDataPosition& place, bool checkOnly) {
  if (isFit && !checkOnly) place.SetBlock(block, true, false);
  return isFit;
}

// Gives a new block its contents: those that it brings along, or new ones.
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
