// Where one cell of a liquid goes: down, towards the nearest drop, to all sides, or away.
#include <algorithm>
#include <bit>

#include "building/kinds/BlockSponge.h"
#include "simulation/liquids/BaseLiquid.h"
#include "world/BlockHelper.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo {

namespace {

constexpr LiquidDirection SIDE_DIRECTIONS[] = {LiquidDirection::West, LiquidDirection::East, LiquidDirection::North,
                                               LiquidDirection::South};
constexpr Vector3i SIDE_STEPS[] = {Vector3i::Left, Vector3i::Right, Vector3i::Forward, Vector3i::Back};

}  // namespace

bool BaseLiquid::SoaksUp(BlockData block) const { return IsWater() && BlockHelper::IsDrySponge(block); }

bool BaseLiquid::CanSpread(BlockData neighbour) const {
  return SoaksUp(neighbour) || !IsCollider(neighbour) || Liquids::IsSoft(neighbour.ItemId());
}

// --- Spreading to the sides

bool BaseLiquid::IsFlowToBlock(BlockData neighbour, int newDepth) const {
  if (SoaksUp(neighbour)) return true;
  if (IsCollider(neighbour)) return false;
  if (!IsCorrectLiquid(neighbour)) return true;
  const int depth = DepthOf(neighbour);
  return depth > newDepth || (IsWater() && newDepth == 1 && depth == 1);  // a source keeps refreshing its neighbours
}

void BaseLiquid::SpreadHorizontally(const Liquid& liquid, const BlockDataPosition& place, const Sides& sides) {
  const int depth = liquid.Depth + 1;
  uint32_t open = 0;
  for (int side = 0; side < 4; ++side) {
    const BlockData block = sides[size_t(side)];
    if (IsFlowToBlock(block, depth) && (depth < _kind.MaxDepth || SoaksUp(block))) open |= 1u << side;
  }
  if (!open) return;
  const uint32_t toDrop = GetWaterDirections(place);
  if (toDrop) open &= toDrop;
  for (; open; open &= open - 1) {
    const int side = std::countr_zero(open);
    const BlockDataPosition next = place.Shift(SIDE_STEPS[side]);
    SoaksUp(sides[size_t(side)]) ? SpongeDryWater(next) : AddNewLiquid(next, depth, SIDE_DIRECTIONS[side]);
  }
}

// A bit for each side by which one of the nearest drops is reached first; none when there is no drop in sight.
// The search is a wave from each of the four sides; a cell belongs to the wave that comes first.
uint32_t BaseLiquid::GetWaterDirections(const BlockDataPosition& start) const {
  using Square = unsigned __int128;  // a bit for each cell around, row by row
  constexpr int REACH = 5, ROW = 2 * REACH + 1, MIDDLE = REACH * ROW + REACH;
  constexpr int ORDER[] = {0, 2, 1, 3};  // West, North, East, South
  const auto bit = [](Vector3i step) { return Square(1) << (MIDDLE + step.x * ROW + step.z); };
  const auto lowest = [](Square cells) {
    const uint64_t low = uint64_t(cells);
    return low ? std::countr_zero(low) : 64 + std::countr_zero(uint64_t(cells >> 64));
  };

  const Liquids::Surroundings around(*start.Chunk, start.InChunkPos);
  Square seen = bit({}), waves[4];
  for (int side = 0; side < 4; ++side) seen |= waves[side] = bit(SIDE_STEPS[side]);
  uint32_t found = 0;
  for (int distance = 1; distance < _kind.Sight && !found; ++distance)
    for (int side : ORDER) {
      Square open = 0;
      for (Square rest = waves[side]; rest; rest &= rest - 1) {
        const int cell = lowest(rest);
        const Vector3i step{cell / ROW - REACH, 0, cell % ROW - REACH};
        if (IsObstacle(around, start, step)) continue;
        if (!IsObstacle(around, start, step + Vector3i::Down)) {
          found |= 1u << side;
          break;
        }
        open |= Square(1) << cell;
      }
      waves[side] = (open << 1 | open >> 1 | open << ROW | open >> ROW) & ~seen;
      seen |= waves[side];
    }
  return found;
}

