/*
 * Unpacks the additional byte of a pot into the item and variant of its plant. The byte 0x21 gives
 * a flower of variant 2.
 */
#include "blocks/FlowerPot.h"

namespace Qel::Quarvo {

std::optional<BlockFlowerPot::Plant> BlockFlowerPot::GetPlant(int additionalData) {
  int decorId = additionalData >> 4 & 15;
  switch (additionalData & 15) {
    case 1:
      return Plant{ItemId::Flower, decorId};
    case 2:
      return Plant{ItemId::Dandelion, decorId};
    case 3:
      return Plant{ItemId::Sapling, decorId};
    case 7:
      return Plant{ItemId::Red_Mushroom, decorId};
    case 8:
      return Plant{ItemId::Brown_Mushroom, decorId};
    case 9:
      return Plant{ItemId::Cactus, decorId};
    case 10:
      return Plant{ItemId::Dead_Bush, decorId};
    case 11:
      return Plant{ItemId::Shrub, 2};  // a fern, the only one that fits into a pot
    // A low half without a case counts as empty, whatever the high half holds.
    default:
      return {};
  }
}

}  // namespace Qel::Quarvo
