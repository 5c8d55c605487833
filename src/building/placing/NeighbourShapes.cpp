/*
 * Works out the additional byte of fences, panes, stairs and tripwire from the blocks beside them.
 * Each builder computes the whole byte afresh, compares it with what the place holds, and calls
 * `Write` only on a difference; a gate is written without that comparison. `Write` stores the
 * block and records the change in the caller's batch. Fences and panes then set the matching bit
 * in their neighbours directly, while stairs and tripwire rebuild their neighbours with the
 * neighbour check off, which keeps an update from spreading on.
 */
#include "building/placing/NeighbourShapes.h"

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "helpers/values/DirectionExtension.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

// The chunk must be loaded. The caller reads `old` beforehand, because the place holds the new
// block once this has run.
void Write(const BlockDataPosition& place, BlockData old, BlockData block, EvolvedBlocks& updated) {
  place.Chunk->SetBlock(place.InChunkPos, block, true);
  IWorld::AddUpdatedBlock(updated, *place.Chunk, place.WorldPos, old, block);
}

int Bit(Direction side) { return BlockHelper::AddDirectionToByte(0, side); }

// True for the same direction and for its opposite.
bool IsAlong(Direction a, Direction b) { return Abs(a) == Abs(b); }

}  // namespace

// --- Fences and walls

FenceType FenceHelper::GetType(ItemId id) {
  if (Is::Fence(id)) return FenceType::Fence;
  if (Is::Wall(id)) return FenceType::Wall;
  return Is::NetherFence(id) ? FenceType::Nether : FenceType::None;
}

namespace {

// Whether a fence reaches out to the block on its `side`. Being of the same kind only lifts the
// ban on transparent blocks; the other exclusions still hold.
bool JoinsFence(BlockData neighbour, Direction side, bool isSameKind) {
  const Block& kind = neighbour.Block();
  const ItemId id = neighbour.ItemId();
  if (!kind.IsCollider()) return false;
  if (!isSameKind && kind.IsTransparent() && !Is::FanceAdhesive(id)) return false;
  if (Is::NotFanceAdhesive(id) || Is::OneOf<ItemId::Anvil, ItemId::Observer>(id)) return false;
  if (kind.BlockType() == Native::BlockType::Stairs || kind.SlabType() != KitloCore::SlabType::None) return false;
  // A gate that faces North joins fences to its East and West, but not those to its North and
  // South.
  return !Is::FenceGate(id) || !IsAlong(neighbour.FaceDirection(), side);  // a gate only joins fences in its own line
}

}  // namespace

// With neighbours to join on the West and South the mask is 1 + 8 = 9. It starts from 0, so sides
// whose neighbour is gone lose their bit, except towards chunks that are not loaded.
bool FenceBuilder::Build(BlockData newBlock, const BlockDataPosition& place, FenceType fenceType,
                         EvolvedBlocks& updated, bool checkOnly) {
  if (!place.Chunk) return false;
  int mask = 0;
  for (Direction side : All4) {
    const BlockDataPosition next = place.Shift(side);
    if (!next.Chunk) {
      mask |= newBlock.AdditionalData() & Bit(side);
      continue;
    }
    const BlockData neighbour = next.BlockData();
    // `None` has to be ruled out, or two blocks that are no fences at all would count as the same
    // kind.
    const bool isSameKind = fenceType != FenceType::None && FenceHelper::GetType(neighbour.ItemId()) == fenceType;
    if (!JoinsFence(neighbour, side, isSameKind)) continue;
    mask |= Bit(side);
    // The neighbour gets the bit that points back: one to the East gets West. Its other bits stay,
    // so nothing is cleared here.
    const int back = neighbour.AdditionalData() | Bit(Anti(side));
    // A solid block or a gate is joined but never written, as its byte does not hold fence sides.
    if (!isSameKind || checkOnly || back == neighbour.AdditionalData()) continue;
    Write(next, neighbour, neighbour.WithAdditional(uint8_t(back)), updated);
  }
  const BlockData old = place.BlockData();
  const BlockData joined = newBlock.WithAdditional(uint8_t(mask));
  if (!checkOnly && !old.SameBytes(joined)) Write(place, old, joined, updated);
  return true;
}

// Uses a batch of its own. The chunk can be used for the events because the other `Build` has
// already returned false without one.
bool FenceBuilder::Build(BlockData newBlock, const BlockDataPosition& place, bool checkOnly) {
  EvolvedBlocks updated;
  if (!Build(newBlock, place, FenceHelper::GetType(newBlock.ItemId()), updated, checkOnly)) return false;
  if (!checkOnly) place.Chunk->World().RaiseUpdatedBlockEvents(updated);
  return true;
}

