// An array that doubles when it is full, for code that works on the memory itself. Elements must be cheap to make: the
// spare ones exist already.
#pragma once

#include <algorithm>
#include <span>
#include <vector>

namespace Qel::Core {

template <class T>
class ResizableArray {
 public:
  explicit ResizableArray(int initialCapacity = 4) : _array(size_t(std::max(initialCapacity, 0))) {}

  int Count() const { return _count; }
  std::span<T> InternalArray() { return _array; }  // may be longer than Count(); good until the next Add()

  void Add(T element) {
    if (size_t(_count) == _array.size()) _array.resize(std::max<size_t>(_array.size() * 2, 1));
    _array[size_t(_count++)] = std::move(element);
  }

 private:
  std::vector<T> _array;
  int _count = 0;
};

}  // namespace Qel::Core
