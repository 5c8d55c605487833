/*
 * Decides whether two items count as the same: exactly in most fields, but with the tolerance of
 * FloatComparer for durability, so 0.500 and 0.505 are equal.
 */
#include "network/wire/TesselTypes.h"

#include <tuple>

namespace Qel::Quarvo {

bool ItemDataComparer::Equals(const ItemData& x, const ItemData& y) {
  auto exact = [](const ItemData& item) {
    return std::tie(item.ItemId, item.DecorId, item.BackpackId, item.StackCount, item.WorkPenalty, item.Experience,
                    item.IsBlock, item.PotionLvl, item.ItemName);
  };
  return exact(x) == exact(y) && FloatComparer::Equals(x.Durability, y.Durability) &&
         IsEqual(x.Enchantments, y.Enchantments);
}

// Durability must stay out of the hash, since items that differ slightly in it are equal and need
// equal hashes.
int32_t ItemDataComparer::GetHashCode(const ItemData& value) {
  int32_t hash = int32_t(value.ItemId);
  for (int32_t next : {int32_t(value.DecorId), value.BackpackId, value.StackCount, value.PotionLvl}) {
    hash = KitloCore::MathHelper::WrapMul(hash, 397) ^ next;
  }
  return hash;
}

}  // namespace Qel::Quarvo
