/*
 * Answers questions about a plan's price, size and order, turns it by quarter turns, and captures
 * it from the world. ToWorld is the one mapping from plan cells to world cells:
 * CalcEntityTransformData lays blocks out with it and Take reads them through it, so both must
 * keep agreeing on it. RotateBlock turns what a block stores about its own sides; Take applies it
 * with the opposite turn, so that stored plans are unturned. Items is walked by y, then x, then z
 * throughout, and the index arithmetic depends on that order.
 */
#include "blueprints/model/Blueprint.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "blueprints/files/BlueprintSerializationExtentions.h"
#include "blueprints/model/BlueprintWorldExtention.h"
#include "blueprints/model/RichItemId.h"
#include "building/kinds/BlockPiston.h"
#include "building/kinds/BlockRail.h"
#include "core/DebugQel.h"
#include "helpers/paths/PathHelper.h"
#include "kitlo/Guid.h"
#include "mechanics/fixtures/Bed.h"
#include "mechanics/fixtures/Door.h"
#include "native/BlockDatas.h"
#include "native/places/Sketch.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/IUnlockProgress.h"
#include "world/BlockHelper.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using KitloCore::Direction;
Blueprint::Blueprint() : LocalId(KitloCore::Guid::NewGuid().ToString()), SharedInfo(SharedBlueprintInfo()) {}

Blueprint::Blueprint(std::vector<BlockData> items, std::vector<uint8_t> additionalData, Vector3i size) : Blueprint() {
  Size = size;
  Items = std::move(items);
  AdditionalData = std::move(additionalData);
}

// Returns a reference to one of two members, so it holds only while the plan lives and its name is
// not set anew.
const std::string& Blueprint::Name() const {
  return SharedInfo.IsShared() && PathHelper::GetPureName(_name).empty() ? SharedInfo.Name : _name;
}

// The plan's own flags decide first, then the purse. Without a purse that step is skipped, but
// without a progress controller the plan counts as not unlocked and must be bought.
bool Blueprint::NeedToBuy(const IServiceLocator& container) const {
  if (SharedInfo.IsFree() || IsBought || AllowedToBuild) return false;
  if (const CoinsController* purse = container.CoinsController(); purse && purse->IsBlueprintBought(Uid()))
    return false;
  const IProgressController* progress = container.BlueprintsProgressController();
  return !progress || !progress->CheckProgress(SharedInfo);
}

int32_t Blueprint::GetSolidBlocksCount() const {
  // Plans whose blocks are not loaded can only report the stored count.
  if (Items.empty()) return CachedBlocksCount;
  return int32_t(std::ranges::count_if(Items, [](BlockData block) { return block.ItemId() != ItemId::Air; }));
}

std::vector<BlockData> Blueprint::BaseBlocks() const {
  const size_t area = size_t(Size.x) * size_t(Size.z);
  std::vector<BlockData> blocks(area, BlockDatas::AirBlock);
  // The remainder drops the layer and leaves z + Size.z * x. Layers come from the bottom up, so a
  // higher solid block overwrites a lower one, while air never does.
  for (size_t i = 0; i < Items.size(); ++i)
    if (Items[i].ItemId() != ItemId::Air) blocks[i % area] = Items[i];
  return blocks;
}

Vector2i Blueprint::BasementCenter() const {
  Vector2i least(Size.x, Size.z), most;
  const std::vector<BlockData> base = BaseBlocks();
  for (int i = 0; i < int(base.size()); ++i) {
    if (base[size_t(i)].ItemId() == ItemId::Air) continue;
    const int x = i / Size.z, z = i % Size.z;
    least = {std::min(least.x, x), std::min(least.z, z)};
    most = {std::max(most.x, x), std::max(most.z, z)};
  }
  // Halves go to the even number under the default rounding mode: columns 0 to 3 give 1.5 and thus
  // 2, and columns 1 to 4 give 2.5 and also 2.
  return {int(std::nearbyint(float(least.x + most.x) * 0.5f)), int(std::nearbyint(float(least.z + most.z) * 0.5f))};
}

