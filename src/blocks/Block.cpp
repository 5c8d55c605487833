/*
 * Answers two questions about blocks without changing any state: whether an id may go into a
 * captured model, and which box surrounds a block with given data. The first is settled by a rail
 * test and a list of exclusions. For the second, a function supplied by the kind takes precedence;
 * otherwise width, height and slab half select a case, and BoundBoxDefaults does the arithmetic.
 */
#include "blocks/Block.h"

#include <algorithm>

#include "blocks/Is.h"
#include "kitlo/Utils.h"

namespace Qel::Quarvo {

namespace {

// These ids are refused, and an id that is missing here is allowed unless it is a rail. A new kind
// that must stay out of models therefore has to be added. Rails have no entries because
// MayBeFurniture tests them separately. The order of the entries has no effect on the result.
constexpr ItemId NOT_FURNITURE[] = {ItemId::Air,
                                    ItemId::Grass_Block,
                                    ItemId::Dirt,
                                    ItemId::Sapling,
                                    ItemId::Bedrock,
                                    ItemId::Flowing_Water,
                                    ItemId::Flowing_Lava,
                                    ItemId::Sand,
                                    ItemId::Gravel,
                                    ItemId::Leaves,
                                    ItemId::Dispenser,
                                    ItemId::Bed,
                                    ItemId::Sticky_Piston,
                                    ItemId::Cobweb,
                                    ItemId::Shrub,
                                    ItemId::Dead_Bush,
                                    ItemId::Piston,
                                    ItemId::Dandelion,
                                    ItemId::Flower,
                                    ItemId::Brown_Mushroom,
                                    ItemId::Red_Mushroom,
                                    ItemId::TNT,
                                    ItemId::Bookshelf,
                                    ItemId::Torch,
                                    ItemId::Fire,
                                    ItemId::Beacon,
                                    ItemId::Monster_Spawner,
                                    ItemId::Chest,
                                    ItemId::Redstone,
                                    ItemId::Crafting_Table,
                                    ItemId::Crops,
                                    ItemId::Farmland,
                                    ItemId::Furnace,
                                    ItemId::Burning_Furnace,
                                    ItemId::Wooden_door,
                                    ItemId::Ladder,
                                    ItemId::Lever,
                                    ItemId::Iron_Door,
                                    ItemId::Snow,
                                    ItemId::Redstone_Torch_active,
                                    ItemId::Redstone_Torch_inactive,
                                    ItemId::Sugar_Canes,
                                    ItemId::Soul_Sand_Block,
                                    ItemId::Cake_Block,
                                    ItemId::Redstone_Repeater_active,
                                    ItemId::Redstone_Repeater_inactive,
                                    ItemId::Vines,
                                    ItemId::Mycelium,
                                    ItemId::Lily_Pad,
                                    ItemId::Enchantment_Table,
                                    ItemId::Brewing_stand,
                                    ItemId::Cauldron,
                                    ItemId::Dropper,
                                    ItemId::Tripwire,
                                    ItemId::Tripwire_Hook,
                                    ItemId::Carrot_Block,
                                    ItemId::Potato_Block,
                                    ItemId::Anvil,
                                    ItemId::Redstone_Comparator,
                                    ItemId::Nether_Quartz_Ore,
                                    ItemId::Hopper,
                                    ItemId::Hay_Bale,
                                    ItemId::Sunflower,
                                    ItemId::Grass_Path,
                                    ItemId::Item_Frame,
                                    ItemId::Nether_Wart_Block,
                                    ItemId::Furniture,
                                    ItemId::Concrete_Powder,
                                    ItemId::Beetroot_Block,
                                    ItemId::Observer,
                                    ItemId::Painting,
                                    ItemId::String,
                                    ItemId::Seeds,
                                    ItemId::Wheat,
                                    ItemId::Sign_item,
                                    ItemId::Pumpkin_Seeds,
                                    ItemId::Melon_Seeds,
                                    ItemId::Nether_Wart,
                                    ItemId::Oak_Fence,
                                    ItemId::Nether_Brick_Fence,
                                    ItemId::Cobblestone_Wall,
                                    ItemId::Lantern,
                                    ItemId::Campfire,
                                    ItemId::GiftBox};

}  // namespace

// Reaching the end of the list means that the id was not found, which is the allowed case. Dirt,
// for example, is found and gives false. The search is linear, so the cost grows with the list.
bool Block::MayBeFurniture(ItemId id) {
  return !IsRail(id) && std::ranges::find(NOT_FURNITURE, id) == std::end(NOT_FURNITURE);
}

// The order of the tests matters: the first one that fits decides the box, and later ones are not
// consulted.
BlockBox Block::GetBoundBox(BlockData data) const {
  // An empty function means that the kind has no box of its own and the general cases below apply.
  if (_kind->GetBoundBox) return _kind->GetBoundBox(data);
  // Width is tested before height, so a narrow block whose raw height is 16 still gets a narrow
  // box. Cubes skip this case whatever their width is, and are judged by height alone.
  if (data.WidthRaw() < 16 && !IsCube()) {
    return BoundBoxDefaults::NonCubeBounds(data.Width(), data.Height(), data.OverlayDirection());
  }
  // A raw height of 16 ends here with the default box, so neither the slab type nor the additional
  // data can shift it.
  if (data.HeightRaw() == 16) return {};
  // The type is written with its namespace because the member function SlabType() hides the plain
  // name in this scope. Kinds that are not slabs keep the value from their BlockKind.
  KitloCore::SlabType slab = _kind->SlabType;
  // For slabs the half is a property of the single block, not of the kind: additional data 0 is
  // the lower half, any other value the upper one.
  if (Is::Slab(data.InnerItemId())) slab = data.AdditionalData() == 0 ? SlabType::Down : SlabType::Up;
  // The additional data is passed on as well, because the value 2 keeps even an Up type at the
  // floor. For a slab of height 0.5, data 0 gives a centre at y = -0.25, data 1 one at 0.25, and
  // data 2 is turned into Up above but ends at -0.25 again.
  return BoundBoxDefaults::SlabLikeBounds(slab, data.Height(), data.AdditionalData());
}

}  // namespace Qel::Quarvo
