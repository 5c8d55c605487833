// Doors and trapdoors, torches, and what hangs on a wall like vines.
#include "building/kinds/Kinds.h"
#include "building/placing/NeighbourShapes.h"
#include "helpers/values/DirectionExtension.h"
#include "mechanics/fixtures/Door.h"
#include "mechanics/fixtures/FenceGates.h"
#include "native/BlockDatas.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

// The order decides which wall wins when several fit: with walls to the south and west, the south
// one is taken.
constexpr Direction WALLS[] = {Direction::South, Direction::East, Direction::North, Direction::West};  // in this order

bool IsAlong(Direction direction) { return direction == Direction::Up || direction == Direction::Down; }

// --- Where torches can be

BlockData StandingTorch(ItemId id) { return BlockData(id, 0).WithWidth(1); }
// The decor tells the two sorts apart, and CanBuildTorch relies on it: 0 stands on the floor, 1
// hangs. The overlay points from the torch towards its wall.
BlockData WallTorch(ItemId id, Direction wall) { return BlockData(id, 1).WithWidth(1).WithOverlay(wall); }

// The direction runs from the torch to the wall. Stairs hold a torch only if they face that same
// way: a torch with its wall to the east needs stairs that face east. A height of 7 is enough, 6
// is not.
bool CanHangTorch(BlockData wall, Direction direction) {
  using enum KitloCore::ItemId;
  const ItemId id = wall.ItemId();
  if (!wall.Block().IsCollider() || wall.GetHeight() < 7) return false;
  if (Is::FenceWall(id) || Is::FenceGate(id) || Is::Sign(id) || Is::Slab(id)) return false;
  if (Is::Stairs(id) && wall.FaceDirection() != direction) return false;
  return !Is::OneOf<Glass_Pane, Cake_Block, Iron_Bars, Flower_Pot_Block, Glowstone, Leaves, Piston_Head, Tripwire,
                    Ladder, Cauldron, Farmland>(id);
}

// Looks at the floor below and at what fills the torch's own cell now. The lists name what is
// refused, so a new kind of block carries torches until it is added. Air and Void are among them,
// so a torch cannot stand on nothing.
bool CanStandTorch(BlockData floor, BlockData here) {
  using enum KitloCore::ItemId;
  const ItemId id = floor.ItemId();
  if (Is::OneOf<Carpet, Glass_Pane>(here.ItemId())) return false;
  if (IsLowShape(floor)) return false;
  if (Is::Torch(id) || Is::Sign(id)) return false;
  return !Is::OneOf<Leaves, Redstone, Chest, Furnace, Crafting_Table, TNT, Cactus, Burning_Furnace, Flower_Pot_Block,
                    Glass_Pane, Iron_Bars, Glowstone, Piston_Head, Tripwire, Sapling, Shrub, Dead_Bush, Ladder, Vines,
                    Sugar_Canes, Farmland, Lantern, Cauldron, Air, Void>(id);
}

// The one test for both sorts of torch. A hanging one also needs a loaded chunk at its wall, which
// may lie across a chunk border.
bool CanBuildTorch(const BlockDataPosition& place, BlockData torch) {
  if (torch.DecorId() == 0) return CanStandTorch(place.Down().BlockData(), place.BlockData());
  const BlockDataPosition wall = place.Shift(torch.OverlayDirection());
  return wall.Chunk && CanHangTorch(wall.BlockData(), torch.OverlayDirection());
}

// The first wall that holds a torch, else the floor.
std::optional<BlockData> Check4Directions(const BlockDataPosition& place, ItemId id) {
  const BlockData standing = StandingTorch(id);
  // In fern or tall grass each round tries the standing torch, so a wall beside the grass is never
  // used.
  const bool isInGrass = Is::FernOrTallGrass(place.BlockData());
  for (Direction side : WALLS)
    if (const BlockData torch = isInGrass ? standing : WallTorch(id, side); CanBuildTorch(place, torch)) return torch;
  return CanBuildTorch(place, standing) ? std::optional(standing) : std::nullopt;
}

// --- Where vines and ladders can be

