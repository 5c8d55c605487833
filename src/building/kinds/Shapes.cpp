// Stairs, slabs and carpets, fences, walls, panes and gates.
#include <cmath>

#include "building/kinds/Kinds.h"
#include "building/placing/NeighbourShapes.h"
#include "helpers/values/DirectionExtension.h"
#include "helpers/values/VectorExtension.h"
#include "world/AABBRaycastResult.h"
#include "world/EvolvedBlocks.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

// Whether a slab or stair goes into the upper half of its cell: decided by the tapped face, and on a side by the height
// of the tap.
bool IsUpperHalf(Direction into, const AABBRaycastResult* hit) {
  // The upper half is taken when the direction is Up and the lower when it is Down; the height of
  // the tap does not matter then.
  if (into == Direction::Up || into == Direction::Down) return into == Direction::Up;
  // The sum is positive just above a whole number, because cells are centred on whole heights:
  // cell 64 reaches from 63.5 to 64.5. A tap at 64.3 gives 64.3 - 64 = 0.3, the upper half; one at
  // 63.8 gives 63.8 - 64 = -0.2, the lower. Exactly 64, or no hit at all, also means the lower
  // half.
  return hit && double(hit->Point.y) - std::nearbyint(double(hit->Point.y)) > 0;
}

BlockData TwoSlabs(ItemId slab, uint8_t decor) {  // the block that two equal slabs form
  using enum KitloCore::ItemId;
  // Indexed by the slab's decor, so the order of the entries must not change: decor 3 gives
  // Cobblestone, decor 7 Block_of_Quartz.
  constexpr ItemId STONES[] = {Stone,  Sandstone,    Wood_Slab,    Cobblestone,
                               Bricks, Stone_Bricks, Nether_Brick, Block_of_Quartz};
  // Wooden slabs keep their decor in the full block. They return before the table is used, as does
  // red sandstone.
  if (slab == Wood_Slab) return BlockData(Wooden_Planks, decor);
  if (slab == Red_Sandstone_Slab) return BlockData(Red_Sandstone, 0);
  // The test against the size keeps the index inside the table: decor 8 and above become Stone.
  return BlockData(decor < std::size(STONES) ? STONES[decor] : Stone, 0);
}

// Callers pass the result of a builder and the list it fills in one call. This works because
// `updated` is a reference: all arguments are evaluated before this body runs, so the list is
// complete when it is read, whatever their order.
bool Announce(bool isOk, const EvolvedBlocks& updated, IServiceLocator& container, bool checkOnly) {
  if (isOk && !checkOnly) container.World()->RaiseUpdatedBlockEvents(updated);
  return isOk;
}

}  // namespace

// --- Stairs

std::optional<BlockData> Actions::ConstructStairs(const Block&, const BlockDataPosition&, Vec3 look, ItemId id,
                                                  uint8_t decor, Direction into, const AABBRaycastResult* hit,
                                                  IServiceLocator&) {
  // The two values differ only in the bit 0x10, which marks stairs in the upper half; 0x80 is set
  // in both.
  return BlockData(id, decor)
      .WithFace(Anti(ToDirection4(look)))
      .WithAdditional(IsUpperHalf(into, hit) ? uint8_t(0x90) : uint8_t(0x80));
}

bool Actions::BuildStairs(const Block&, BlockData block, const BlockDataPosition& place, bool&,
                          IServiceLocator& container, const std::string&, bool, ITileEntity*, bool checkOnly) {
  EvolvedBlocks updated;
  // The builder gets `checkOnly` as well, so the check and the real placing go through the same
  // rules.
  return Announce(StairsBuilder::Build(block, place, true, updated, checkOnly), updated, container, checkOnly);
}

// --- Slabs and carpets

bool Actions::CanReplaceSlab(const Block&, const BlockDataPosition& existing, ItemId newId, uint8_t newDecor) {
  // Every slab passes, whatever its id and decor. Whether two slabs become one full block is
  // decided later, in ConstructSlab.
  return Is::Slab(newId) || Block::CanReplaceOrdinary(existing, newId, newDecor);
}

std::optional<BlockData> Actions::ConstructSlab(const Block&, const BlockDataPosition& place, Vec3, ItemId id,
                                                uint8_t decor, Direction into, const AABBRaycastResult* hit,
                                                IServiceLocator&) {
  const BlockData here = place.BlockData();
  // Only id and decor are compared, not the half that the existing slab fills. A wooden slab of
  // decor 2 on its like gives planks of decor 2.
  if (here.ItemId() == id && here.DecorId() == decor) return TwoSlabs(id, decor);
  // The bool is stored as 1 for the upper half and 0 for the lower, unlike the bit that stairs
  // use.
  return BlockData(id, decor).WithHeight(7).WithAdditional(IsUpperHalf(into, hit));
}

