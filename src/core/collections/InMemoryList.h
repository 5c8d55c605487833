// A list with pending changes: while it is walked, elements can be marked deleted or appended; Save applies that in the
// same order after the walk.
#pragma once

#include <algorithm>
#include <utility>
#include <vector>

namespace Qel::Core {

template <class TValue>
class InMemoryList {
 public:
  InMemoryList() = default;
  explicit InMemoryList(int initialSize) { _table.reserve(size_t(initialSize)); }

  // --- At once, not while the list is walked
  void Add(TValue value) { _table.push_back(std::move(value)); }
  bool Remove(const TValue& value) {  // the first one, and all pending changes of it
    std::erase_if(_deleteUpdate, [&](const auto& change) { return change.second == value; });
    return Erase(value);
  }

  // --- With Save
  void Delete(const TValue& value) { _deleteUpdate.emplace_back(DeleteKey, value); }  // the first one
  void Update(const TValue& value) { _deleteUpdate.emplace_back(UpdateKey, value); }  // appends
  void Save() {
    for (auto& [change, value] : std::exchange(_deleteUpdate, {}))
      change == UpdateKey ? Add(std::move(value)) : void(Erase(value));
  }

  int RawCount() const { return int(_table.size()); }
  TValue& operator[](int index) { return _table.at(size_t(index)); }
  std::vector<TValue>& GetValues() { return _table; }
  auto begin() const { return _table.begin(); }
  auto end() const { return _table.end(); }

 private:
  enum Change : unsigned char { DeleteKey, UpdateKey };

  bool Erase(const TValue& value) {
    const auto found = std::ranges::find(_table, value);
    if (found == _table.end()) return false;
    _table.erase(found);
    return true;
  }

  std::vector<TValue> _table;
  std::vector<std::pair<Change, TValue>> _deleteUpdate;
};

}  // namespace Qel::Core
