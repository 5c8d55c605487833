/*
 * Writes blocks straight into the cells of one chunk, and registers a tile entity for blocks that
 * have contents. A building goes through cell by cell and ends at the first one outside of the
 * column, with the outcome passed to the callback. The helpers for ground, fences and ways keep no
 * state between calls. Fences read what already stands in the chunk, so a row joins itself as it
 * is laid: each new piece links to its earlier neighbours and makes those fences reach back.
 */
#include "building/shapes/BuilderTool.h"

#include <algorithm>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "helpers/values/DirectionExtension.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"

namespace Qel::Quarvo {

using KitloCore::Direction;

namespace {

constexpr int SIZE = 16;  // of a column

void Write(Chunk& chunk, Vector3i place, BlockData block) { chunk.SetBlock(place, block, false); }

// The sides on which fences and gates stand. Those fences reach back.
int Connect(Chunk& chunk, Vector3i place, bool isGate, Direction& last) {
  // `last` changes only if a neighbour is found, and then holds the last one in the order of All4.
  // With a fence to the East, the mask gets East and that fence gets West. Gates count as
  // neighbours but are not rewritten, and a gate ignores nether fences.
  int mask = 0;
  for (Direction side : All4) {
    const Vector3i next = place + ToV3i(side);
    // A neighbour in the next column cannot be read through this chunk, so fences do not join
    // across the border here.
    if (!Chunk::IsInRange(next)) continue;
    const BlockData block = chunk.GetBlock(next);
    const ItemId id = block.ItemId();
    const bool isFence = Is::FenceWall(id) && !(isGate && Is::NetherFence(id));
    if (!isFence && id != ItemId::Oak_fence_gate) continue;
    mask = BlockHelper::AddDirectionToByte(mask, side);
    last = side;
    if (!isFence) continue;
    const int back = BlockHelper::AddDirectionToByte(block.AdditionalData(), Anti(side));
    Write(chunk, next, BlockData(id, block.DecorId()).WithAdditional(uint8_t(back)));
  }
  return mask;
}

}  // namespace

void BuilderTool::ProccessBuilingBlocks(const Building& data, Chunk* chunk, int height,
                                        const std::function<void(BuildResult)>& onComplete) {
  const auto finish = [&](BuildResult result) {
    if (onComplete) onComplete(result);
  };
  if (!chunk) return finish(BuildResult::GivenChunkIsNull);
  // Only the first row's depth is tested. A longer row elsewhere is caught by the range test of
  // its cells.
  if (data.empty() || data[0].empty() || data.size() > SIZE || data[0][0].size() > SIZE)
    return finish(BuildResult::GivenDataIsNull);
  const Vector3i start(SIZE / 2, height, SIZE / 2);
  for (int x = 0; x < int(data.size()); ++x)
    for (int y = 0; y < int(data[size_t(x)].size()); ++y) {
      const std::vector<BlockData>& row = data[size_t(x)][size_t(y)];
      for (int z = 0; z < int(row.size()); ++z) {
        // Centres the building: 5 wide starts at 8 - 2 = 6 and ends at 10, and 16 wide fills 0 to
        // 15. The depth is centred row by row.
        const Vector3i place = start + Vector3i(x - int(data.size()) / 2, y, z - int(row.size()) / 2);
        if (!RegisterAndSet(*chunk, place, row[size_t(z)])) return finish(BuildResult::ExeptionFromBuild);
      }
    }
  finish(BuildResult::SuccessfulyBuilded);
}

// False: it lies outside of the column.
bool BuilderTool::RegisterAndSet(Chunk& chunk, Vector3i place, BlockData block) {
  using enum KitloCore::ItemId;
  if (!Chunk::IsInRange(place)) return false;
  const ItemId id = block.ItemId(), old = chunk.GetBlock(place).ItemId();
  // A block that has the same id already stays, so its contents are not registered twice.
  if (id == old || (id == Air && old == Leaves)) return true;  // no hole in a tree
  Write(chunk, place, block);
  // Doors and beds take two cells but get one entry: the door half with an even variant, and the
  // bed half with variant 1.
  const bool isSecondHalf = (Is::DoorType(id) && block.DecorId() & 1) || (id == Bed && block.DecorId() != 1);
  const bool hasContents =
      Is::DoorType(id) || Is::OneOf<Bed, Monster_Spawner, Enchantment_Table, Chest, Furnace, Anvil, Crafting_Table,
                                    Dropper, Dispenser, Brewing_stand, Hopper, Torch>(id);
  if (!hasContents || isSecondHalf || !_container.TileEntityManager()) return true;
  // Doors and beds are registered with an empty name, the others with their localized description.
  const bool hasName = !Is::DoorType(id) && id != Bed && _container.LocalizationController();
  _container.TileEntityManager()->RegisterTileEntity(
      chunk.WorldPos().Dimension, id, place + chunk.WorldPos().Pos,
      hasName ? _container.LocalizationController()->GetDescription(id, block.DecorId()) : std::string());
  return true;
}

// With heights 10 and 20, layers 8 to 10 are filled where there is no collider, and 11 to 19 are
// emptied. Both ends are cut to the height of the world.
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

// The upper bounds are exclusive and every cell between them is visited, so one side of a yard is
// a range one cell wide.
void BuilderTool::BuildFence(Chunk& chunk, int y, int minX, int minZ, int maxX, int maxZ, bool withGates) {
  // With an end of 16 the cells 7 and 8 become gates. Ends up to 3 have no gate.
  const auto isMiddle = [](int at, int end) { return end > 3 && (at == end / 2 - 1 || at == end / 2); };
  for (int x = minX; x < maxX; ++x)
    for (int z = minZ; z < maxZ; ++z) {
      const Vector3i place(x, y, z);
      if (!Chunk::IsInRange(place)) continue;
      const BlockData old = chunk.GetBlock(place);
      if (old.Block().IsCollider() || old.ItemId() == ItemId::Void) continue;
      const bool isGate = withGates && (isMiddle(x, maxX) || isMiddle(z, maxZ));
      Direction last = Direction::West;  // a gate that stands alone faces South
      const auto mask = uint8_t(Connect(chunk, place, isGate, last));
      // A gate is turned by 90 degrees from the side of its last found neighbour.
      const Direction face = isGate && mask ? BlockHelper::GetPlus90Direction(last) : Direction::South;
      Write(chunk, place,
            BlockData(isGate ? ItemId::Oak_fence_gate : ItemId::Oak_Fence, 0)
                .WithFace(face)
                .WithOverlay(face)
                .WithAdditional(mask));
    }
}

// From the start the way runs to the border that `dir` names, `width` cells across. East from x
// 10, z 7 with width 2 covers x 10 to 15 and z 7 to 8. South and West count from 0 up to start
// plus width, but not beyond the middle: West from x 6 with width 2 covers x 0 to 7. A start
// outside of the column does nothing.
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
