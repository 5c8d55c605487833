// How screens move items between containers. What leaves one is exactly what the other has taken, so nothing is lost or
// doubled. Main thread.
#pragma once

#include <algorithm>

#include "items/Item.h"
#include "kitlo/ItemsHolder.h"

namespace Qel::Quarvo {

// How many of a stack a hold of that length (0..1) means; a tap means one.
inline int HeldCount(const Item& item, float share) {
  return int(std::clamp(float(item.StackCount()) * share, 1.0f, float(std::max(item.MaxStackCount(), 1))));
}

// Of what lies in that slot. Gives how many have moved.
inline int MoveItems(KitloCore::ItemsHolder<Item>& from, int slot, KitloCore::ItemsHolder<Item>& to, int count) {
  const ItemPtr item = from.GetByIndex(slot);
  if (!item) return 0;
  const int accepted = to.Add(item, std::min(count, item->StackCount()), true);
  return accepted > 0 ? from.RemoveByIndex(slot, accepted, true) : 0;
}

}  // namespace Qel::Quarvo
