/*
 * Decides whether a mushroom can stand in a cell, and takes it away when it no longer can. Placing
 * and staying share one test, first of the block beneath and then of the light; placing also needs
 * the cell to be air. Removal collects its changes in the caller's EvolvedBlocks and then drops
 * the item. Two further tests serve the spreading of mycelium. No state is kept between calls.
 */
#include "building/kinds/Mushroom.h"

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "helpers/values/LightTests.h"
#include "items/ItemSet.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IDropManager.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/DayNightTimeManager.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"

namespace Qel::Quarvo {

bool Mushroom::IsBlockUnderMushroomSuitable(const BlockDataPosition& ground) {
  // The ground must fill its cell: 16 is the full height here. Snow is ruled out by id, even where
  // its shape would pass.
  const BlockData block = ground.BlockData();
  const Block& kind = block.Block();
  return block.HeightRaw() == 16 && !kind.IsTransparent() && kind.IsCollider() && kind.IsCube() &&
         !Is::OneOf<ItemId::Snow, ItemId::Snow_Block>(block.ItemId());
}

bool Mushroom::IsLinghtingLevelSuitable(const BlockDataPosition& place, IServiceLocator& container) {
  constexpr int MOST_LIGHT = 12, OPEN_SKY = 15;
  const BlockData ground = place.Down().BlockData();
  // On mycelium and on dirt with decor 2 the light does not matter, so this comes before any light
  // is read.
  if (ground.ItemId() == ItemId::Mycelium || (ground.ItemId() == ItemId::Dirt && ground.DecorId() == 2)) return true;
  const Vector3i at = place.InChunkPos;
  // Slow devices skip the light values: a mushroom then just has to be below the height of its
  // column, that is, under some cover.
  if (container.GameSettings() && container.GameSettings()->GetPerformance() < KitloCore::DevicePerformance::Medium)
    return at.y < place.Chunk->GetHeight(at.x, at.z);
  const LightData light = place.Chunk->GetLightData(at);
  const float sky = container.DayNightTime() ? container.DayNightTime()->SkyLightLevelNormalized() : 1;
  // The first test ignores the time of day, so a cell with sky light 15 is refused even at night,
  // when the scaled value would be low enough.
  return light.SkyLight() < OPEN_SKY && LessOrEqual(light, MOST_LIGHT, sky);
}

bool Mushroom::CanMushroomStayHere(const BlockDataPosition& place, IServiceLocator& container) {
  return IsBlockUnderMushroomSuitable(place.Down()) && IsLinghtingLevelSuitable(place, container);
}

bool Mushroom::CanSetMushroom(const BlockDataPosition& place, IServiceLocator& container) {
  return place.BlockData().ItemId() == ItemId::Air && CanMushroomStayHere(place, container);
}

bool Mushroom::CheckMushroom(EvolvedBlocks& evolved, const BlockDataPosition& place, IServiceLocator& container) {
  // Before its first light the whole column would count as dark or as bright.
  if (!place.Chunk->State().IsHasLight() || CanMushroomStayHere(place, container)) return false;
  // Read before the dig, since the drop below needs the id and decor that the cell then loses.
  const BlockData mushroom = place.BlockData();
  const DimensionType dimension = place.Chunk->WorldPos().Dimension;
  container.GeneralBuildManager()->Dig(evolved, dimension, place.WorldPos, nullptr, false, false);
  if (container.DropManager())
    container.DropManager()->DropItem(dimension, place.WorldPos,
                                      ItemSet::GetItemClone(mushroom.ItemId(), mushroom.DecorId()));
  return true;
}

bool Mushroom::IsValidLightForMycelium(const BlockDataPosition& place, int value, IServiceLocator& container) {
  return place.Chunk && MoreOrEqual(place.Chunk->GetLightData(place.InChunkPos), value,
                                    container.DayNightTime()->SkyLightLevelNormalized());
}

bool Mushroom::IsValidBlockForMycelium(const BlockDataPosition& place) {
  return Is::OneOf<ItemId::Farmland, ItemId::Dirt>(place.BlockData().ItemId());
}

}  // namespace Qel::Quarvo
