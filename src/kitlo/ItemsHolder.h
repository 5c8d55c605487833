// Item stacks in numbered slots: backpacks, chests, hoppers. One thread owns a container.
//
// What goes in is cloned: the stack that the container holds is never the object that was handed to Add. Equal stacks
// are filled up to their maximum, but a new stack takes whatever is left, also more than its maximum. Counts below 1
// do nothing. The return value of adding and removing is the number of items that really moved.
#pragma once

#include <algorithm>
#include <concepts>
#include <memory>
#include <vector>

#include "engine/base/Event.h"

namespace Qel::KitloCore {

template <class T>
concept IItem = requires(T item, const T& other) {
  { other.StackCount() } -> std::convertible_to<int>;
  { other.MaxStackCount() } -> std::convertible_to<int>;
  { other.IsSameItem(other) } -> std::same_as<bool>;  // may `other` stack with this one?
  { other.Clone() } -> std::convertible_to<std::shared_ptr<T>>;
  item.SetStackCount(1);
  item.SetBackpackId(1);  // the slot it lies in
};

template <class T>
class ItemsHolder {
 public:
  using ItemPtr = std::shared_ptr<T>;  // null: an empty slot, no item
  using ChangeHandler = Engine::Delegate<const ItemPtr&, int, bool>;

  explicit ItemsHolder(int capacity) : _items(static_cast<size_t>(capacity)) { static_assert(IItem<T>); }
  virtual ~ItemsHolder() = default;

  // The stack, how many items it gained or lost, and whether peers are to be told. A stack that left its slot has a
  // count of 0 already.
  Engine::Event<const ItemPtr&, int, bool> ItemAdded, ItemRemoved;

  virtual int Size() const { return static_cast<int>(_items.size()); }
  int OccupiedSlots() const { return _occupiedSlots; }
  int FreeSlots() const { return Size() - _occupiedSlots; }

  virtual int Add(const ItemPtr& item, int count, bool sendToNetwork);  // fills equal stacks first, then a free slot
  virtual int AddByIndex(const ItemPtr& item, int count, int index, bool sendToNetwork);
  virtual int RemoveAny(const ItemPtr& item, int count, bool sendToNetwork);
  virtual int RemoveByIndex(int index, int count, bool sendToNetwork);
  virtual void Clear(bool sendToNetwork);

  virtual ItemPtr GetFirst() const;  // a copy
  ItemPtr GetByIndex(int index) const { return IsSlot(index) ? _items[static_cast<size_t>(index)] : nullptr; }
  int CanHoldCount(const T& item) const;

  template <class Filter>  // bool(const T&)
  int GetItemsCount(Filter filter) const {
    int count = 0;
    for (const ItemPtr& slot : _items) {
      if (slot && filter(std::as_const(*slot))) count += slot->StackCount();
    }
    return count;
  }
  template <class Filter>
  int GetFirstIndexWithSameItem(Filter filter) const {  // -1: none
    auto found =
        std::ranges::find_if(_items, [&](const ItemPtr& slot) { return slot && filter(std::as_const(*slot)); });
    return found == _items.end() ? -1 : static_cast<int>(found - _items.begin());
  }

  // The occupied slots in order, read while the loop advances: `for (ItemPtr item : holder.Items())`.
  struct Sequence {
    const ItemsHolder* Holder;
    int Index;

    Sequence begin() const { return {Holder, Holder->NextOccupied(0)}; }
    Sequence end() const { return {Holder, Holder->Size()}; }
    ItemPtr operator*() const { return Holder->GetByIndex(Index); }
    Sequence& operator++() {
      Index = Holder->NextOccupied(Index + 1);
      return *this;
    }
    bool operator==(const Sequence& other) const { return Index == other.Index; }
  };
  Sequence Items() const { return {this, 0}; }

 protected:
  virtual void RaiseAdded(const ItemPtr& item, int count, bool sendToNetwork) {
    ItemAdded.Raise(item, count, sendToNetwork);
  }
  virtual void RaiseRemoved(const ItemPtr& item, int count, bool sendToNetwork) {
    ItemRemoved.Raise(item, count, sendToNetwork);
  }

