// A list that keeps the order of its items, each of which can also be found by a key. Main thread.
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
  virtual TKey Get(const TItem& item) const = 0;  // an item's key never changes
};

template <class TItem, class TKey>
class KeyValueCollection {
 public:
  explicit KeyValueCollection(const IHashKeyGetter<TItem, TKey>& hashKeyGetter) : _hashKeyGetter(hashKeyGetter) {}
  KeyValueCollection(int capacity, const IHashKeyGetter<TItem, TKey>& hashKeyGetter) : _hashKeyGetter(hashKeyGetter) {
    _set.reserve(size_t(capacity));
  }

  int Count() const { return int(_collection.size()); }
  auto begin() const { return _collection.cbegin(); }
  auto end() const { return _collection.cend(); }
  bool ContainsKey(const TKey& key) const { return _set.contains(key); }

  void Enqueue(TItem item) {  // does nothing if the key is known
    const auto [place, isNew] = _set.try_emplace(_hashKeyGetter.Get(item));
    if (isNew) place->second = _collection.insert(_collection.end(), std::move(item));
  }
  TItem Dequeue() {  // takes out the last item; the list must not be empty
    assert(!_collection.empty());
    return Take(_set.find(_hashKeyGetter.Get(_collection.back())));
  }

  // Returns a function: each call takes out the next item whose key is not in `protectedKeys`, until there is none. The
  // caller may stop before the end. `protectedKeys`: any set that has contains().
  template <class Keys>
  auto ClearUnprotected(const Keys& protectedKeys) {
    std::vector<TKey> keys;
    for (const TItem& item : _collection)
      if (const TKey key = _hashKeyGetter.Get(item); !protectedKeys.contains(key)) keys.push_back(key);
    return [this, keys = std::move(keys), next = size_t(0)]() mutable -> std::optional<TItem> {
      while (next < keys.size())
        if (const auto place = _set.find(keys[next++]); place != _set.end()) return Take(place);
      return std::nullopt;
    };
  }

 private:
  using Items = std::pmr::list<TItem>;
  using Places = std::pmr::unordered_map<TKey, typename Items::iterator>;

  TItem Take(typename Places::iterator place) {
    TItem item = std::move(*place->second);
    _collection.erase(place->second);
    _set.erase(place);
    return item;
  }

  std::pmr::unsynchronized_pool_resource _memory;  // gives the memory of old items to new ones
  Items _collection{&_memory};
  Places _set{&_memory};
  const IHashKeyGetter<TItem, TKey>& _hashKeyGetter;
};

}  // namespace Qel::Quarvo
