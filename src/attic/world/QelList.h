// A view of somebody's list that can refuse changes. The list must outlive it.
#pragma once

#include <algorithm>
#include <stdexcept>
#include <vector>

namespace Qel::Quarvo {

template <class T>
class QelList {
 public:
  QelList(std::vector<T>& list, bool isReadOnly) : _list(&list), _isReadOnly(isReadOnly) {}

  int Count() const { return int(_list->size()); }
  bool IsReadOnly() const { return _isReadOnly; }
  bool Contains(const T& item) const { return std::ranges::find(*_list, item) != _list->end(); }
  template <class Predicate>
  bool Exists(Predicate predicate) const {
    return std::ranges::any_of(*_list, predicate);
  }
  const T& operator[](int index) const { return _list->at(size_t(index)); }
  auto begin() const { return _list->cbegin(); }
  auto end() const { return _list->cend(); }

  // Changes throw std::logic_error when the view is read-only.
  void Add(T item) { Changeable().push_back(std::move(item)); }
  void Clear() { Changeable().clear(); }
  void Set(int index, T value) { Changeable().at(size_t(index)) = std::move(value); }
  bool Remove(const T& item) {  // the first equal one
    std::vector<T>& list = Changeable();
    auto place = std::ranges::find(list, item);
    if (place == list.end()) return false;
    list.erase(place);
    return true;
  }

 private:
  std::vector<T>& Changeable() {
    if (_isReadOnly) throw std::logic_error("not implemented: the list is read-only");
    return *_list;
  }

  std::vector<T>* _list;
  bool _isReadOnly;
};

}  // namespace Qel::Quarvo