 private:
  bool IsSlot(int index) const { return index >= 0 && static_cast<size_t>(index) < _items.size(); }
  int NextOccupied(int index) const {
    while (IsSlot(index) && !_items[static_cast<size_t>(index)]) ++index;
    return std::min(index, Size());
  }
  static int Room(const T& item) { return std::max(item.MaxStackCount() - item.StackCount(), 0); }
  void Place(const ItemPtr& item, int count, int index, bool sendToNetwork);

  std::vector<ItemPtr> _items;
  int _occupiedSlots = 0;
};

template <class T>
int ItemsHolder<T>::Add(const ItemPtr& item, int count, bool sendToNetwork) {
  if (!item || count <= 0) return 0;
  int left = count;
  for (size_t i = 0; i < _items.size() && left > 0; ++i) {
    ItemPtr slot = _items[i];
    if (!slot || !slot->IsSameItem(*item) || Room(*slot) == 0) continue;
    int added = std::min(Room(*slot), left);
    slot->SetStackCount(slot->StackCount() + added);
    left -= added;
    RaiseAdded(slot, added, sendToNetwork);
  }
  if (left == 0) return count;
  auto free = std::ranges::find(_items, nullptr);
  if (free == _items.end()) return count - left;
  Place(item, left, static_cast<int>(free - _items.begin()), sendToNetwork);
  return count;
}

template <class T>
int ItemsHolder<T>::AddByIndex(const ItemPtr& item, int count, int index, bool sendToNetwork) {
  if (!IsSlot(index) || !item || count <= 0) return 0;
  ItemPtr slot = GetByIndex(index);
  if (!slot) {
    Place(item, count, index, sendToNetwork);
    return count;
  }
  if (!slot->IsSameItem(*item)) return 0;
  int added = std::min(Room(*slot), count);
  slot->SetStackCount(slot->StackCount() + added);
  RaiseAdded(slot, added, sendToNetwork);
  return added;
}

template <class T>
void ItemsHolder<T>::Place(const ItemPtr& item, int count, int index, bool sendToNetwork) {
  ItemPtr stack = item->Clone();
  stack->SetStackCount(count);
  stack->SetBackpackId(index);
  _items[static_cast<size_t>(index)] = stack;
  ++_occupiedSlots;
  RaiseAdded(stack, count, sendToNetwork);
}

template <class T>
int ItemsHolder<T>::RemoveAny(const ItemPtr& item, int count, bool sendToNetwork) {
  if (!item || count <= 0) return 0;
  ItemPtr wanted = item;  // `item` may be the very slot that is emptied
  int removed = 0;
  for (int i = 0; i < static_cast<int>(_items.size()) && removed < count; ++i) {
    ItemPtr slot = GetByIndex(i);
    if (slot && slot->IsSameItem(*wanted)) removed += ItemsHolder::RemoveByIndex(i, count - removed, sendToNetwork);
  }
  return removed;
}

template <class T>
int ItemsHolder<T>::RemoveByIndex(int index, int count, bool sendToNetwork) {
  ItemPtr slot = GetByIndex(index);
  if (!slot || count <= 0) return 0;
  int held = slot->StackCount();
  int removed = std::min(held, count);
  slot->SetStackCount(held - removed);
  if (removed == held) {
    _items[static_cast<size_t>(index)] = nullptr;
    --_occupiedSlots;
  }
  RaiseRemoved(slot, removed, sendToNetwork);
  return removed;
}

template <class T>
void ItemsHolder<T>::Clear(bool sendToNetwork) {
  for (size_t i = 0; i < _items.size(); ++i) {
    ItemPtr slot = std::exchange(_items[i], nullptr);
    if (!slot) continue;
    int held = slot->StackCount();
    slot->SetStackCount(0);
    --_occupiedSlots;
    RaiseRemoved(slot, held, sendToNetwork);
  }
}

template <class T>
typename ItemsHolder<T>::ItemPtr ItemsHolder<T>::GetFirst() const {
  ItemPtr first = GetByIndex(NextOccupied(0));
  return first ? ItemPtr(first->Clone()) : nullptr;
}

template <class T>
int ItemsHolder<T>::CanHoldCount(const T& item) const {
  int count = FreeSlots() * item.MaxStackCount();
  for (const ItemPtr& slot : _items) {
    if (slot && slot->IsSameItem(item)) count += Room(*slot);
  }
  return count;
}

}  // namespace Qel::KitloCore