// Whether a cell stops the search for a drop. Sources do, too: nothing runs into them.
bool BaseLiquid::IsObstacle(const Liquids::Surroundings& around, const BlockDataPosition& start, Vector3i step) const {
  using enum KitloCore::ItemId;
  using Native::BlockTraits;
  if (start.InChunkPos.y + step.y < 0) return true;
  const BlockData block = around.At(step);
  const BlockTraits& traits = around.TraitsOf(block);
  if (traits.Has(BlockTraits::Collider | BlockTraits::Cube)) return true;
  const ItemId id = block.ItemId();
  if (Is::Liquid(id) && (id == Flowing_Water ? Liquids::WaterDepth(block) : Liquids::LavaDepth(block)) == 0)
    return true;
  if (Is::GasOrLiquid(id) && around.TraitsOf(around.At(step + Vector3i::Down)).Has(BlockTraits::Cube)) return false;
  if (Is::OneOf<Flower_Pot_Block, Redstone_Repeater_inactive, Redstone_Repeater_active, Redstone_Comparator>(id))
    return false;
  bool isClosed = false;  // doors, gates, and what is above a fence
  const VoxelPtr ptr(start.Chunk->World(), start.Chunk->WorldPos().Dimension, start.WorldPos + step);
  return BlockHelper::IsCustomCollider(ptr, block, isClosed) ? isClosed : traits.Has(BlockTraits::Collider);
}

void BaseLiquid::AddNewLiquid(const BlockDataPosition& place, int depth, LiquidDirection direction) {
  if (!place.Chunk) return;
  const BlockData block = place.BlockData();
  const Registered registered = AddCollectionItem(_next, place, depth, direction);
  if (!registered.Success || IsSource(block)) return;
  const bool isAsStrong = IsCorrectLiquid(block) && DepthOf(block) <= registered.Depth;
  if (isAsStrong && block.AdditionalData() == uint8_t(registered.Direction)) return;
  if (Quarvo::IsCollider(block) && !Liquids::IsSoft(block.ItemId())) return;
  Write(place, LiquidBlock(registered.Depth, registered.Direction));
}

// --- Drying up

bool BaseLiquid::IsSourceDriedUp(const Liquid& liquid, BlockData top, const Sides& sides) const {
  if (liquid.Depth == 0 || IsCorrectLiquid(top)) return false;
  return std::ranges::none_of(sides,
                              [&](BlockData side) { return IsCorrectLiquid(side) && DepthOf(side) < liquid.Depth; });
}

// A cell without a source gets thinner step by step, also when a neighbour has listed it already. But it may have
// become a spring since it was listed.
void BaseLiquid::DryUp(const Liquid& liquid, const BlockDataPosition& place) {
  if (IsSource(place.BlockData())) return AddNeighbourLiquids(_next, place);
  const int depth = liquid.Depth + 1;
  if (depth >= _kind.MaxDepth) {
    Write(place, BlockDatas::AirBlock);
  } else {
    const Registered registered = AddCollectionItem(_next, place, depth, liquid.Direction);
    Write(place, LiquidBlock(depth, registered.Success ? registered.Direction : liquid.Direction));
  }
  AddNeighbourLiquids(_next, place);
}

void BaseLiquid::SpongeDryWater(const BlockDataPosition& sponge) {
  if (!sponge.Chunk) return;
  EvolvedBlocks dried;
  if (BlockSponge::TryDryWater(dried, sponge)) {
    const BlockData wet(ItemId::Sponge, 1);
    IWorld::AddUpdatedBlock(dried, *sponge.Chunk, sponge.WorldPos, sponge.BlockData(), wet);
    sponge.SetBlock(wet, true, false);
  }
  sponge.Chunk->World().RaiseUpdatedBlockEvents(dried);
}

}  // namespace Qel::Quarvo
