/*
 * Turns slope ids into the ids of full blocks, and positions into directions. Slopes before
 * SlopeSpecial are looked up by their distance from SlopeWood and leave the decor alone.
 * SlopeSpecial holds many blocks under one id, so there the decor picks the block and is then
 * rebased to count from 0.
 */
#include "helpers/game/BlockIds.h"

namespace Qel::Quarvo {

namespace {

// The index is the id minus SlopeWood, so this order must match the enum's.
constexpr ItemId PLAIN_SLOPES[] = {  // the full blocks of the slopes from SlopeWood on
    ItemId::Wood,     ItemId::Stone,           ItemId::Glass,         ItemId::Stained_Clay,
    ItemId::Concrete, ItemId::Concrete_Powder, ItemId::Wooden_Planks, ItemId::Wool};

struct SpecialSlope {
  uint8_t FirstDecor;  // becomes decor 0 of the block
  ItemId Block;
};
// Must stay sorted and start at 0: the search walks backwards and relies on the first row to stop
// it. The last row is no block but marks the end of the known decors.
constexpr SpecialSlope SPECIAL_SLOPES[] = {{0, ItemId::Dirt},
                                           {3, ItemId::Sand},
                                           {5, ItemId::Sandstone},
                                           {8, ItemId::Red_Sandstone},
                                           {11, ItemId::Stone_Bricks},
                                           {15, ItemId::Soul_Sand_Block},
                                           {16, ItemId::Snow},
                                           {17, ItemId::Ice},
                                           {18, ItemId::Packed_Ice},
                                           {19, ItemId::Obsidian},
                                           {20, ItemId::Glowstone},
                                           {21, ItemId::Clay},
                                           {22, ItemId::Moss_Stone},
                                           {23, ItemId::Mycelium},
                                           {24, ItemId::Netherrack},
                                           {25, ItemId::Bricks},
                                           {26, ItemId::Magma_Block},
                                           {27, ItemId::Nether_Wart_Block},
                                           {28, ItemId::Block_of_Quartz},
                                           {31, ItemId::Nether_Brick},
                                           {32, ItemId::Red_Nether_Brick},
                                           {33, ItemId::Cobblestone},
                                           {34, ItemId::Hardened_Clay},
                                           {35, ItemId::SlopeSpecial}};

}  // namespace

ItemId ConvertSlopeIdToDefaultId(ItemId itemId, uint8_t& decorId) {
  if (itemId < ItemId::SlopeWood || itemId > ItemId::SlopeSpecial) return itemId;
  if (itemId != ItemId::SlopeSpecial)
    return PLAIN_SLOPES[static_cast<int>(itemId) - static_cast<int>(ItemId::SlopeWood)];
  const SpecialSlope* slope = std::end(SPECIAL_SLOPES) - 1;
  // From 35 on there is no block to find; id and decor both stay unchanged.
  if (decorId >= slope->FirstDecor) return itemId;
  while (slope->FirstDecor > decorId) slope--;
  // Decor 13 stops at the row for 11, which gives Stone_Bricks with decor 2.
  decorId -= slope->FirstDecor;
  return slope->Block;
}

Direction GetLiliPadDirection(Vector3i worldPos) {
  return static_cast<Direction>(MathHelper::WrapAbs(worldPos.GetHashCode()) & 3);
}

}  // namespace Qel::Quarvo