// For blocks that can be placed anywhere and never fall.
bool Actions::BuildAnywhere(const Block&, BlockData block, const BlockDataPosition& place, bool&, IServiceLocator&,
                            const std::string&, bool, ITileEntity*, bool checkOnly) {
  if (!checkOnly) place.SetBlock(block, true, false);
  return true;
}

std::optional<BlockData> Actions::ConstructCarpet(const Block&, const BlockDataPosition&, Vec3, ItemId id,
                                                  uint8_t decor, Direction, const AABBRaycastResult*,
                                                  IServiceLocator&) {
  return BlockData(id, decor).WithHeight(1);
}

bool Actions::BuildCarpet(const Block& kind, BlockData block, const BlockDataPosition& place, bool& sendChanges,
                          IServiceLocator& container, const std::string& name, bool isPlayer, ITileEntity* contents,
                          bool checkOnly) {
  // Any floor but air will do. The && keeps BuildAnywhere, which never refuses, from writing when
  // there is none.
  return place.Down().BlockData().ItemId() != ItemId::Air &&
         BuildAnywhere(kind, block, place, sendChanges, container, name, isPlayer, contents, checkOnly);
}

// --- Fences, walls, panes and gates

std::optional<BlockData> Actions::ConstructPane(const Block&, const BlockDataPosition&, Vec3, ItemId id, uint8_t decor,
                                                Direction, const AABBRaycastResult*, IServiceLocator&) {
  // No face and no width are stored, in contrast to ConstructThinPost.
  return BlockData(id, decor);
}

std::optional<BlockData> Actions::ConstructThinPost(const Block&, const BlockDataPosition&, Vec3 look, ItemId id,
                                                    uint8_t decor, Direction, const AABBRaycastResult*,
                                                    IServiceLocator&) {
  return BlockData(id, decor).WithWidth(1).WithFace(Anti(ToDirection4(look)));
}

bool Actions::BuildFence(const Block&, BlockData block, const BlockDataPosition& place, bool&,
                         IServiceLocator& container, const std::string&, bool, ITileEntity*, bool checkOnly) {
  EvolvedBlocks updated;
  // The type follows from the block's id, so this one function can serve different fences.
  const FenceType type = FenceHelper::GetType(block.ItemId());
  return Announce(FenceBuilder::Build(block, place, type, updated, checkOnly), updated, container, checkOnly);
}

bool Actions::BuildNetherFence(const Block& kind, BlockData block, const BlockDataPosition& place, bool& sendChanges,
                               IServiceLocator& container, const std::string& name, bool isPlayer,
                               ITileEntity* contents, bool checkOnly) {
  // These two extra conditions come first, so nothing is built or announced when one of them
  // fails.
  return place.Down().BlockData().ItemId() != ItemId::Flower_Pot_Block &&
         place.BlockData().ItemId() != ItemId::Carpet &&
         BuildFence(kind, block, place, sendChanges, container, name, isPlayer, contents, checkOnly);
}

bool Actions::BuildPane(const Block&, BlockData block, const BlockDataPosition& place, bool&,
                        IServiceLocator& container, const std::string&, bool, ITileEntity*, bool checkOnly) {
  using enum KitloCore::ItemId;
  // Refused before the builder runs, for a check as well as for the real placing.
  if (Is::OneOf<Chest, Crafting_Table, Furnace>(place.Down().BlockData().ItemId())) return false;
  EvolvedBlocks updated;
  return Announce(GlassPaneIronBarBuilder::Build(block, place, updated, checkOnly), updated, container, checkOnly);
}

bool Actions::BuildFenceGate(const Block&, BlockData block, const BlockDataPosition& place, bool& sendChanges,
                             IServiceLocator& container, const std::string&, bool, ITileEntity*, bool checkOnly) {
  // Set before any test, so the caller gets false here even if the gate is refused or only
  // checked.
  sendChanges = false;
  const ItemId floor = place.Down().BlockData().ItemId();
  // A gate cannot stand on a fence or wall, nor on a flower pot, and does not replace a carpet.
  if (Is::FenceWall(floor) || floor == ItemId::Flower_Pot_Block || place.BlockData().ItemId() == ItemId::Carpet)
    return false;
  EvolvedBlocks updated;
  return Announce(FenceBuilder::BuildGate(place, block, updated, checkOnly), updated, container, checkOnly);
}

}  // namespace Qel::Quarvo
