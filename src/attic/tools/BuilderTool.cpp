/*
 * Copies a three-dimensional array of blocks into the middle of a column, and offers static
 * helpers that level the ground and lay fences and paths. A building goes from
 * ProccessBuilingBlocks through ProccessBuildings to RegisterAndSet, block by block, and its
 * outcome leaves through BuildFinished. Blocks with contents are registered with the tile entity
 * manager after they are written. Fences keep their links in a mask, so placing one also rewrites
 * the fences beside it.
 */
#include "attic/tools/BuilderTool.h"

#include <algorithm>
#include <stdexcept>
#include <string>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "core/DebugQel.h"
#include "helpers/values/DirectionExtension.h"
#include "mechanics/fixtures/Bed.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"

namespace Qel::Quarvo {

using KitloCore::Direction;

namespace {

constexpr int SIZE = 16;  // blocks along each side of a column

void Write(Chunk& chunk, Vector3i place, BlockData block) { chunk.SetBlock(place, block, false); }

}  // namespace

void BuilderTool::ProccessBuilingBlocks(const Building& data, Chunk* chunk, int height,
                                        std::function<void(BuildResult)> onComplete) {
  // Stored before the checks, because BuildFinished reports their failures through it, too.
  _buildFinished = std::move(onComplete);
  if (!chunk) return BuildFinished(BuildResult::GivenChunkIsNull);
  // Only the first row's depth is measured. A longer row further on fails in RegisterAndSet and
  // ends as ExeptionFromBuild, with the blocks written until then left in place.
  const bool isSound = !data.empty() && !data[0].empty() && data.size() <= SIZE && data[0][0].size() <= SIZE;
  if (!isSound) return BuildFinished(BuildResult::GivenDataIsNull);
  ProccessBuildings(data, *chunk, {SIZE / 2, height, SIZE / 2});
}

void BuilderTool::BuildFinished(BuildResult result) {
  // Emptied before the call, so onComplete can start the next building with a callback of its own.
  if (const auto onComplete = std::exchange(_buildFinished, nullptr)) onComplete(result);
  OnBuildFinished.Raise(result);
}

void BuilderTool::ProccessBuildings(const Building& data, Chunk& chunk, Vector3i start) {
  const int width = int(data.size());
  try {
    for (int x = 0; x < width; ++x)
      for (int y = 0; y < int(data[size_t(x)].size()); ++y) {
        const std::vector<BlockData>& row = data[size_t(x)][size_t(y)];
        const int depth = int(row.size());
        // Each row is centred by its own length: around 8, 5 blocks fill 6 to 10 and 16 fill 0 to
        // 15.
        for (int z = 0; z < depth; ++z)
          RegisterAndSet(chunk, start + Vector3i(x - width / 2, y, z - depth / 2), row[size_t(z)]);
      }
  } catch (const std::exception& error) {
    Core::DebugQel::LogWarning(std::string("A prepared building was not finished: ") + error.what());
    return BuildFinished(BuildResult::ExeptionFromBuild);
  }
  BuildFinished(BuildResult::SuccessfulyBuilded);
}

void BuilderTool::RegisterAndSet(Chunk& chunk, Vector3i place, BlockData block) {
  using enum KitloCore::ItemId;
  if (!Chunk::IsInRange(place)) throw std::out_of_range("it is larger than its column");
  const ItemId id = block.ItemId(), old = chunk.GetBlock(place).ItemId();
  // An equal id ends here before the registration as well, so a chest that is already there is not
  // registered again.
  if (id == old || (id == Air && old == Leaves)) return;  // leaves stay where the building has air
  Write(chunk, place, block);
  const Vector3i worldPos = place + chunk.WorldPos().Pos;
  // A bed or door is two blocks but one entry. The bed is registered with whichever half is
  // written second, the door with its lower half.
  const bool isWhole = id == Bed          ? TryToSetBed(chunk, place, block)
                       : Is::DoorType(id) ? !(block.DecorId() & 1)  // only the lower half has contents
                                          : true;
  const bool hasName = Is::OneOf<Monster_Spawner, Enchantment_Table, Chest, Furnace, Anvil, Crafting_Table, Dropper,
                                 Dispenser, Brewing_stand, Hopper, Torch>(id);
  if (!isWhole || !(hasName || id == Bed || Is::DoorType(id))) return;
  _container.TileEntityManager()->RegisterTileEntity(
      chunk.WorldPos().Dimension, id, worldPos,
      hasName ? _container.LocalizationController()->GetDescription(id, block.DecorId()) : std::string());
}

bool BuilderTool::TryToSetBed(const Chunk& chunk, Vector3i place, BlockData half) {
  if (half.DecorId() > 1) return false;
  Vector3i head = place, foot = place;
  BedManager::CorrectPosition(half, head, foot);
  // If one of the two still equals place, the subtraction leaves the other: head (8, 5, 8) as
  // place and foot (8, 5, 9) give (8, 5, 9).
  const Vector3i beside = head + foot - place;
  if (!Chunk::IsInRange(beside)) return false;
  const BlockData other = chunk.GetBlock(beside);
  return other.ItemId() == ItemId::Bed && other.DecorId() != half.DecorId() &&
         other.FaceDirection() == half.FaceDirection();
}

// With startHeight 64 and endHeight 80, layers 62 to 64 get ground wherever a block has no
// collider, and 65 to 79 become air.
void BuilderTool::AlignArea(Chunk& chunk, int startHeight, int endHeight, BlockData groundBlock) {
  for (int x = 0; x < SIZE; ++x)
    for (int z = 0; z < SIZE; ++z)
      for (int y = std::max(startHeight - 2, 0); y < std::min(endHeight, Chunk::SIZE_Y); ++y) {
        const BlockData block = chunk.GetBlock({x, y, z});
        if (y > startHeight) {
          if (block.ItemId() != ItemId::Air) Write(chunk, {x, y, z}, BlockDatas::AirBlock);
        } else if (!block.Block().IsCollider()) {
          Write(chunk, {x, y, z}, groundBlock);
        }
      }
}

void BuilderTool::BuildFence(Chunk& chunk, int y, int minX, int minZ, int maxX, int maxZ, bool withGates) {
  // Counted from 0, not from the minimum: an end of 16 gives places 7 and 8. Ends up to 3 have no
  // middle, so a strip along x with maxZ 1 gets its gates by x alone.
  const auto isMiddle = [](int at, int end) { return end > 3 && (at == end / 2 - 1 || at == end / 2); };
  // The rectangle is filled, not just outlined, and its maximum is left out.
  for (int x = minX; x < maxX; ++x)
    for (int z = minZ; z < maxZ; ++z) {
      const Vector3i place(x, y, z);
      if (!Chunk::IsInRange(place)) continue;
      const BlockData old = chunk.GetBlock(place);
      if (old.Block().IsCollider() || old.ItemId() == ItemId::Void) continue;
      const bool isGate = withGates && (isMiddle(x, maxX) || isMiddle(z, maxZ));
      uint8_t mask = 0;
      Direction face = Direction::South;
      // Both calls look at the neighbours already standing and link them back. In a row, the first
      // fence starts without links and gets one when the second is placed.
      if (isGate)
        face = GetGateDirection(chunk, place, mask);
      else
        mask = GetFenceAdditionalData(chunk, place, false);
      Write(chunk, place,
            BlockData(isGate ? ItemId::Oak_fence_gate : ItemId::Oak_Fence, 0)
                .WithFace(face)
                .WithOverlay(face)
                .WithAdditional(mask));
    }
}

uint8_t BuilderTool::GetFenceAdditionalData(Chunk& chunk, Vector3i place, bool additionalInteracts) {
  int mask = 0;
  for (Direction side : All4) {
    const Vector3i next = place + ToV3i(side);
    // Fences in the next column are out of range and stay unlinked.
    if (!Chunk::IsInRange(next) || !FenceIsNearFence(chunk.GetBlock(next).ItemId())) continue;
    if (additionalInteracts && !FenceCanInteractWith(chunk.GetBlock(next))) continue;
    mask = BlockHelper::AddDirectionToByte(mask, side);
    UpdateNeighbor(chunk, next, Anti(side));
  }
  return uint8_t(mask);
}

// A gate leads through the fence in which it stands. Without a fence it faces South.
Direction BuilderTool::GetGateDirection(Chunk& chunk, Vector3i place, uint8_t& additionalData) {
  int mask = 0;
  Direction face = Direction::South;
  for (Direction side : All4) {
    const Vector3i next = place + ToV3i(side);
    if (!Chunk::IsInRange(next)) continue;
    const ItemId id = chunk.GetBlock(next).ItemId();
    if (!FenceIsNearFence(id) || Is::NetherFence(id)) continue;
    mask = BlockHelper::AddDirectionToByte(mask, side);
    // With fences on several sides, the last one in All4 decides.
    face = BlockHelper::GetPlus90Direction(side);
    UpdateNeighbor(chunk, next, Anti(side));
  }
  additionalData = uint8_t(mask);
  return face;
}

void BuilderTool::UpdateNeighbor(Chunk& chunk, Vector3i neighbor, Direction back) {
  const BlockData block = chunk.GetBlock(neighbor);
  if (!Is::FenceWall(block.ItemId())) return;  // gates do not change
  // Starts from the links the fence already has; an empty mask would cut its other sides.
  const int mask = BlockHelper::AddDirectionToByte(block.AdditionalData(), back);
  Write(chunk, neighbor, BlockData(block.ItemId(), block.DecorId()).WithAdditional(uint8_t(mask)));
}

bool BuilderTool::FenceIsNearFence(ItemId id) { return Is::FenceWall(id) || id == ItemId::Oak_fence_gate; }

bool BuilderTool::FenceCanInteractWith(BlockData block) {
  using enum KitloCore::ItemId;
  const ItemId id = block.ItemId();
  // Stairs, slabs and the listed blocks are refused by id, whatever their collider and
  // transparency say.
  return block.Block().IsCollider() && !block.Block().IsTransparent() && !Is::Stairs(id) && !Is::Slab(id) &&
         !Is::OneOf<Pumpkin, Melon_block, Chest, Bed, Cactus, Crafting_Table, Furnace, Burning_Furnace>(id);
}

void BuilderTool::BuildWay(Chunk& chunk, Vector3i start, Direction dir, int width, BlockData wayBlock) {
  constexpr int HALF = SIZE / 2;
  if (start.x < 0 || start.x >= SIZE || start.z < 0 || start.z >= SIZE) return;
  struct Range {
    int From, To;
  };
  const auto across = [&](int at) {
    return at == 0 ? Range{0, std::clamp(width, 0, HALF)} : Range{at, std::min(at + width, SIZE)};
  };
  const auto back = [&](int at) { return Range{0, std::clamp(at + width, 0, HALF)}; };
  // Along dir the range reaches the border, across it is up to width wide. From (7, y, 8) with
  // width 2, North covers x 7 to 8 and z 8 to 15, South z 0 to 7.
  Range x = across(start.x), z = across(start.z);
  if (dir == Direction::South) z = back(start.z);
  if (dir == Direction::North) z = {start.z, SIZE};
  if (dir == Direction::East) x = {start.x, SIZE};
  if (dir == Direction::West) x = back(start.x);
  for (int i = x.From; i < x.To; ++i)
    for (int k = z.From; k < z.To; ++k)
      if (chunk.GetBlock({i, start.y, k}).ItemId() != wayBlock.ItemId()) Write(chunk, {i, start.y, k}, wayBlock);
}

}  // namespace Qel::Quarvo
