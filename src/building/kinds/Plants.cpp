// Where plants can be placed, and what hoes, seeds and bone meal do to the ground.
#include <algorithm>

#include "building/kinds/FarmHelper.h"
#include "building/kinds/Kinds.h"
#include "building/kinds/Mushroom.h"
#include "helpers/values/DirectionExtension.h"
#include "helpers/values/VectorExtension.h"
#include "mechanics/tiles/CactusManager.h"

namespace Qel::Quarvo {

using Engine::Vec3;
using enum KitloCore::ItemId;

namespace {

bool IsSoil(ItemId id) { return Is::OneOf<Dirt, Grass_Block>(id); }
ItemId Floor(const BlockDataPosition& place) { return place.Down().BlockData().ItemId(); }

// Face, height and other data are ignored: two plants are the same if id and decor agree.
bool IsSame(BlockData here, BlockData block) {
  return here.ItemId() == block.ItemId() && here.DecorId() == block.DecorId();
}

// The plant that grows from a seed; Air: the item is no seed.
BlockData Sown(ItemId seed) {
  switch (seed) {
    case Seeds:
      return BlockData(Crops, 0);
    case Pumpkin_Seeds:
      // Stems start with height 1, while the other crops keep the default height.
      return BlockData(Pumpkin_Stem, 0).WithHeight(1);
    case Melon_Seeds:
      return BlockData(Melon_Stem, 0).WithHeight(1);
    case Carrot_Item:
      return BlockData(Carrot_Block, 0);
    case Potato_Item:
      return BlockData(Potato_Block, 0);
    case Beetroot_Seeds:
      return BlockData(Beetroot_Block, 0);
    default:
      // The default block has the id Air, which UseFarmland takes as the sign that nothing can be
      // sown.
      return {};
  }
}

}  // namespace

// --- Ground

bool Actions::UseSoil(const Block& kind, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3 normal,
                      IServiceLocator& container) {
  // The first action that succeeds ends the chain. A hammer or a fire thus comes before bone meal,
  // and bone meal before the hoe. A flint and steel that lights nothing returns false and lets the
  // others try.
  return kind.UseOrdinary(player, dimension, at, normal, container) ||
         FarmHelper::TryUseBoneMeal(player, dimension, at, container) ||
         Block::Farm(player, dimension, at, normal, container);
}

bool Actions::UseFarmland(const Block&, IPlayerController* player, DimensionType dimension, Vector3i at, Vec3,
                          IServiceLocator& container) {
  const ItemPtr held = player ? player->ItemInHand() : nullptr;
  // An empty hand gives the same Air as an item that is no seed. Past the next line both `held`
  // and `player` are therefore set and can be dereferenced.
  const BlockData plant = held ? Sown(held->ItemId) : BlockData();
  if (plant.ItemId() == Air) return false;
  const BlockDataPosition above = container.World()->GetBlockDataPosition(dimension, at).Up();
  // The crop goes into the cell above the farmland, which must be free. The seed is spent only
  // after the crop has been written.
  if (!above.Chunk || above.BlockData().ItemId() != Air) return false;
  container.World()->Apply(BlockChangedDataItem(above, plant));
  Spend(*player, *held, container);
  return true;
}

// --- Plants

bool Actions::BuildSapling(const Block&, BlockData block, const BlockDataPosition& place, bool&, IServiceLocator&,
                           const std::string&, bool, ITileEntity*, bool checkOnly) {
  const BlockData here = place.BlockData();
  // A sapling may replace one of another decor in the same cell, but not its own kind, which would
  // spend an item for no change.
  const bool mayStand = IsSoil(Floor(place)) && here.ItemId() != Carpet && !IsSame(here, block);
  return WriteIf(mayStand, block, place, checkOnly);
}

std::optional<BlockData> Actions::ConstructDeadBush(const Block&, const BlockDataPosition&, Vec3 look, ItemId, uint8_t,
                                                    Direction, const AABBRaycastResult*, IServiceLocator&) {
  // The decor is fixed at 0, whatever the item carries.
  return BlockData(Dead_Bush, 0).WithFace(Anti(ToDirection4(look)));
}

bool Actions::BuildDeadBush(const Block&, BlockData block, const BlockDataPosition& place, bool&, IServiceLocator&,
                            const std::string&, bool, ITileEntity*, bool checkOnly) {
  // Grass_Block is not in this list, although saplings and sugar cane accept it.
  const bool mayStand = Is::OneOf<Dirt, Sand, Stained_Clay, Hardened_Clay>(Floor(place));
  return WriteIf(mayStand, block, place, checkOnly);
}

bool Actions::BuildSugarCane(const Block&, BlockData block, const BlockDataPosition& place, bool&, IServiceLocator&,
                             const std::string&, bool, ITileEntity*, bool checkOnly) {
  const BlockDataPosition floor = place.Down();
  const ItemId id = floor.BlockData().ItemId();
  // Water has to touch the block below the cane, not the cane itself: for a cane at height 11 on
  // sand at height 10, water must lie at height 10 on one of four sides. A cane on top of another
  // needs no water of its own. Neighbours in absent chunks count as dry.
  const bool isWet = id == Sugar_Canes || std::ranges::any_of(floor.Neighbors4(), [](const BlockDataPosition& cell) {
                       return cell.Chunk && cell.BlockData().ItemId() == Flowing_Water;
                     });
  // Being wet is not enough: the floor must also be dirt, grass, sand or another cane. Gravel
  // beside water is refused.
  return WriteIf(isWet && (IsSoil(id) || Is::OneOf<Sand, Sugar_Canes>(id)), block, place, checkOnly);
}

bool Actions::BuildCactus(const Block&, BlockData block, const BlockDataPosition& place, bool&, IServiceLocator&,
                          const std::string&, bool, ITileEntity*, bool checkOnly) {
  // One neighbour on the four sides that would destroy a cactus is enough to refuse the place.
  // Cells above and below are not looked at here, and absent chunks are passed over.
  const bool isTouched = std::ranges::any_of(place.Neighbors4(), [](const BlockDataPosition& cell) {
    return cell.Chunk && CactusManager::CanDestroyCactus(cell.BlockData());
  });
  const bool mayStand = Is::OneOf<Cactus, Sand>(Floor(place)) && !isTouched && place.BlockData().ItemId() != Carpet;
  return WriteIf(mayStand, block, place, checkOnly);
}

bool Actions::BuildMushroom(const Block&, BlockData block, const BlockDataPosition& place, bool&,
                            IServiceLocator& container, const std::string&, bool, ITileEntity*, bool checkOnly) {
  // Shares its ground and light rules with the check that later breaks mushrooms off, so one that
  // was just placed does not break under the same conditions.
  return WriteIf(Mushroom::CanSetMushroom(place, container), block, place, checkOnly);
}

std::optional<BlockData> Actions::ConstructNothing(const Block&, const BlockDataPosition&, Vec3, ItemId, uint8_t,
                                                   Direction, const AABBRaycastResult*, IServiceLocator&) {
  // An empty optional means that there is no block to place, in contrast to the Construct
  // functions that return a value.
  return {};
}

std::optional<BlockData> Actions::ConstructLeaves(const Block&, const BlockDataPosition&, Vec3 look, ItemId id,
                                                  uint8_t decor, Direction, const AABBRaycastResult*,
                                                  IServiceLocator&) {
  return BlockData(id, decor).WithFace(Anti(ToDirection4(look))).WithAdditional(1);  // placed leaves never decay
}

bool Actions::BuildGourd(const Block&, BlockData block, const BlockDataPosition& place, bool&, IServiceLocator&,
                         const std::string&, bool, ITileEntity*, bool checkOnly) {
  // This is a list of forbidden floors, so a block not named here is accepted.
  const BlockData floor = place.Down().BlockData();
  // The pumpkin alone also needs a floor with a collider, and not a piston head. Other blocks
  // built by this function may stand above a floor without a collider.
  const bool isPumpkin = block.ItemId() == Pumpkin;
  const bool mayStand = !Is::OneOf<Leaves, Furnace, Chest, Crafting_Table, Cactus, Oak_Fence, Cobblestone_Wall,
                                   Nether_Brick_Fence, Flower, Flower_Pot_Block>(floor.ItemId()) &&
                        !Is::OneOf<Carpet, Glass_Pane>(place.BlockData().ItemId()) &&
                        !(isPumpkin && (!floor.Block().IsCollider() || floor.ItemId() == Piston_Head));
  return WriteIf(mayStand, block, place, checkOnly);
}

}  // namespace Qel::Quarvo
