// Lava that meets water turns to stone.
#include <algorithm>

#include "blocks/Block.h"
#include "helpers/values/Conversions.h"
#include "items/ItemSet.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/ISoundManager.h"
#include "simulation/liquids/BaseLiquid.h"
#include "world/BlockChangedData.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

// Turns cells into stone where lava and water meet. TryInteraction compares the block that the
// flow writes with the one it replaces and the one below, and picks the cell and the kind of
// meeting. SpreadHorizontaly goes on only if a given liquid is at one of the four sides.
// ProcessInteraction chooses the stone, sets it and tells the world, while dropped items wait
// until the pass is over.
bool IsLavaSource(BlockData block) { return block.ItemId() == ItemId::Flowing_Lava && Liquids::LavaDepth(block) == 0; }

}  // namespace

void BaseLiquid::TryInteraction(const BlockDataPosition& place, BlockData newBlock, BlockData oldBlock) {
  using enum InteractionType;
  // Either limit ends the whole check, so lava below is spared too: new water with a Depth of 6
  // still cools, with 7 it does not.
  constexpr int THINNEST_THAT_COOLS = 6, THINNEST_THAT_IS_COOLED = 2;
  if (!IsCorrectLiquid(newBlock)) return;
  const BlockDataPosition below = place.Down();
  const BlockData bottom = below.BlockData();
  if (IsWater()) {
    if (newBlock.Depth() > THINNEST_THAT_COOLS || oldBlock.Depth() > THINNEST_THAT_IS_COOLED) return;
    if (IsLavaSource(oldBlock))
      ProcessInteraction(place, LavaSourceAndWater);
    else if (oldBlock.ItemId() == ItemId::Flowing_Lava)
      SpreadHorizontaly(place, ItemId::Flowing_Lava, false);
    // Not an else: one write of water can harden this cell and the lava under it as well.
    if (bottom.ItemId() == ItemId::Flowing_Lava && !Liquids::IsThinLava(bottom))
      ProcessInteraction(below, IsLavaSource(bottom) ? LavaSourceAndWater : LavaAndWaterVerticaly);
  } else if (IsSource(newBlock) && oldBlock.ItemId() == ItemId::Flowing_Water) {
    ProcessInteraction(place, LavaSourceAndWater);
  } else if (bottom.ItemId() == ItemId::Flowing_Water) {
    // Here the water below becomes stone, not the lava that arrives above it.
    ProcessInteraction(below, LavaAndWaterVerticaly);
  } else if (!Liquids::IsThinLava(newBlock)) {
    SpreadHorizontaly(place, ItemId::Flowing_Water, IsSource(newBlock));
  }
}

void BaseLiquid::SpreadHorizontaly(const BlockDataPosition& place, ItemId idToFind, bool isSource) {
  const Liquids::Surroundings around(*place.Chunk, place.InChunkPos);
  if (std::ranges::any_of(Vector3i::Directions4, [&](Vector3i side) { return around.At(side).ItemId() == idToFind; }))
    ProcessInteraction(place,
                       isSource ? InteractionType::LavaSourceAndWater : InteractionType::LavaAndWaterHorizontaly);
}

void BaseLiquid::ProcessInteraction(const BlockDataPosition& place, InteractionType type) {
  if (!place.Chunk) return;
  // Read before the cell is overwritten, as the announcement and the event both need the old
  // block.
  const BlockData current = place.BlockData();
  // A lava source outranks the kind of meeting: struck from above it becomes obsidian, while
  // flowing lava becomes stone.
  const BlockData result(type == InteractionType::LavaSourceAndWater || IsLavaSource(current) ? ItemId::Obsidian
                         : type == InteractionType::LavaAndWaterHorizontaly                   ? ItemId::Cobblestone
                                                                                              : ItemId::Stone,
                         0);
  if (current == result) return;
  if (const BlockDataPosition above = place.Up(); above.Chunk && above.BlockData().ItemId() == ItemId::Lily_Pad) {
    SetChunkForUpdate(above, above.SetBlock(BlockDatas::AirBlock, true, false));
    Drop(above, ItemId::Lily_Pad, 0);
  }
  if (ISoundManager* sounds = Container.SoundsManager()) sounds->PlayExtinguish(ToV3(place.WorldPos));
  place.Chunk->SetBlock(place.InChunkPos, result, true);
  SetChunkForUpdate(place, current);
  Container.World()->RiseOnBlockChanged(BlockChangedDataItem(place, current, result), true, true);
}

void BaseLiquid::Drop(const BlockDataPosition& place, ItemId id, uint8_t variant) {
  // This runs later, so it copies dimension and position instead of holding on to the column, and
  // looks for the drop manager only then.
  After.Add([&container = Container, dimension = place.Chunk->WorldPos().Dimension, at = place.WorldPos, id, variant] {
    if (container.DropManager())
      container.DropManager()->DropItem(dimension, at, ItemSet::GetItemClone(id, variant, -1));
  });
}

}  // namespace Qel::Quarvo
