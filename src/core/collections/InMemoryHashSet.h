// A set with pending changes: while it is walked, members can be added and removed; Save applies that after the walk.
#pragma once

#include <ranges>
#include <unordered_set>

#include "engine/base/Event.h"

namespace Qel::Core {

template <class TKey>
class InMemoryHashSet {
 public:
  Engine::Event<const TKey&> AddedToMainCollection;  // by Save

  // As after Save, but a pending member that the set holds already counts twice.
  int Count() const { return RawCount() + int(_added.size()) - int(_deleted.size()); }
  int RawCount() const { return int(_set.size()); }

  void Add(const TKey& key) {
    _deleted.erase(key);
    _added.insert(key);
  }
  bool Remove(const TKey& key) {  // false: the set does not hold it
    _added.erase(key);
    if (!_set.contains(key)) return false;
    _deleted.insert(key);
    return true;
  }
  bool RemoveUnsafe(const TKey& key) {  // removes at once: not while the set is walked
    _added.erase(key);
    _deleted.erase(key);
    return _set.erase(key) > 0;
  }
  void Save() {
    for (const TKey& key : _deleted) _set.erase(key);
    for (const TKey& key : _added)
      if (_set.insert(key).second) AddedToMainCollection.Raise(key);
    _deleted.clear();
    _added.clear();
  }
  void Clear() {
    _set.clear();
    _added.clear();
    _deleted.clear();
  }

  bool Contains(const TKey& key) const { return _set.contains(key) && !_deleted.contains(key); }  // without new members
  bool ContainsRaw(const TKey& key) const { return _set.contains(key) || _added.contains(key); }  // even if removed
  auto Members() const {  // as Contains says at each step of the walk
    return _set | std::views::filter([this](const TKey& key) { return !_deleted.contains(key); });
  }

 private:
  std::unordered_set<TKey> _set, _added, _deleted;
};

}  // namespace Qel::Core
