// How screens move items between containers. What leaves one is exactly what the other has taken, so nothing is lost or
// doubled. Main thread.
#pragma once

#include <algorithm>

#include "items/Item.h"
#include "kitlo/ItemsHolder.h"
#include "ui/items/BaseItemViewer.h"

namespace Qel::Quarvo {

constexpr float TAP = -1;  // share that handlers get for a tap; a hold gives 0..1 of the stack

// Handlers for cells whose taps and holds do the same.
template <class Handler>
BaseItemViewer::Params TapOrHold(Handler handler) {
  return std::make_shared<BaseItemViewer::InteractionParams>(
      [handler](BaseItemViewer& viewer) { handler(viewer, TAP); },
      [handler](BaseItemViewer& viewer, float share) { handler(viewer, share); });
}

inline int CountOf(const Item& item, float share) {
  if (share == TAP) return 1;
  return int(std::clamp(float(item.StackCount()) * share, 1.0f, float(std::max(item.MaxStackCount(), 1))));
}

// Moves up to `count` items from a slot of one container to another. Gives how many have moved.
inline int MoveItems(KitloCore::ItemsHolder<Item>& from, int slot, KitloCore::ItemsHolder<Item>& to, int count) {
  const ItemPtr item = from.GetByIndex(slot);
  if (!item) return 0;
  const int accepted = to.Add(item, std::min(count, item->StackCount()), true);
  return accepted > 0 ? from.RemoveByIndex(slot, accepted, true) : 0;
}

}  // namespace Qel::Quarvo
