// Costly objects are used again instead of being made anew. Any thread, unless a pool is for the main thread only.
//
// Get hands out an owner that gives the object back when it dies, on whichever thread that is; what belongs to the main
// thread travels there first. A pool may die before its objects: they are then destroyed when they come back.
// OnPoolInitialize (once, after creation), OnGetFromPool and OnPutToPool are called where T has them; fields that
// belong to one use are reset in OnGetFromPool.
#pragma once

#include <algorithm>
#include <functional>
#include <iterator>
#include <memory>
#include <mutex>
#include <vector>

#include "core/jobs/ShortLock.h"
#include "core/pools/Pooled.h"

namespace Qel::Core {

struct PoolOptions {
  int MaxCapacity = 0;
  bool OverflowEnabled = true;       // without it, what comes back to a full pool is destroyed
  bool IsForMainThreadOnly = false;  // for pools of views
};

template <class T>
class ObjectPool {
 public:
  using Factory = std::function<std::unique_ptr<T>()>;

  explicit ObjectPool(
      PoolOptions options = {}, Factory create = [] { return std::make_unique<T>(); })
      : _create(std::move(create)), _store(std::make_shared<Store>(options)) {}
  ~ObjectPool() { Clear(); }
  ObjectPool(const ObjectPool&) = delete;

  Pooled<T> Get() {
    return GetMatching([](const T&) { return true; });
  }
  // The free object that fits and was returned last, else a new one.
  template <class Test>
  Pooled<T> GetMatching(Test fits) {
    std::unique_ptr<T> object = _store->TryTake(fits);
    if (!object) object = Detail::Initialize(_create());
    return Detail::HandOut(std::move(object), _store);
  }

  int Count() const { return _store->Count(); }
  void Resize(int newMaxSize) { _store->Resize(newMaxSize); }
  void Clear() { _store->Clear(); }  // for good: from now on nothing is kept

 private:
  class Store final : public Detail::PoolStore<T> {
   public:
    explicit Store(PoolOptions options) : Detail::PoolStore<T>(options.IsForMainThreadOnly), _options(options) {
      Detail::TellOfPool(typeid(T), "InitCacheContainer. MaxCapacity={0}", options.MaxCapacity);
    }

    template <class Test>
    std::unique_ptr<T> TryTake(Test& fits) {
      std::lock_guard lock(_lock);
      for (size_t i = _free.size(); i-- > 0;) {
        if (!fits(*_free[i])) continue;
        std::unique_ptr<T> object = std::move(_free[i]);
        _free.erase(_free.begin() + static_cast<std::ptrdiff_t>(i));
        return object;
      }
      return nullptr;
    }

    void Put(std::unique_ptr<T> object) override {
      std::vector<std::unique_ptr<T>> shed;  // destroyed without the lock
      if (const char* refusal = Keep(std::move(object), shed)) Detail::TellOfPool(typeid(T), refusal, SHED_AT_ONCE);
    }

    int Count() {
      std::lock_guard lock(_lock);
      return static_cast<int>(_free.size());
    }

    void Resize(int newMaxSize) {
      Detail::TellOfPool(typeid(T), "Resizing to {0}", newMaxSize);
      std::vector<std::unique_ptr<T>> shed;
      std::lock_guard lock(_lock);
      _options.MaxCapacity = newMaxSize;
      if (auto size = static_cast<int>(_free.size()); !_options.OverflowEnabled && size > newMaxSize)
        Shed(shed, static_cast<size_t>(size - newMaxSize));
    }

    void Clear() {
      std::vector<std::unique_ptr<T>> shed;
      bool wasCleared;
      {
        std::lock_guard lock(_lock);
        wasCleared = std::exchange(_isCleared, true);
        shed.swap(_free);
      }
      Detail::TellOfPool(typeid(T), wasCleared ? "Clear() during clearing" : "Clearing {0} objects", int(shed.size()));
    }

   private:
    static constexpr int SHED_AT_ONCE = 32;

    // Returns null, or why the object was not kept.
    const char* Keep(std::unique_ptr<T> object, std::vector<std::unique_ptr<T>>& shed) {
      std::lock_guard lock(_lock);
      const bool hasRoom = _options.OverflowEnabled || static_cast<int>(_free.size()) < _options.MaxCapacity;
      if (hasRoom && !_isCleared) return _free.push_back(std::move(object)), nullptr;
      shed.push_back(std::move(object));
      if (_isCleared) return "Put() during clearing";
      if (_free.size() <= SHED_AT_ONCE) return "Object removed from pool due to max size overflow";
      Shed(shed, SHED_AT_ONCE);
      return "Cache clear due to unused objects greater than {0}";
    }

    void Shed(std::vector<std::unique_ptr<T>>& to, size_t count) {
      std::move(_free.end() - static_cast<std::ptrdiff_t>(count), _free.end(), std::back_inserter(to));
      _free.resize(_free.size() - count);
    }

    ShortLock _lock;
    PoolOptions _options;
    std::vector<std::unique_ptr<T>> _free;
    bool _isCleared = false;
  };

  Factory _create;
  std::shared_ptr<Store> _store;
};

}  // namespace Qel::Core
