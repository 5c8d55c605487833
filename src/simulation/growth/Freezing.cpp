// While it snows: still water freezes from the shore, and snow piles up.
#include <algorithm>
#include <cmath>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "blueprints/model/WildLand.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/Conversions.h"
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

constexpr int HIGHEST_SNOW = 126;
constexpr int TRODDEN_SNOW = 1;  // layers; more would hide a wolf that sits there
constexpr int WADED_SNOW = 3;    // on more of them one stands higher

}  // namespace

BlockData Freezing::SnowOf(int layers) {
  if (layers >= FULL_SNOW) return BlockDatas::SnowBlock;
  return BlockData(ItemId::Snow, 0).WithHeight(2 * layers).WithAdditional(uint8_t(layers));
}

void Freezing::Evolve(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) {
  if (chunk.WorldPos().Dimension == DimensionType::Nether) return;
  const BlockData block = chunk.GetBlock(position), above = chunk.GetBlock(position + Vector3i::Up);
  if (block.IsBlueprint() || above.IsBlueprint()) return;
  if (IsCoveredBySnow(block, above)) return CoveringBySnow(evolved, chunk, position);
  if (block.ItemId() == ItemId::Snow) return EvolveSnowLayer(evolved, chunk, position, block);
  if (above.ItemId() != ItemId::Flowing_Water) return;
  Vector3i surface = position + Vector3i::Up;
  while (chunk.GetBlock(surface + Vector3i::Up).ItemId() == ItemId::Flowing_Water) surface += Vector3i::Up;
  const Vector3i lid = surface + Vector3i::Up;  // a lily pad lets the cold through, but no roof above it does
  if (Is::OneOf<ItemId::Air, ItemId::Lily_Pad>(chunk.GetBlock(lid).ItemId()) && chunk.GetHeight(lid.x, lid.z) <= lid.y)
    FreezingWater(evolved, chunk, surface);
}

bool Freezing::IsCoveredBySnow(BlockData block, BlockData above) {
  using enum KitloCore::ItemId;
  return above.ItemId() == Air && block.Block().IsCollider() && block.Block().BlockType() != BlockType::Stairs &&
         !Is::FenceGate(block.ItemId()) &&
         !Is::OneOf<Bed, Iron_Door, Wooden_door, Chest, Glass, Carpet, Cobblestone_Wall, Oak_Fence, Stone_Slab,
                    Wood_Slab, Red_Sandstone_Slab, Snow_Block, Ice, Lily_Pad, Flower_Pot_Block, Nether_Brick_Fence,
                    Campfire, EndStone_Fence, EndStone_Slab>(block.ItemId());
}

void Freezing::CoveringBySnow(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) {
  if (position.y >= HIGHEST_SNOW || position.y != chunk.GetHeight(position.x, position.z)) return;
  const Vector3i up = position + Vector3i::Up;
  if (chunk.GetLightData(up).BlockLight() <= CoveringBySnowLightLevel)
    Write(evolved, chunk, up, BlockDatas::AirBlock, SnowOf(1));
}

void Freezing::EvolveSnowLayer(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position, BlockData block) {
  if (position.y != chunk.GetHeight(position.x, position.z) + 1) return;
  const int layers = block.AdditionalData();
  if (layers >= TRODDEN_SNOW && IsTrodden(chunk, position)) return;
  // Deep snow would lead a herd over its fence.
  if (layers >= WADED_SNOW &&
      WildLand::IsNearBuildings(*Container.World(), chunk.WorldPos().Dimension, WorldPos(chunk, position)))
    return;
  Write(evolved, chunk, position, block, SnowOf(std::min(layers + 1, FULL_SNOW)));
}

bool Freezing::IsTrodden(const Chunk& chunk, Vector3i position) const {
  const Vector3i place = WorldPos(chunk, position);
  const auto isHere = [&](const Entity* entity) {
    constexpr float REACH = 1;  // from its middle to that of a cell in which a part of it lies
    const Engine::Vec3 way = entity->Position() - ToV3(place);
    const int above = entity->VoxelPosition().y - place.y;  // feet on half-high snow may count as in the cell above it
    return std::abs(way.x) < REACH && std::abs(way.z) < REACH && (above == 0 || above == 1);
  };
  return std::ranges::any_of(chunk.Entities, isHere) || std::ranges::any_of(PlayerBodies(Container), isHere);
}

void Freezing::FreezingWater(EvolvedBlocks& evolved, Chunk& chunk, Vector3i position) {
  const DimensionType dimension = chunk.WorldPos().Dimension;
  const Vector3i place = WorldPos(chunk, position);
  const auto around = Container.World()->GetBlocksAroundCurrent(dimension, place);
  const bool isShore = std::ranges::any_of(
      around, [](const BlockDataPosition& side) { return side.Chunk && side.BlockData().Block().IsCollider(); });
  if (!isShore || GetMaxAdjacentLight(chunk, position) > MeltingLightLevel) return;
  Write(evolved, chunk, position, chunk.GetBlock(position), BlockDatas::IceBlock);
  const Vector3i up = position + Vector3i::Up;
  if (const BlockData lily = chunk.GetBlock(up); lily.ItemId() == ItemId::Lily_Pad) {
    Write(evolved, chunk, up, lily, BlockDatas::AirBlock);
    After.Add([&container = Container, dimension, above = place + Vector3i::Up] {
      if (container.DropManager())
        container.DropManager()->DropItem(dimension, above, ItemSet::GetItemClone(ItemId::Lily_Pad, 0));
    });
  }
}

}  // namespace Qel::Quarvo
