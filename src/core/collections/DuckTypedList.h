// A list that usually holds one element and keeps that inline; the second one makes it allocate.
#pragma once

#include <algorithm>
#include <optional>
#include <span>
#include <stdexcept>
#include <utility>
#include <vector>

namespace Qel::Core {

// Elements live either in _item or in _list, never in both. begin and end point into whichever is
// in use, and the other methods work on that range. Insert does the move from _item to _list when
// a second element comes; removing elements does not move the rest back. Adding or removing can
// invalidate pointers and references to elements.
template <class T>
class DuckTypedList {
 public:
  DuckTypedList() = default;
  DuckTypedList(T item) : _item(std::move(item)) {}
  explicit DuckTypedList(std::vector<T> list) {
    if (list.size() == 1)
      _item = std::move(list[0]);
    else
      _list = std::move(list);
  }

  int Count() const { return static_cast<int>(end() - begin()); }
  // Tells where the elements are, not how many: true for an empty list, and false when _list has
  // shrunk to one element.
  bool IsSingle() const { return _list.empty(); }  // nothing beyond the inline element
  T* begin() { return _item ? &*_item : _list.data(); }
  T* end() { return _item ? &*_item + 1 : _list.data() + _list.size(); }
  // The const versions borrow the others, which change nothing.
  const T* begin() const { return const_cast<DuckTypedList*>(this)->begin(); }
  const T* end() const { return const_cast<DuckTypedList*>(this)->end(); }

  T& operator[](int index) {  // std::out_of_range outside the list
    if (index < 0 || index >= Count()) throw std::out_of_range("index");
    return begin()[index];
  }
  const T& operator[](int index) const { return const_cast<DuckTypedList&>(*this)[index]; }
  int IndexOf(const T& item) const {
    const T* found = std::find(begin(), end(), item);
    return found == end() ? -1 : static_cast<int>(found - begin());
  }
  bool Contains(const T& item) const { return IndexOf(item) >= 0; }
  void CopyTo(std::span<T> array, int index) const {  // std::out_of_range when there is no room
    if (index < 0 || array.size() < size_t(index) + size_t(Count())) throw std::out_of_range("index");
    std::copy(begin(), end(), array.begin() + index);
  }

  void Add(T item) { Insert(Count(), std::move(item)); }
  // items must not be this list itself, since Add may move the elements while they are walked.
  template <class Items>
  void AddRange(const Items& items) {
    for (const T& item : items) Add(item);
  }
  void Insert(int index, T item) {
    if (index < 0 || index > Count()) throw std::out_of_range("index");
    // A vector that has allocated keeps its memory when emptied, so such a list goes on using it
    // instead of the inline place.
    if (Count() == 0 && _list.capacity() == 0) {
      _item = std::move(item);
      return;
    }
    // The inline element moves over first, so that index means the same in the vector: with A
    // inline, inserting B at 0 gives A, then B, A.
    if (_item) _list.push_back(*std::exchange(_item, std::nullopt));
    _list.insert(_list.begin() + index, std::move(item));
  }
  // The bare element access is there for its range check, which throws before anything is removed.
  // For an inline element that leaves 0 as the only index.
  void RemoveAt(int index) {
    (*this)[index];
    if (_item)
      _item.reset();
    else
      _list.erase(_list.begin() + index);
  }
  bool Remove(const T& item) {
    int index = IndexOf(item);
    if (index >= 0) RemoveAt(index);
    return index >= 0;
  }
  // The vector keeps its capacity, so after it was used the next element goes there again.
  void Clear() {
    _item.reset();
    _list.clear();
  }

 private:
  std::optional<T> _item;
  std::vector<T> _list;  // used once there was a second element
};

}  // namespace Qel::Core
