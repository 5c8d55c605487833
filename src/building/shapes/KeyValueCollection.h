// Things in the order in which they came, each of which can be found by a key taken from it. Main thread.
#pragma once

#include <cassert>
#include <list>
#include <memory_resource>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

namespace Qel::Quarvo {

template <class TItem, class TKey>
class IHashKeyGetter {
 public:
  virtual ~IHashKeyGetter() = default;
  virtual TKey Get(const TItem& item) const = 0;  // always the same for one item
};

template <class TItem, class TKey>
class KeyValueCollection {
 public:
  explicit KeyValueCollection(const IHashKeyGetter<TItem, TKey>& hashKeyGetter) : _hashKeyGetter(hashKeyGetter) {}
  KeyValueCollection(int capacity, const IHashKeyGetter<TItem, TKey>& hashKeyGetter) : _hashKeyGetter(hashKeyGetter) {
    _set.reserve(size_t(capacity));
  }

  int Count() const { return int(_collection.size()); }
  bool ContainsKey(const TKey& key) const { return _set.contains(key); }

  void Enqueue(TItem item) {  // unless there is one with its key
    const TKey key = _hashKeyGetter.Get(item);
    const auto [place, isNew] = _set.try_emplace(key);
    if (isNew) place->second = _collection.insert(_collection.end(), Entry{key, std::move(item)});
  }
  TItem Dequeue() {  // the one that came last; there must be one
    assert(!_collection.empty());
    return Take(_set.find(_collection.back().Key));
  }

  // Each call of what this returns takes out the next item whose key is not protected, until there is none. Who stops
  // before keeps the rest. `protectedKeys`: any set that has contains().
  template <class Keys>
  auto ClearUnprotected(const Keys& protectedKeys) {
    std::vector<TKey> keys;
    for (const Entry& entry : _collection)
      if (!protectedKeys.contains(entry.Key)) keys.push_back(entry.Key);
    return [this, keys = std::move(keys), next = size_t(0)]() mutable -> std::optional<TItem> {
      while (next < keys.size())
        if (const auto place = _set.find(keys[next++]); place != _set.end()) return Take(place);
      return std::nullopt;
    };
  }

 private:
  struct Entry {
    TKey Key;  // beside the item, which may lie anywhere
    TItem Item;
  };
  using Entries = std::pmr::list<Entry>;
  using Places = std::pmr::unordered_map<TKey, typename Entries::iterator>;

  TItem Take(typename Places::iterator place) {
    TItem item = std::move(place->second->Item);
    _collection.erase(place->second);
    _set.erase(place);
    return item;
  }

  std::pmr::unsynchronized_pool_resource _memory;  // what goes makes room for what comes
  Entries _collection{&_memory};
  Places _set{&_memory};
  const IHashKeyGetter<TItem, TKey>& _hashKeyGetter;
};

}  // namespace Qel::Quarvo