Blueprint Blueprint::Copy() const { return BlueprintSerializationExtentions::Clone(*this); }

void Blueprint::StoreRawSerializationData(std::shared_ptr<RawSerializationData> data) {
  if (_rawSerializationData) Core::DebugQel::LogDebugError("Already have RawSerializationData stored. Disposing it.");
  if (!data) Core::DebugQel::LogDebugError("data == null");
  _rawSerializationData = std::move(data);
}
std::shared_ptr<RawSerializationData> Blueprint::RetiveRawSerializationData() {
  // Hands the bytes over and forgets them, so a second call gets null.
  return std::exchange(_rawSerializationData, nullptr);
}

bool Blueprint::CheckIfLessThen(const Blueprint& other) const {
  if (!SharedInfo.IsShared() || !other.SharedInfo.IsShared()) return false;
  if (SharedInfo.IsDownloaded != other.SharedInfo.IsDownloaded) return other.SharedInfo.IsDownloaded;
  // The operands are swapped, so the greater category comes first.
  const int order = other.SharedInfo.Category.compare(SharedInfo.Category);
  return order != 0 ? order < 0 : other.SharedInfo.CategorySortingIndex <= SharedInfo.CategorySortingIndex;
}

// --- Turning

Vector3i Blueprint::ToWorld(Vector3i pos, Rotation dir, int x, int y, int z) {
  // A turned plan extends from `pos` towards negative x or z: with Degree90 the cell 2, 0, 1 lands
  // at `pos` + (1, 0, -2). So `pos` is the lowest corner only without a turn.
  switch (dir) {
    case Rotation::Degree90:
      return pos + Vector3i(z, y, -x);
    case Rotation::Degree180:
      return pos + Vector3i(-x, y, -z);
    case Rotation::Degree270:
      return pos + Vector3i(-z, y, x);
    default:
      return pos + Vector3i(x, y, z);
  }
}

void Blueprint::RotateBlock(BlockData& block, Rotation dir) {
  using enum KitloCore::ItemId;
  const int turns = int(dir) & 3;
  const ItemId id = block.ItemId();
  if (turns == 0) return;
  if (IsRail(id)) {
    block = BlockRail::Rotate(block, BlockRail::Turn(turns));
    return;
  }
  if (BlockHelper::IsSlope(block) || Is::OneOf<Redstone, Tripwire, Lever>(id)) {
    block = Native::Turned(block, turns, true);
    return;
  }
  // Relies on the four horizontal directions having the values 0 to 3, where a clockwise turn
  // counts down: 0 becomes 3. Up, down and other values stay as they are.
  const auto turn = [&](Direction from) { return from <= Direction::West ? Direction((int(from) - turns) & 3) : from; };
  block.SetFaceDirection(turn(block.FaceDirection()));
  block.SetOverlayDirection(turn(block.OverlayDirection()));
  if (Is::Liquid(id)) {  // turns the four bits that tell to which sides it flows
    const int ways = block.AdditionalData();
    // Rotates the four bits to the right, against the direction used for fences below: with one
    // turn, 0001 becomes 1000.
    block.SetAdditionalData(uint8_t((ways >> turns | ways << (4 - turns)) & 15));
    return;
  }
  const BlockType shape = block.Block().BlockType();
  // The sides to which these blocks are joined, or which they face.
  if (shape == BlockType::Fence || shape == BlockType::GlassPlane || Is::Sign(id) || id == Item_Frame) {
    // Rotates the four bits to the left; the bit pushed out at the top returns at the bottom. With
    // one turn, 1000 becomes 10000 and then 0001.
    const int sides = block.AdditionalData() << turns;
    block.SetAdditionalData(uint8_t((sides | sides >> 4) & 15));
  }
}

