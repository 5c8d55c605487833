#include "building/kinds/FarmHelper.h"

#include <algorithm>
#include <vector>

#include "building/kinds/Kinds.h"
#include "core/RandomManager.h"
#include "helpers/game/Positions.h"
#include "items/ItemSet.h"
#include "shell/ports/IDropManager.h"
#include "simulation/growth/EvolutionStrategies.h"
#include "world/EvolvedBlocks.h"

namespace Qel::Quarvo {

namespace {

constexpr uint8_t BONE_MEAL = 15;  // variant of the dye

void Grow(EvolvedBlocks& updated, const BlockDataPosition& place, BlockData block) {
  IWorld::AddUpdatedBlock(updated, BlockChangedData(BlockChangedDataItem(place, block)));
  updated.Success = true;
}

// Some of these blocks come up where the ground around is free.
void Scatter(EvolvedBlocks& updated, const BlockDataPosition& middle, const std::vector<BlockData>& plants) {
  constexpr int REACH = 5;
  std::vector<BlockDataPosition> free;
  for (int x = -REACH; x <= REACH; ++x)
    for (int y = -1; y <= 1; ++y)
      for (int z = -REACH; z <= REACH; ++z) {
        const BlockDataPosition cell = middle.Shift(Vector3i(x, y, z));
        if (!cell.Chunk || cell.BlockData().ItemId() != ItemId::Air) continue;
        if (Is::OneOf<ItemId::Grass_Block, ItemId::Dirt>(cell.Down().BlockData().ItemId())) free.push_back(cell);
      }
  updated.Success = true;  // a dose on bare rock is spent, too
  const bool isScarce = free.size() <= plants.size();
  for (size_t i = 0; i < plants.size() && !free.empty(); ++i) {
    const size_t which = isScarce ? 0 : size_t(Core::RandomManager::Next(int(free.size())));
    Grow(updated, free[which], plants[i]);
    free.erase(free.begin() + std::ptrdiff_t(which));
  }
}

void GrowCane(EvolvedBlocks& updated, const BlockDataPosition& cane) {
  constexpr int HEIGHT = 3;
  BlockDataPosition lowest = cane;
  for (int i = 1; i <= HEIGHT; ++i)  // past a gap, too
    if (const BlockDataPosition below = cane.Shift(Vector3i(0, -i, 0));
        below.Chunk && below.BlockData().ItemId() == ItemId::Sugar_Canes)
      lowest = below;
  for (BlockDataPosition cell = lowest.Up(); cell.Chunk && cell.WorldPos.y < lowest.WorldPos.y + HEIGHT;
       cell = cell.Up())
    if (cell.BlockData().ItemId() == ItemId::Air) Grow(updated, cell, BlockData(ItemId::Sugar_Canes, 0));
}

}  // namespace

bool FarmHelper::ApplyBoneMeal(DimensionType dimension, Vector3i at, IServiceLocator& container) {
  using enum KitloCore::ItemId;
  const BlockDataPosition place = container.World()->GetBlockDataPosition(dimension, at);
  if (!place.Chunk || container.GameData()->WorldData.MultiplayerType == MultiplayerType::Spectator) return false;
  const BlockData old = place.BlockData();
  const ItemId id = old.ItemId();
  const int stage = old.DecorId();
  const auto draw = [] { return Core::RandomManager::Next(2, 6); };  // stages
  EvolvedBlocks updated;
  switch (id) {
    case Grass_Block:
    case Dirt:
      Scatter(updated, place,
              {BlockData(Shrub, 1), BlockData(Shrub, 1), BlockData(Flower, uint8_t(Core::RandomManager::Next(9)))});
      break;
    case Dandelion:
    case Flower:
      Scatter(updated, place, {old, old, old});
      break;
    case Crops:
    case Carrot_Block:
    case Potato_Block:
    case Beetroot_Block: {
      if (stage > 6) return false;
      const int grown = id == Beetroot_Block ? int(Core::RandomManager::NextFloat() <= 0.75f) : draw();
      Grow(updated, place, BlockData(id, uint8_t(std::min(stage + grown, 7))));
      break;
    }
    case Pumpkin_Stem:
    case Melon_Stem: {
      if (stage > 4) return false;
      const int next = std::min(stage + draw(), 6);
      Grow(updated, place, BlockData(id, uint8_t(next)).WithHeight(2 * next + 1));
      break;
    }
    case Cocoa:
      if (stage > 1) return false;
      Grow(updated, place,
           BlockData(id, uint8_t(stage + 1))
               .WithWidth(7)
               .WithFace(old.FaceDirection())
               .WithOverlay(old.OverlayDirection()));
      break;
    case Shrub:
      if (stage != 2) return false;
      Grow(updated, place, BlockData(Sunflower, 3));
      break;
    case Sunflower:
      if (stage == 2) {
        Grow(updated, place, BlockData(Shrub, 1));
        break;
      }
      if (Is::DoubleFlower(old) && container.DropManager())  // another one for free
        container.DropManager()->DropItem(dimension, at, ItemSet::GetItemClone(id, uint8_t(stage), 1));
      return false;
    case Sapling: {
      if (IsBuildingOnPlayer(container, at)) return false;
      const bool isCreative = container.GameData()->WorldData.GameType == GameType::Creative;
      updated = Growing::GrowingSapling(*place.Chunk, place.InChunkPos, old, container, isCreative ? 1 : 0.45f);
      break;
    }
    case Sugar_Canes:
      GrowCane(updated, place);
      break;
    default:
      return false;
  }
  return updated.Success && (updated.IsEmpty() || container.World()->UpdateBlockWithRender(updated, true, true));
}

bool FarmHelper::TryUseBoneMeal(IPlayerController* player, DimensionType dimension, Vector3i place,
                                IServiceLocator& container) {
  const ItemPtr held = player ? player->ItemInHand() : nullptr;
  if (!held || held->ItemId != ItemId::Dye || held->DecorId != BONE_MEAL) return false;
  const bool isSapling = container.World()->GetBlock(dimension, place).ItemId() == ItemId::Sapling;
  const bool worked = ApplyBoneMeal(dimension, place, container);
  if ((worked || isSapling) && container.GameData()->WorldData.GameType != GameType::Creative)
    player->Backpack()->RemoveByIndex(held->BackpackId(), 1, true);
  return worked;
}

bool Actions::UsePlant(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Engine::Vec3,
                       IServiceLocator& container) {
  return FarmHelper::TryUseBoneMeal(player, dimension, at, container);
}

}  // namespace Qel::Quarvo
