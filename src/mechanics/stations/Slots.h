#pragma once

#include <algorithm>

#include "items/Item.h"

namespace Qel::Quarvo {

// Lays copies onto a slot that is empty or holds the same. Returns how many there was room for.
inline int AddToSlot(ItemPtr& slot, const Item& item, int count) {
  if (slot && !slot->IsSameItem(item)) return 0;
  const int there = slot ? slot->StackCount() : 0;
  count = std::min(count, item.MaxStackCount() - there);
  if (count <= 0) return 0;
  slot = item.Clone();
  slot->SetStackCount(there + count);
  return count;
}

}  // namespace Qel::Quarvo