Blueprint::Placement Blueprint::CalcEntityTransformData(Vector3i pos, Rotation dir, bool rotateIndividualBlocks,
                                                        bool skipBlocks) const {
  // The cell diagonally opposite to cell 0, 0, 0; the smaller coordinates of the two give the
  // lowest corner. A plan 3 wide in x and 2 in z, turned by Degree90 at x 10, z 20, has its
  // opposite cell at 11, 18. Its box thus starts at 10, 18 and measures 2 by 3.
  const Vector3i corner = ToWorld(pos, dir, Size.x - 1, 0, Size.z - 1);
  const bool isAcross = int(dir) & 1;
  Placement placed{.EntityPos = {std::min(pos.x, corner.x), pos.y, std::min(pos.z, corner.z)},
                   .EntitySize = isAcross ? Vector3i(Size.z, Size.y, Size.x) : Size};
  if (skipBlocks) return placed;
  if (dir == Rotation::Degree0) {
    placed.Blocks = Items;
    return placed;
  }
  placed.Blocks.resize(Items.size());
  const BlockData* from = Items.data();
  // `from` advances by one per cell, so the loops must nest in the order of Items. The check for
  // empty Items keeps it from reading blocks that are not loaded.
  for (int y = 0; y < Size.y && !Items.empty(); ++y)
    for (int x = 0; x < Size.x; ++x)
      for (int z = 0; z < Size.z; ++z, ++from) {
        const Vector3i at = ToWorld(pos, dir, x, y, z) - placed.EntityPos;
        // Same index formula as in IndexOf, but with the turned size. In the example above, cell
        // 0, 0, 0 lies at 0, 0, 2 in the box and gets index 2.
        BlockData& to = placed.Blocks[size_t(at.z + placed.EntitySize.z * (at.x + placed.EntitySize.x * at.y))];
        to = *from;
        if (rotateIndividualBlocks) RotateBlock(to, dir);
      }
  return placed;
}

// --- Capturing

namespace {

// Null: the block has no other half.
BlueprintWorldExtention::CorrectPositionDelegate OtherHalfOf(ItemId id) {
  using enum KitloCore::ItemId;
  // The piston cases replace the first position by that of the piston's body, computed from the
  // block's own data.
  switch (id) {
    case Bed:
      return &BedManager::CorrectPosition;
    case Wooden_door:
    case Iron_Door:
      return &DoorManager::CorrectData;
    case Piston_Head:
      return [](BlockData head, Vector3i& first, Vector3i&) {
        first = BlockPistonHead::GetPistonBodyPosition(head, first);
      };
    case Piston_Extension:
      return [](BlockData body, Vector3i& first, Vector3i&) {
        first = BlockPistonExtended::GetPistonBodyPosition(body, first);
      };
    default:
      return nullptr;
  }
}

}  // namespace

// `start` is the place of cell 0, 0, 0, not the lowest corner, and `size` is measured along the
// plan's axes. Replaces size and blocks but leaves name, ids and catalogue data alone.
void Blueprint::Take(const IWorld& world, DimensionType dimension, Vector3i start, Vector3i size, Rotation dir) {
  using enum KitloCore::ItemId;
  Size = size;
  AdditionalData.clear();
  Items.clear();
  Items.reserve(size_t(size.x) * size_t(size.y) * size_t(size.z));
  for (int y = 0; y < size.y; ++y)
    for (int x = 0; x < size.x; ++x)
      for (int z = 0; z < size.z; ++z) {
        BlockData block = world.GetBlock(dimension, ToWorld(start, dir, x, y, z));
        // Must come before the search for the other half below, which works with plan cells and so
        // needs the block's sides in the plan's axes. For Degree90 this makes three more turns,
        // four in all.
        RotateBlock(block, Back(dir));
        const ItemId id = block.ItemId();
        if (const auto correctPosition = OtherHalfOf(id)) {
          BlueprintWorldExtention::ZeroIfOutOfBounds(size, {x, y, z}, block, correctPosition);
        } else if (Is::OneOf<Air, Void, Portal, Furniture>(id)) {  // ghosts of other plans are read as air
          block = BlockDatas::AirBlock;
        } else if (Is::OneOf<Burning_Furnace, Redstone_Repeater_active, Active_Redstone_Lamp, Redstone_Comparator>(
                       id)) {
          CorrectBlockData(block);
        }
        Items.push_back(block);
      }
}

}  // namespace Qel::Quarvo