bool FenceBuilder::BuildGate(const BlockDataPosition& place, BlockData fencegate, EvolvedBlocks& updated,
                             bool checkOnly) {
  if (!place.Chunk || !place.Down().BlockData().Block().IsCollider()) return false;
  // The gate has to be in the world before the fences beside it are rebuilt, since they read it as
  // their neighbour.
  if (!checkOnly) Write(place, place.BlockData(), fencegate, updated);
  CheckFenceNearFenceGate(place, updated, checkOnly);
  return true;
}

void FenceBuilder::CheckFenceNearFenceGate(const BlockDataPosition& gate, EvolvedBlocks& updated, bool checkOnly) {
  if (checkOnly) return;
  for (Direction side : {Direction::West, Direction::East, Direction::North, Direction::South}) {
    const BlockDataPosition next = gate.Shift(side);
    const BlockData block = next.BlockData();
    // A full rebuild, so a fence can lose a side here as well as gain one.
    if (Is::FenceWall(block.ItemId())) Build(block, next, FenceHelper::GetType(block.ItemId()), updated, false);
  }
}

// --- Panes and bars

namespace {

bool IsPaneOrBar(ItemId id) { return Is::OneOf<ItemId::Glass_Pane, ItemId::Iron_Bars>(id); }

}  // namespace

bool GlassPaneIronBarBuilder::CanChangePane(BlockData block) {
  using enum KitloCore::ItemId;
  const Block& kind = block.Block();
  const ItemId id = block.ItemId();
  // Of the transparent blocks only panes, bars and plain glass pass.
  if (!kind.IsCollider() || (kind.IsTransparent() && !IsPaneOrBar(id) && id != Glass)) return false;
  return !Is::Stairs(id) && !Is::Slab(id) &&
         !Is::OneOf<Bed, Ice, Chest, Flower_Pot_Block, Enchantment_Table, Snow, Cactus, Anvil, Campfire>(id);
}

bool GlassPaneIronBarBuilder::Build(BlockData newBlock, const BlockDataPosition& place, EvolvedBlocks& updated,
                                    bool checkOnly) {
  if (!IsStable(place.Chunk)) return false;
  // A pane has no needs beyond a stable chunk, so a check ends before any neighbour is read.
  if (checkOnly) return true;
  int mask = 0;
  for (Direction side : All4) {
    const BlockDataPosition next = place.Shift(side);
    if (!IsStable(next.Chunk)) {
      // An unstable chunk cannot be asked, so the side keeps the bit that the block came with.
      mask |= newBlock.AdditionalData() & Bit(side);
      continue;
    }
    const BlockData neighbour = next.BlockData();
    if (!CanChangePane(neighbour)) continue;
    mask |= Bit(side);
    if (!IsPaneOrBar(neighbour.ItemId())) continue;
    const auto back = uint8_t(neighbour.AdditionalData() | Bit(Anti(side)));
    // Made anew from id and decor, so only the additional byte is carried over from the old
    // neighbour.
    const BlockData joined = BlockData(neighbour.ItemId(), neighbour.DecorId()).WithAdditional(back);
    if (!neighbour.SameBytes(joined)) Write(next, neighbour, joined, updated);
  }
  const BlockData old = place.BlockData();
  // The face is fixed, so panes with the same joints have the same bytes however they were placed.
  const BlockData joined = newBlock.WithFace(Direction::South).WithAdditional(uint8_t(mask));
  if (!old.SameBytes(joined)) Write(place, old, joined, updated);
  return true;
}

// --- Stairs

namespace {

// The low four bits hold the corner code. `SHAPED` tells that this code was computed; without it
// there is no earlier corner to keep.
constexpr uint8_t SHAPED = 0x80, UPSIDE_DOWN = 0x10;

}  // namespace

Direction StairsBuilder::RotateDirection(Direction direction) {
  return BlockHelper::GetPlus90Direction(direction == Direction::None ? Direction::South : direction);
}

// Keeping two bits also wraps negative differences: from number 1 to number 3 is -2, which gives 2
// turns.
int StairsBuilder::DirectionAngle(Direction from, Direction to) {
  if (from == Direction::None) from = Direction::South;
  if (to == Direction::None) to = Direction::South;
  return from < Direction::Up && to < Direction::Up ? (int(from) - int(to)) & 3 : 0;
}

Direction StairsBuilder::NormalizeDirectionToSouth(Direction direction, int angle) {
  for (; angle > 0; --angle) direction = RotateDirection(direction);
  return direction;
}