bool CanPlaceBlock(BlockData sheet, const BlockDataPosition& place) {
  using enum KitloCore::ItemId;
  const Direction direction = sheet.OverlayDirection();
  if (direction > Direction::West) return false;
  const BlockDataPosition wall = place.Shift(direction);
  if (!wall.Chunk) return false;
  const BlockData anchor = wall.BlockData();
  const ItemId id = anchor.ItemId();
  const Block& kind = anchor.Block();
  // These conditions hold for each sheet, and ladders and vines then add their own lists. The
  // lists differ: Wool and Glass refuse ladders but are not in the list for vines, and Carpet is
  // only in that one. A block that should refuse both must be entered twice.
  if (id == Void || !kind.IsCollider() || Is::FenceWall(id) || Is::FenceGate(id)) return false;
  if (sheet.ItemId() == Ladder &&
      (kind.BlockType() == BlockType::Stairs || kind.SlabType() != SlabType::None ||
       Is::OneOf<Leaves, Chest, Furnace, Crafting_Table, Cactus, Cake_Block, Glass_Pane, Flower_Pot_Block, Wool, Glass,
                 SlopeGlass, TNT, Packed_Ice, Burning_Furnace, Piston_Head, Campfire, Iron_Door, Wooden_door, Anvil,
                 Cauldron, Hopper, Brewing_stand, Bed, Iron_Bars, Enchantment_Table>(id)))
    return false;
  return !sheet.Block().IsLikeVines() ||
         !(Is::Slab(id) || Is::Stairs(id) ||
           Is::OneOf<Cake_Block, Glass_Pane, Cactus, Carpet, Crafting_Table, Chest, Furnace, Flower_Pot_Block,
                     Piston_Head, Campfire, Iron_Door, Wooden_door, Anvil, Cauldron, Hopper, Brewing_stand, Bed,
                     Iron_Bars, Enchantment_Table>(id));
}

}  // namespace

// --- Doors

std::optional<BlockData> Actions::ConstructDoor(const Block&, const BlockDataPosition& place, Vec3 look, ItemId id,
                                                uint8_t decor, Direction, const AABBRaycastResult*,
                                                IServiceLocator& container) {
  return DoorManager::Construct(place, look, id, decor, container);
}

bool Actions::BuildDoor(const Block&, BlockData block, const BlockDataPosition& place, bool& sendChanges,
                        IServiceLocator& container, const std::string& name, bool, ITileEntity* contents,
                        bool checkOnly) {
  // Cleared before the attempt, so it is false for the caller even if the door cannot be built.
  sendChanges = false;
  const bool isOk = DoorManager::Build(block, place, container, checkOnly);
  // Skipped when only checking, so a check leaves no contents behind. The id passed is
  // Wooden_door, whatever id the block has.
  if (isOk && !checkOnly) RegisterContents(ItemId::Wooden_door, place, name, contents, container);
  return isOk;
}

bool Actions::UseDoor(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                      IServiceLocator& container) {
  // Comes before the lookup, so a player who wants to build against a door does not move it.
  if (IsBuildingInstead(player)) return false;
  Door* door = container.TileEntityManager()->GetDoor(dimension, at);
  if (door) door->OpenCloseDoor();
  // True only if there was a door at this position to move.
  return door;
}

std::optional<BlockData> Actions::ConstructTrapdoor(const Block&, const BlockDataPosition& place, Vec3, ItemId id,
                                                    uint8_t, Direction wall, const AABBRaycastResult* hit,
                                                    IServiceLocator&) {
  // A trapdoor needs a side wall, so a click on a floor or ceiling constructs none.
  if (IsAlong(wall)) return {};
  const bool isUpper = hit && Is::UpperPartOfTheBlock(*hit, place.WorldPos);
  // Overlay is the wall and face is its opposite: a wall to the north gives overlay north and face
  // south. Additional is 0 in the upper half and 2 in the lower, which is also used when there is
  // no hit.
  return BlockData(id, 0).WithHeight(2).WithFace(Anti(wall)).WithOverlay(wall).WithAdditional(isUpper ? 0 : 2);
}

