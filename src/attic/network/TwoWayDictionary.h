// A table of pairs that finds each side by the other one.
#pragma once

#include <stdexcept>
#include <unordered_map>

namespace Qel::Quarvo {

template <class K, class V>
class TwoWayDictionary {
 public:
  // Adds a pair. Throws std::invalid_argument, and changes nothing, if one of the two belongs to another pair.
  void Update(const K& key, const V& value) {
    const V* oldValue = TryGetValue(key);
    const auto oldKey = _inverse.find(value);
    if ((oldValue && *oldValue != value) || (oldKey != _inverse.end() && oldKey->second != key))
      throw std::invalid_argument("One side of the pair has another partner");
    _direct.insert_or_assign(key, value);
    _inverse.insert_or_assign(value, key);
  }
  const V* TryGetValue(const K& key) const {  // null: there is none
    const auto found = _direct.find(key);
    return found == _direct.end() ? nullptr : &found->second;
  }
  void RemoveKey(const K& key) {
    if (const auto pair = _direct.extract(key)) _inverse.erase(pair.mapped());
  }
  void RemoveValue(const V& value) {
    if (const auto pair = _inverse.extract(value)) _direct.erase(pair.mapped());
  }

 private:
  std::unordered_map<K, V> _direct;
  std::unordered_map<V, K> _inverse;
};

}  // namespace Qel::Quarvo