// Always true, as stairs can stand anywhere. They look only at the blocks before and behind them,
// not at their sides.
bool StairsBuilder::Build(BlockData blockToBuild, const BlockDataPosition& place, bool checkNeighbours,
                          EvolvedBlocks& updated, bool checkOnly) {
  if (checkOnly) return true;
  if (!place.Chunk) return true;
  const bool isUp = Is::IsUpStairs(blockToBuild.AdditionalData());
  const Direction facing =
      blockToBuild.FaceDirection() < Direction::Up ? blockToBuild.FaceDirection() : Direction::South;
  const int angle = DirectionAngle(blockToBuild.FaceDirection(), Direction::South);
  // The corner that the stairs on one side demand: `east` or `west`, as they are turned, or `none`.
  auto corner = [&](Direction side, int east, int west, int none, int before) {
    const BlockDataPosition next = place.Shift(side);
    // If the chunk is not loaded, a corner computed earlier stays; stairs without one are taken as
    // straight on that side.
    if (!next.Chunk) return blockToBuild.AdditionalData() & SHAPED ? before : none;
    const BlockData block = next.BlockData();
    if (!Is::Stairs(block.ItemId()) || Is::IsUpStairs(block.AdditionalData()) != isUp) return none;
    // The neighbour is turned by the same angle that brings these stairs to South, so one
    // comparison serves all facings. If these face North and the neighbour West, two turns make it
    // East.
    const Direction turned = NormalizeDirectionToSouth(block.FaceDirection(), angle);
    return turned == Direction::East ? east : turned == Direction::West ? west : none;
  };
  // The code is 4 * front + back, with front 0 to 2 and back 1 to 3. Straight stairs have 3, and
  // code 7 splits into front 1 and back 3.
  const int code = blockToBuild.AdditionalData() & 15;
  const int front = corner(facing, 1, 2, 0, code / 4), back = corner(Anti(facing), 1, 2, 3, code % 4);
  const BlockData old = place.BlockData();
  const BlockData shaped = blockToBuild.WithAdditional(uint8_t(SHAPED | (isUp ? UPSIDE_DOWN : 0) | (4 * front + back)));
  if (!old.SameBytes(shaped)) Write(place, old, shaped, updated);
  if (checkNeighbours) UpdateStairsNeighbours(place, updated);
  return true;
}

// One round is enough: a corner depends on the neighbour's kind, facing and upside-down state, and
// reshaping changes none of these.
void StairsBuilder::UpdateStairsNeighbours(const BlockDataPosition& place, EvolvedBlocks& updated) {
  for (Direction side : All4) {
    const BlockDataPosition next = place.Shift(side);
    if (next.Chunk && Is::Stairs(next.BlockData().ItemId())) Build(next.BlockData(), next, false, updated, false);
  }
}

// --- Tripwire

MeshBuilderDirection TripwireBuilder::DirectionToMeshBuilderDirection(Direction direction) {
  return MeshBuilderDirection(Bit(direction));
}

// The top bit is set on each built wire, so a lone one stores 0x80 and one that runs West and East
// stores 0x85.
bool TripwireBuilder::Build(EvolvedBlocks& updated, BlockData blockToBuild, const BlockDataPosition& place,
                            bool checkNeighbors) {
  if (!place.Chunk) return true;
  int mask = 0;
  for (Direction side : All4) {
    const BlockDataPosition next = place.Shift(side);
    const int bit = int(DirectionToMeshBuilderDirection(side));
    // Hooks are joined like wires. Towards a chunk that is not loaded, the old bit decides.
    if (next.Chunk ? IsTripwire(next.BlockData().ItemId()) : blockToBuild.AdditionalData() & bit) mask |= bit;
  }
  const BlockData old = place.BlockData();
  const BlockData joined = blockToBuild.WithAdditional(uint8_t(0x80 | mask));
  if (!old.SameBytes(joined)) Write(place, old, joined, updated);
  if (checkNeighbors) UpdateNeighbours(updated, place);
  return true;
}

void TripwireBuilder::UpdateNeighbours(EvolvedBlocks& updated, const BlockDataPosition& place) {
  for (Direction side : All4) {
    const BlockDataPosition next = place.Shift(side);
    // Only wires are rebuilt, not hooks. A wire looks just at the ids beside it, so its new mask
    // cannot affect the next one.
    if (next.Chunk && next.BlockData().ItemId() == ItemId::Tripwire) Build(updated, next.BlockData(), next, false);
  }
}

}  // namespace Qel::Quarvo
