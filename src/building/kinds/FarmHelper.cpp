/*
 * Applies one dose of bone meal to a block and spends the item for it. A use runs from UsePlant to
 * TryUseBoneMeal, which checks the hand and the rules, then to ApplyBoneMeal, which finds the
 * place and lets ApplyTo pick a handler by item id. The plant handlers written here set no blocks
 * themselves: they collect changes in an EvolvedBlocks, which ApplyBoneMeal passes to the world in
 * one call. Its Success flag travels back as the result and decides whether the item is spent.
 */
#include "building/kinds/FarmHelper.h"

#include <algorithm>
#include <vector>

#include "building/kinds/Kinds.h"
#include "core/RandomManager.h"
#include "helpers/game/Positions.h"
#include "items/ItemSet.h"
#include "shell/GameRules.h"
#include "shell/ports/IDropManager.h"
#include "simulation/growth/EvolutionStrategies.h"
#include "world/EvolvedBlocks.h"

namespace Qel::Quarvo {

namespace {

constexpr uint8_t BONE_MEAL = 15;  // variant of the dye

int DrawStages() { return Core::RandomManager::Next(2, 6); }

// Can be called several times on the same result: each call adds one block, and a single call is
// enough to set Success.
void Grow(EvolvedBlocks& updated, const BlockDataPosition& place, BlockData block) {
  IWorld::AddUpdatedBlock(updated, BlockChangedData(BlockChangedDataItem(place, block)));
  updated.Success = true;
}

// --- Bone meal on each sort of plant. If the result has no Success, nothing grew and the bone meal is kept.

EvolvedBlocks ApplyToCarrotLikeBlock(BlockData old, const BlockDataPosition& place) {
  EvolvedBlocks updated;
  if (old.DecorId() > 6) return updated;
  // A beetroot gains 0 or 1 stage, the others a drawn number. The sum is capped at 7: a potato at
  // 5 that draws 4 would reach 9 and stops at 7. A beetroot that gains 0 still passes through
  // Grow, so that dose counts as used.
  const int grown =
      old.ItemId() == ItemId::Beetroot_Block ? int(Core::RandomManager::NextFloat() <= 0.75f) : DrawStages();
  Grow(updated, place, BlockData(old.ItemId(), uint8_t(std::min(old.DecorId() + grown, 7))));
  return updated;
}

EvolvedBlocks ApplyToPumpkinLikeBlock(BlockData old, const BlockDataPosition& place) {
  EvolvedBlocks updated;
  if (old.DecorId() > 4) return updated;
  const int next = std::min(old.DecorId() + DrawStages(), 6);
  // The height follows from the stage and must be set with it: stage 2 with a draw of 3 becomes
  // stage 5 and height 11.
  Grow(updated, place, BlockData(old.ItemId(), uint8_t(next)).WithHeight(2 * next + 1));
  return updated;
}

EvolvedBlocks ApplyToCocoaBlock(BlockData old, const BlockDataPosition& place) {
  EvolvedBlocks updated;
  if (old.DecorId() > 1) return updated;
  // One stage for each dose. The new block starts without the old directions, so both are copied,
  // or the pod would lose its side of the trunk.
  Grow(updated, place,
       BlockData(old.ItemId(), uint8_t(old.DecorId() + 1))
           .WithWidth(7)
           .WithFace(old.FaceDirection())
           .WithOverlay(old.OverlayDirection()));
  return updated;
}

EvolvedBlocks ApplyToTallGrassLikeBlock(BlockData old, const BlockDataPosition& place, IServiceLocator& container) {
  EvolvedBlocks updated;
  if (old.ItemId() == ItemId::Sunflower && old.DecorId() == 2)
    Grow(updated, place, BlockData(ItemId::Shrub, 1));
  else if (old.ItemId() == ItemId::Shrub && old.DecorId() == 2)
    Grow(updated, place, BlockData(ItemId::Sunflower, 3));
  else if (Is::DoubleFlower(old) && container.DropManager())  // drops a second flower
    container.DropManager()->DropItem(DimensionOf(place), place.WorldPos,
                                      ItemSet::GetItemClone(old.ItemId(), old.DecorId(), 1));
  return updated;
}

constexpr int CANE_HEIGHT = 3;

// With canes at 64 and 65 and a dose on 66, the steps find 65, then 64, and nothing at 63, so 64
// is returned. With no cane below, it is the cane's own position.
Vector3i GetLowerSugarCaneWorldPos(const BlockDataPosition& cane) {
  Vector3i lowest = cane.WorldPos;
  for (int i = 1; i <= CANE_HEIGHT; ++i)  // a missing cane in between does not end the search
    if (const BlockDataPosition below = cane.Shift(Vector3i(0, -i, 0));
        below.Chunk && below.BlockData().ItemId() == ItemId::Sugar_Canes)
      lowest = below.WorldPos;
  return lowest;
}

EvolvedBlocks ApplyToSugarCaneBlock(const BlockDataPosition& place) {
  EvolvedBlocks updated;
  const BlockDataPosition lowest = place.Shift(GetLowerSugarCaneWorldPos(place) - place.WorldPos);
  // Starts above the lowest cane and stops at three blocks in all: from 64 it visits 65 and 66.
  // Only air is filled, so a full cane gives no Success and keeps the dose.
  for (BlockDataPosition cell = lowest.Up(); cell.Chunk && cell.WorldPos.y < lowest.WorldPos.y + CANE_HEIGHT;
       cell = cell.Up())
    if (cell.BlockData().ItemId() == ItemId::Air) Grow(updated, cell, BlockData(ItemId::Sugar_Canes, 0));
  return updated;
}

EvolvedBlocks ApplyToSaplingBlock(BlockData old, const BlockDataPosition& place, IServiceLocator& container) {
  if (IsBuildingOnPlayer(container, place.WorldPos)) return {};
  const bool isCreative = container.GameData()->IsCreative();
  // The chunk is dereferenced without a test because ApplyBoneMeal has already returned when there
  // is none.
  return Growing::GrowingSapling(*place.Chunk, place.InChunkPos, old, container, isCreative ? 1 : 0.45f);
}

// Distances to each side of the middle, so the box has 11 x 3 x 11 = 363 cells.
constexpr Vector3i AROUND{5, 1, 5};  // blocks around a plant in which new ones grow

EvolvedBlocks ApplyToFlowerBlock(BlockData old, const BlockDataPosition& place) {
  return FarmHelper::Plant(place, AROUND, {old, old, old});
}

EvolvedBlocks ApplyToGroundBlock(const BlockDataPosition& place) {
  // Grass comes first in the list, which matters on scarce ground: with two free cells both get
  // grass and the flower is left out.
  const BlockData grass(ItemId::Shrub, 1), flower(ItemId::Flower, uint8_t(Core::RandomManager::Next(9)));
  return FarmHelper::Plant(place, AROUND, {grass, grass, flower});
}

EvolvedBlocks ApplyTo(BlockData old, const BlockDataPosition& place, IServiceLocator& container) {
  using enum KitloCore::ItemId;
  switch (old.ItemId()) {
    case Grass_Block:
    case Dirt:
      return ApplyToGroundBlock(place);
    case Sapling:
      return ApplyToSaplingBlock(old, place, container);
    case Shrub:
    case Sunflower:
      return ApplyToTallGrassLikeBlock(old, place, container);
    case Dandelion:
    case Flower:
      return ApplyToFlowerBlock(old, place);
    case Crops:
    case Carrot_Block:
    case Potato_Block:
    case Beetroot_Block:
      return ApplyToCarrotLikeBlock(old, place);
    case Sugar_Canes:
      return ApplyToSugarCaneBlock(place);
    case Pumpkin_Stem:
    case Melon_Stem:
      return ApplyToPumpkinLikeBlock(old, place);
    case Cocoa:
      return ApplyToCocoaBlock(old, place);
    default:
      return {};
  }
}

}  // namespace

// Collects the air cells that have grass or dirt directly below, then gives each plant one of
// them. Cells without a chunk are skipped, so the box may reach over the edge of the loaded world.
EvolvedBlocks FarmHelper::Plant(const BlockDataPosition& middle, Vector3i box, const std::vector<BlockData>& plants) {
  std::vector<BlockDataPosition> free;
  for (int x = -box.x; x <= box.x; ++x)
    for (int y = -box.y; y <= box.y; ++y)
      for (int z = -box.z; z <= box.z; ++z) {
        const BlockDataPosition cell = middle.Shift(Vector3i(x, y, z));
        if (!cell.Chunk || cell.BlockData().ItemId() != ItemId::Air) continue;
        if (Is::OneOf<ItemId::Grass_Block, ItemId::Dirt>(cell.Down().BlockData().ItemId())) free.push_back(cell);
      }
  EvolvedBlocks updated;
  updated.Success = true;  // bone meal is used up even if there is no free ground
  // With no more cells than plants there is nothing to choose, so cells are taken in the order
  // they were found. Otherwise they are drawn: 10 free cells and 3 plants mean draws from 10, 9
  // and 8.
  const bool isScarce = free.size() <= plants.size();
  for (size_t i = 0; i < plants.size() && !free.empty(); ++i) {
    const size_t which = isScarce ? 0 : size_t(Core::RandomManager::Next(int(free.size())));
    Grow(updated, free[which], plants[i]);
    // Removing the cell keeps two plants from landing on the same one.
    free.erase(free.begin() + std::ptrdiff_t(which));
  }
  return updated;
}

bool FarmHelper::IsBoneMeal(const Item* item) {
  return item && item->ItemId == ItemId::Dye && item->DecorId == BONE_MEAL;
}

bool FarmHelper::ApplyBoneMeal(DimensionType dimension, Vector3i at, IServiceLocator& container) {
  const BlockDataPosition place = container.World()->GetBlockDataPosition(dimension, at);
  if (!place.Chunk || !RulesOf(container).MayFarm) return false;
  const EvolvedBlocks updated = ApplyTo(place.BlockData(), place, container);
  // Success with no changes, as Plant gives on ground without room, counts as worked without
  // asking the world. Otherwise the world's update must succeed too.
  return updated.Success && (updated.IsEmpty() || container.World()->UpdateBlockWithRender(updated, true, true));
}

bool FarmHelper::TryUseBoneMeal(IPlayerController* player, DimensionType dimension, Vector3i place,
                                IServiceLocator& container) {
  const ItemPtr held = player ? player->ItemInHand() : nullptr;
  // This test also covers a missing player: then held is null and IsBoneMeal says no, so player
  // and held can be dereferenced below.
  if (!IsBoneMeal(held.get()) || !RulesOf(container).MayFarm) return false;
  // Read before the dose, so the answer does not depend on what the dose leaves at this place.
  const bool isSapling = container.World()->GetBlock(dimension, place).ItemId() == ItemId::Sapling;
  const bool worked = ApplyBoneMeal(dimension, place, container);
  // A failed try on a sapling costs the item although the result is false.
  if (worked || isSapling) Spend(*player, *held, container);
  return worked;
}

bool Actions::UsePlant(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Engine::Vec3,
                       IServiceLocator& container) {
  return FarmHelper::TryUseBoneMeal(player, dimension, at, container);
}

}  // namespace Qel::Quarvo
