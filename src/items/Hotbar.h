// The row of quick slots of the local player. It owns nothing: a slot shows a stack of the backpack, and the two are
// matched by BackpackId. Every new stack takes the first free slot. Main thread.
#pragma once

#include <vector>

#include "engine/base/Event.h"
#include "items/Item.h"
#include "kitlo/ItemsHolder.h"

namespace Qel::Quarvo {

class Hotbar {
 public:
  explicit Hotbar(int size) : _items(size_t(size)) {}

  Engine::Event<bool> StackCountVisibilityChanged;
  Engine::Event<const ItemPtr&, int> SlotSelected;           // another slot, or another item in it; null: an empty hand
  Engine::Event<const ItemPtr&, int, bool> SlotInitialized;  // what a slot shows now; is it the selected one?
  Engine::Event<int> SlotCleared;                            // emptied, or about to be filled anew
  Engine::Event<const ItemPtr&, int> ThrownOut;              // so many of this item

  void Subscription(KitloCore::ItemsHolder<Item>& backpack);  // which must not outlive the hotbar

  int Size() const { return int(_items.size()); }
  int SelectedSlot() const { return _selectedSlot; }
  ItemPtr SelectedItem() const { return GetItemInSlot(_selectedSlot); }
  ItemPtr GetItemInSlot(int slot) const { return IsSlot(slot) ? _items[size_t(slot)] : nullptr; }
  int GetIdInSlot(int slot) const;        // the BackpackId; -1: empty. Saves keep these.
  int GetEmptySlot() const;               // -1: none
  int GetSlotById(int backpackId) const;  // -1: none

  void Select(int slot);
  void SelectNextSlot() { Turn(1); }
  void SelectPreviousSlot() { Turn(-1); }

  void SetInSlot(const ItemPtr& item, int slot);  // a stack that another slot shows changes places with this one
  void SetInSelectedSlot(const ItemPtr& item) { SetInSlot(item, _selectedSlot); }
  void SwapSlots(int first, int second);
  void ClearSlot(int slot);
  void ClearSlots();
  void ThrowOutFromSlot(int slot, int count);
  void SetStackCountVisibility(bool visible) { StackCountVisibilityChanged.Raise(visible); }

  void OnItemAdded(const ItemPtr& item, int count, bool sendToNetwork);
  void OnItemRemoved(const ItemPtr& item, int count, bool sendToNetwork);

 private:
  bool IsSlot(int slot) const { return slot >= 0 && slot < Size(); }
  void Turn(int step);
  void RaiseSelected() { SlotSelected.Raise(SelectedItem(), _selectedSlot); }
  void RaiseInitialized(int slot) { SlotInitialized.Raise(GetItemInSlot(slot), slot, slot == _selectedSlot); }

  std::vector<ItemPtr> _items;  // null: empty
  int _selectedSlot = 0;
};

}  // namespace Qel::Quarvo
