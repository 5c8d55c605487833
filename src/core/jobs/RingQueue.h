// First in, first out, in one block of memory that grows and is then reused. Not synchronised.
#pragma once

#include <cstddef>
#include <utility>
#include <vector>

namespace Qel::Core {

template <class T>
class RingQueue {
 public:
  size_t Size() const { return _size; }
  bool IsEmpty() const { return _size == 0; }
  T& operator[](size_t index) { return _items[(_first + index) & (_items.size() - 1)]; }

  void Push(T item) {
    if (_size == _items.size()) Grow();
    _items[(_first + _size++) & (_items.size() - 1)] = std::move(item);
  }
  T Pop() {
    T item = std::move(_items[_first]);
    _items[_first] = T();
    _first = (_first + 1) & (_items.size() - 1);
    _size--;
    return item;
  }

 private:
  void Grow() {
    std::vector<T> larger(_items.empty() ? 16 : _items.size() * 2);
    for (size_t i = 0; i < _size; i++) larger[i] = std::move((*this)[i]);
    _items = std::move(larger);
    _first = 0;
  }

  std::vector<T> _items;  // a power of two
  size_t _first = 0, _size = 0;
};

}  // namespace Qel::Core
