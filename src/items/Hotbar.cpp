/*
 * Keeps the slots in step with the backpack and tells listeners through events. After
 * Subscription, an added stack takes the first free slot or refreshes the slot that shows it, and
 * a removed one is refreshed or cleared by the count it has left. Slots are written before
 * SlotInitialized and SlotSelected go out, so a listener that reads back sees the new content.
 */
#include "items/Hotbar.h"

#include <algorithm>
#include <utility>

namespace Qel::Quarvo {

void Hotbar::Subscription(KitloCore::ItemsHolder<Item>& backpack) {
  using Handler = KitloCore::ItemsHolder<Item>::ChangeHandler;
  backpack.ItemAdded.Add(Handler::Bind<&Hotbar::OnItemAdded>(this));
  backpack.ItemRemoved.Add(Handler::Bind<&Hotbar::OnItemRemoved>(this));
}

int Hotbar::GetIdInSlot(int slot) const {
  ItemPtr item = GetItemInSlot(slot);
  return item ? item->BackpackId() : -1;
}

int Hotbar::GetEmptySlot() const {
  auto found = std::ranges::find(_items, nullptr);
  return found == _items.end() ? -1 : int(found - _items.begin());
}

int Hotbar::GetSlotById(int backpackId) const {
  auto found = std::ranges::find_if(_items, [&](const ItemPtr& i) { return i && i->BackpackId() == backpackId; });
  return found == _items.end() ? -1 : int(found - _items.begin());
}

void Hotbar::Select(int slot) {
  if (!IsSlot(slot)) return;
  _selectedSlot = slot;
  RaiseSelected();
}

void Hotbar::Turn(int step) {
  // Adding Size() keeps the sum from going negative: with 9 slots, a step of -1 from slot 0 gives
  // 8 % 9 = 8. Size() must not be 0 here.
  _selectedSlot = (_selectedSlot + step + Size()) % Size();
  RaiseSelected();
}

void Hotbar::SetInSlot(const ItemPtr& item, int slot) {
  if (!IsSlot(slot) || !item) return;
  int shown = GetSlotById(item->BackpackId());
  // An item that this very slot shows already passes on and is announced anew.
  if (shown != -1 && shown != slot) {
    SwapSlots(slot, shown);
    return;
  }
  SlotCleared.Raise(slot);
  _items[size_t(slot)] = item;
  if (slot == _selectedSlot) RaiseSelected();
  RaiseInitialized(slot);
}

void Hotbar::SwapSlots(int first, int second) {
  if (!IsSlot(first) || !IsSlot(second) || first == second) return;
  SlotCleared.Raise(first);
  SlotCleared.Raise(second);
  std::swap(_items[size_t(first)], _items[size_t(second)]);
  for (int slot : {first, second}) {
    // A slot that received null has had its SlotCleared already and needs nothing more.
    if (_items[size_t(slot)]) RaiseInitialized(slot);
  }
  if (_selectedSlot == first || _selectedSlot == second) RaiseSelected();
}

void Hotbar::ClearSlot(int slot) {
  if (!IsSlot(slot)) return;
  _items[size_t(slot)] = nullptr;
  if (slot == _selectedSlot) RaiseSelected();
  SlotCleared.Raise(slot);
}

void Hotbar::ClearSlots() {
  for (int slot = 0; slot < Size(); ++slot) ClearSlot(slot);
}

void Hotbar::ThrowOutFromSlot(int slot, int count) {
  if (ItemPtr item = GetItemInSlot(slot)) ThrownOut.Raise(item, count);
}

void Hotbar::OnItemAdded(const ItemPtr& item, int /*count*/, bool /*sendToNetwork*/) {
  int slot = GetSlotById(item->BackpackId());
  if (slot == -1) {
    slot = GetEmptySlot();
    // With no free slot the stack stays in the backpack only.
    if (slot == -1) return;
    _items[size_t(slot)] = item;
    RaiseInitialized(slot);
    if (slot == _selectedSlot) RaiseSelected();
  } else {
    RaiseInitialized(slot);
  }
}

void Hotbar::OnItemRemoved(const ItemPtr& item, int /*count*/, bool /*sendToNetwork*/) {
  int slot = GetSlotById(item->BackpackId());
  if (slot == -1) return;
  // A stack that is only smaller keeps its slot.
  if (item->StackCount() < 1) {
    ClearSlot(slot);
    return;
  }
  RaiseInitialized(slot);
  if (slot == _selectedSlot) RaiseSelected();
}

}  // namespace Qel::Quarvo
