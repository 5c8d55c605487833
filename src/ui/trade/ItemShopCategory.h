// The pages of the item shops.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

// Crafted has no page: what the crafting page sells is counted under that name.
QEL_ENUM(ItemShopCategory, int32_t, None, Armor, Weapon, Misc, TopSeller, Block, Crafted)

}  // namespace Qel::Quarvo