bool Actions::BuildTrapdoor(const Block&, BlockData block, const BlockDataPosition& place, bool&, IServiceLocator&,
                            const std::string&, bool, ITileEntity*, bool checkOnly) {
  const BlockData here = place.BlockData();
  if (Is::Flower(here.ItemId()) || Is::FernOrTallGrass(here) || here.ItemId() == ItemId::Snow) return false;
  if (place.Shift(block.FaceDirection()).BlockData().ItemId() == ItemId::Cactus) return false;
  // All refusals come before this, so a check gives the same answer as a real build without
  // touching the world.
  if (!checkOnly) place.SetBlock(block, true, false);
  return true;
}

bool Actions::UseTrapdoor(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                          IServiceLocator& container) {
  return !IsBuildingInstead(player) && TrapdoorHelper::UseTrapdoor(dimension, at, container, player);
}

bool Actions::UseFenceGate(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                           IServiceLocator& container) {
  // The namespace is needed to reach the free function, since the plain name would find this
  // action itself.
  return !IsBuildingInstead(player) && Quarvo::UseFenceGate(dimension, at, container);
}

// Has no effect of its own but reports the tap as used, while LeaveTap reports it as not used.
bool Actions::TakeTap(const Block&, IPlayerController*, DimensionType, Vector3i, Vec3, IServiceLocator&) {
  return true;
}

bool Actions::LeaveTap(const Block&, IPlayerController*, DimensionType, Vector3i, Vec3, IServiceLocator&) {
  return false;
}

// --- Placing torches

std::optional<BlockData> Actions::ConstructTorch(const Block&, const BlockDataPosition& place, Vec3, ItemId id, uint8_t,
                                                 Direction wall, const AABBRaycastResult*, IServiceLocator&) {
  const BlockData here = place.BlockData(), standing = StandingTorch(id);
  // Fire or a ceiling gives no side to hang on, so any wall will do, and the floor comes last.
  if (here.ItemId() == ItemId::Fire || wall == Direction::Up) return Check4Directions(place, id);
  if (wall != Direction::Down) {
    if (const BlockData torch = WallTorch(id, wall); CanBuildTorch(place, torch)) return torch;
    // A clicked wall that cannot hold the torch ends the try. Only in fern or tall grass does it
    // go on to the standing torch.
    if (!Is::FernOrTallGrass(here)) return {};
  }
  return CanBuildTorch(place, standing) ? std::optional(standing) : std::nullopt;
}

bool Actions::BuildTorch(const Block&, BlockData block, const BlockDataPosition& place, bool& sendChanges,
                         IServiceLocator& container, const std::string& name, bool isPlayer, ITileEntity*,
                         bool checkOnly) {
  // A player's torch is not tested again here. ConstructTorch returns only torches that have
  // passed CanBuildTorch, but a block that comes by another way may not have.
  if (!isPlayer && !CanBuildTorch(place, block)) return false;
  const bool isOk = Block::BuildOrdinary(block, place, sendChanges, container, isPlayer, checkOnly);
  if (isOk && !checkOnly) RegisterContents(block.ItemId(), place, name, nullptr, container);
  return isOk;
}

// --- Placing vines and ladders

std::optional<BlockData> Actions::ConstructVinesLikeBlock(const Block&, const BlockDataPosition& place, Vec3, ItemId id,
                                                          uint8_t, Direction wall, const AABBRaycastResult*,
                                                          IServiceLocator&) {
  const BlockData sheet = BlockData(id, 0).WithWidth(1);
  // A clicked side is taken over without a test, and BuildVines refuses it later if the wall does
  // not fit. For a floor or ceiling the walls are tried in turn, and the result is empty if none
  // fits.
  if (!IsAlong(wall)) return sheet.WithOverlay(wall);
  for (Direction side : WALLS)
    if (CanPlaceBlock(sheet.WithOverlay(side), place)) return sheet.WithOverlay(side);
  return {};
}

bool Actions::BuildVines(const Block&, BlockData block, const BlockDataPosition& place, bool& sendChanges,
                         IServiceLocator& container, const std::string&, bool isPlayer, ITileEntity*, bool checkOnly) {
  // Unlike torches, sheets are tested for players too. If the wall does not fit, BuildOrdinary is
  // not called and sendChanges keeps its value.
  return CanPlaceBlock(block, place) && Block::BuildOrdinary(block, place, sendChanges, container, isPlayer, checkOnly);
}

}  // namespace Qel::Quarvo
