// While it snows: still water freezes from the shore, and snow piles up.
#include <algorithm>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "blueprints/model/WildLand.h"
#include "helpers/game/LocalPlayer.h"
#include "input/body/PlayerMob.h"
#include "items/ItemSet.h"
#include "native/BlockDatas.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IDropManager.h"
#include "simulation/AfterPass.h"
#include "simulation/growth/EvolutionStrategies.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

// Ground at this height or above gets no first layer, so the topmost snow that starts lies in cell
// 126, on ground at 125.
constexpr int HIGHEST_SNOW = 126;
constexpr int WADED_SNOW = 3;  // layers; on more of them one stands higher

}  // namespace

// The layer count goes into the additional data, where EvolveSnowLayer reads it back, and each
// layer adds 2 to the height: 3 layers give a height of 6. From FULL_SNOW on, the result is the
// full block and no longer a layer.
BlockData Freezing::SnowOf(int layers) {
  if (layers >= FULL_SNOW) return BlockDatas::SnowBlock;
  return BlockData(ItemId::Snow, 0).WithHeight(2 * layers).WithAdditional(uint8_t(layers));
}

void Freezing::Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) {
  if (chunk.WorldPos().Dimension == DimensionType::Nether) return;
  const BlockData block = chunk.GetBlock(position), above = chunk.GetBlock(position + Vector3i::Up);
  if (block.IsBlueprint() || above.IsBlueprint()) return;
  // Only one of the three changes is tried for a cell. Water comes last and is found from below:
  // the cell needs water right above it, so a pond one block deep freezes by way of its bed.
  if (IsCoveredBySnow(block, above)) return CoveringBySnow(evolved, chunk, position);
  if (block.ItemId() == ItemId::Snow) return EvolveSnowLayer(evolved, chunk, position, block);
  if (above.ItemId() != ItemId::Flowing_Water) return;
  Vector3i surface = position + Vector3i::Up;
  while (chunk.GetBlock(surface + Vector3i::Up).ItemId() == ItemId::Flowing_Water) surface += Vector3i::Up;
  const Vector3i lid = surface + Vector3i::Up;  // a lily pad lets the cold through, but no roof above it does
  // With the surface at 62 the lid is at 63. A roof at 70 makes the column height 70, which is
  // above the lid, and the water stays open.
  if (Is::OneOf<ItemId::Air, ItemId::Lily_Pad>(chunk.GetBlock(lid).ItemId()) && chunk.GetHeight(lid.x, lid.z) <= lid.y)
    FreezingWater(evolved, chunk, surface);
}

bool Freezing::IsCoveredBySnow(BlockData block, BlockData above) {
  using enum KitloCore::ItemId;
  // Having a collider is not enough: the list names blocks that stay bare all the same. Ice and
  // the full snow block are among them, so frozen ponds stay clear and no new pile starts on a
  // finished one.
  return above.ItemId() == Air && block.Block().IsCollider() && block.Block().BlockType() != BlockType::Stairs &&
         !Is::FenceGate(block.ItemId()) &&
         !Is::OneOf<Bed, Iron_Door, Wooden_door, Chest, Glass, Carpet, Cobblestone_Wall, Oak_Fence, Stone_Slab,
                    Wood_Slab, Red_Sandstone_Slab, Snow_Block, Ice, Lily_Pad, Flower_Pot_Block, Nether_Brick_Fence,
                    Campfire, EndStone_Fence, EndStone_Slab>(block.ItemId());
}

void Freezing::CoveringBySnow(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) {
  // Only the topmost block of the column takes snow, so floors under a roof stay dry.
  if (position.y >= HIGHEST_SNOW || position.y != chunk.GetHeight(position.x, position.z)) return;
  const Vector3i up = position + Vector3i::Up;
  if (chunk.GetLightData(up).BlockLight() <= CoveringBySnowLightLevel)
    Write(evolved, chunk, up, BlockDatas::AirBlock, SnowOf(1));
}

void Freezing::EvolveSnowLayer(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position, BlockData block) {
  // The column height is that of the ground below the layer, hence the 1. Under a roof the two no
  // longer agree, and the layer stops growing.
  if (position.y != chunk.GetHeight(position.x, position.z) + 1) return;
  // Going from 2 layers to 3 asks nobody, but going from 3 to 4 needs IsKeptLow to say no. The
  // order of the test also spares thin snow the search through entities and buildings.
  if (block.AdditionalData() < WADED_SNOW || !IsKeptLow(chunk, position))
    Write(evolved, chunk, position, block, SnowOf(std::min(block.AdditionalData() + 1, FULL_SNOW)));
}

// Deep snow would bury whoever sits there, and lead a herd over its fence.
bool Freezing::IsKeptLow(const Chunk& chunk, Vector3i position) const {
  const Vector3i place = WorldPos(chunk, position);
  const auto isHere = [&](const Entity* entity) {  // feet on half-high snow may count as in the cell above it
    const Vector3i body = entity->VoxelPosition();
    return body == place || body == place + Vector3i::Up;
  };
  return std::ranges::any_of(chunk.Entities, isHere) || std::ranges::any_of(PlayerBodies(Container), isHere) ||
         WildLand::IsNearBuildings(*Container.World(), chunk.WorldPos().Dimension, place);
}

void Freezing::FreezingWater(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) {
  const DimensionType dimension = chunk.WorldPos().Dimension;
  const Vector3i place = WorldPos(chunk, position);
  const auto around = Container.World()->GetBlocksAroundCurrent(dimension, place);
  // Sides whose column is not loaded count as no shore. Water with nothing solid beside it has to
  // wait until one of its neighbours has become solid.
  const bool isShore = std::ranges::any_of(
      around, [](const BlockDataPosition& side) { return side.Chunk && side.BlockData().Block().IsCollider(); });
  if (!isShore || GetMaxAdjacentLight(chunk, position) > MeltingLightLevel) return;
  Write(evolved, chunk, position, chunk.GetBlock(position), BlockDatas::IceBlock);
  const Vector3i up = position + Vector3i::Up;
  if (const BlockData lily = chunk.GetBlock(up); lily.ItemId() == ItemId::Lily_Pad) {
    Write(evolved, chunk, up, lily, BlockDatas::AirBlock);
    // The pad leaves the world with the batch, while its item is dropped later from After. The
    // place and dimension are captured by value because the locals are gone by then.
    After.Add([&container = Container, dimension, above = place + Vector3i::Up] {
      if (container.DropManager())
        container.DropManager()->DropItem(dimension, above, ItemSet::GetItemClone(ItemId::Lily_Pad, 0));
    });
  }
}

}  // namespace Qel::Quarvo
