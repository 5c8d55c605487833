// One small value that outlives the program: a setting, a counter, a mark that something was seen.
//
// Any thread may read and set it; a read costs no look-up. The store is written on the main thread, at once when the
// value is set there. Then ValueChanged is raised, also when the value is the old one. Delete: main thread. When the
// whole store is emptied, this is back at its default.
#pragma once

#include <atomic>
#include <concepts>
#include <cstdint>
#include <mutex>
#include <string>

#include "engine/base/Event.h"

namespace Qel::Quarvo {

enum class PrefStorage : uint8_t {
  Plain,      // among the preferences, readable by anybody who finds the file
  Protected,  // among the credentials; only texts
};

struct PrefDate {  // to the second, kept as text
  int64_t UtcTicks = 0;
  bool operator==(const PrefDate&) const = default;
};

namespace Detail {

template <class T>
class SharedValue {  // read and written by any thread
 public:
  explicit SharedValue(const T& value) : _value(value) {}
  T Load() const { return _value.load(std::memory_order_relaxed); }
  void Store(const T& value) { _value.store(value, std::memory_order_relaxed); }

 private:
  std::atomic<T> _value;
};
template <>
class SharedValue<std::string> {
 public:
  explicit SharedValue(std::string value) : _value(std::move(value)) {}
  std::string Load() const {
    std::lock_guard guard(_lock);
    return _value;
  }
  void Store(std::string value) {
    std::lock_guard guard(_lock);
    _value = std::move(value);
  }

 private:
  mutable std::mutex _lock;
  std::string _value;
};

}  // namespace Detail

template <class T>
class PrefComponent {
 public:
  explicit PrefComponent(std::string key, T defaultValue = {}, PrefStorage storage = PrefStorage::Plain);
  PrefComponent(const PrefComponent&) = delete;
  PrefComponent& operator=(const PrefComponent&) = delete;

  T Get() const { return _cache.Load(); }  // the default while nothing is stored
  void Set(T value);
  void Increment() requires(std::integral<T> && !std::same_as<T, bool>) { Set(T(std::make_unsigned_t<T>(Get()) + 1)); }
  void Delete();
  bool HasKey() const { return _isSaved.load(std::memory_order_relaxed); }  // was ever stored, whatever the value
  const std::string& GetKey() const { return _key; }
  const T& GetDefault() const { return _default; }

  Engine::Event<const T&> ValueChanged;  // main thread

 private:
  void Recall();  // from the store

  const std::string _key;
  const T _default;
  const PrefStorage _storage;
  Detail::SharedValue<T> _cache;
  std::atomic<bool> _isSaved = false;
  Engine::Subscription _storeEmptied;
};

using BoolPrefComponent = PrefComponent<bool>;
using IntPrefComponent = PrefComponent<int>;
using FloatPrefComponent = PrefComponent<float>;
using StringPrefComponent = PrefComponent<std::string>;
using UintPrefComponent = PrefComponent<uint32_t>;
using LongPrefComponent = PrefComponent<int64_t>;
using DatePrefComponent = PrefComponent<PrefDate>;

extern template class PrefComponent<bool>;
extern template class PrefComponent<int>;
extern template class PrefComponent<float>;
extern template class PrefComponent<std::string>;
extern template class PrefComponent<uint32_t>;
extern template class PrefComponent<int64_t>;
extern template class PrefComponent<PrefDate>;

// A password that is checked and never read back: what is stored is a salted digest. Get() is empty without a lock.
class LockPrefComponent : public StringPrefComponent {
 public:
  explicit LockPrefComponent(std::string key);  // a plain password kept from before is replaced by its digest

  void Set(const std::string& password);  // the empty text takes the lock away
  bool Check(const std::string& password) const;
};

}  // namespace Qel::Quarvo
