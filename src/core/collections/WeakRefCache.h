// Values by name that live only as long as somebody else holds them. One thread.
#pragma once

#include <map>
#include <memory>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "core/DebugQel.h"

namespace Qel::Core {

template <class T>
class WeakRefCache {
 public:
  using Value = std::shared_ptr<T>;

  // Null when there is no such value, or nobody held it any more: then its name is forgotten.
  Value TryGetValue(const std::string& key) {
    const auto found = _cache.find(key);
    if (found == _cache.end()) return nullptr;
    Value value = found->second.lock();
    if (!value) {
      _cache.erase(found);
      DebugQel::LogError("Isnt alive anymore.");
    }
    return value;
  }
  Value At(const std::string& key) {
    if (Value value = TryGetValue(key)) return value;
    throw std::out_of_range("There is no " + key);
  }
  bool ContainsKey(const std::string& key) { return TryGetValue(key) != nullptr; }

  void Set(const std::string& key, const Value& value) { _cache[key] = value; }
  void Add(const std::string& key, const Value& value) {  // std::invalid_argument when the name is taken
    if (!_cache.try_emplace(key, value).second) throw std::invalid_argument("There is already a " + key);
  }
  bool Remove(const std::string& key) { return _cache.erase(key) > 0; }
  void Clear() { _cache.clear(); }

  // --- What still lives
  std::vector<std::pair<std::string, Value>> All() const {
    std::vector<std::pair<std::string, Value>> all;
    for (const auto& [key, weak] : _cache)
      if (Value value = weak.lock()) all.emplace_back(key, std::move(value));
    return all;
  }
  int Count() const { return static_cast<int>(All().size()); }
  std::vector<std::string> Keys() const {
    std::vector<std::string> keys;
    for (auto& [key, value] : All()) keys.push_back(std::move(key));
    return keys;
  }
  std::vector<Value> Values() const {
    std::vector<Value> values;
    for (auto& [key, value] : All()) values.push_back(std::move(value));
    return values;
  }

 private:
  std::map<std::string, std::weak_ptr<T>> _cache;
};

}  // namespace Qel::Core
