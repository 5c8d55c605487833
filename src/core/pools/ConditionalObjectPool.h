// Pooled objects of different sizes (mesh buffers, growable arrays, bytes). A request gets the smallest that is large
// enough. T tells its size with GetConditionalValue(); what it holds from its last use is not cleared. Any thread.
#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "core/jobs/ShortLock.h"
#include "core/pools/Pooled.h"

namespace Qel::Core {

template <class T>
class ConditionalObjectPool {
 public:
  using Factory = std::function<std::unique_ptr<T>(int size)>;

  explicit ConditionalObjectPool(Factory create) : _create(std::move(create)), _store(std::make_shared<Store>()) {}
  ~ConditionalObjectPool() { Clear(); }
  ConditionalObjectPool(const ConditionalObjectPool&) = delete;

  // When all are too small, the caller gets the smallest and makes it grow.
  Pooled<T> Get(int size) { return HandOut(_store->TryTake(size, true), size); }
  // When all are too small, a new one is made.
  Pooled<T> GetAtLeast(int size) { return HandOut(_store->TryTake(size, false), size); }

  int TotalCount() const { return _store->Count(); }
  void Clear() { _store->Clear(); }  // for good: from now on nothing is kept

 private:
  class Store final : public Detail::PoolStore<T> {
   public:
    Store() : Detail::PoolStore<T>(false) { Detail::TellOfPool(typeid(T), "InitCache()"); }

    std::unique_ptr<T> TryTake(int size, bool orSmallest) {
      std::lock_guard lock(_lock);
      auto found = std::ranges::lower_bound(_free, size, {}, &Entry::Size);
      if (found == _free.end() && orSmallest) found = _free.begin();
      if (found == _free.end()) return nullptr;
      std::unique_ptr<T> object = std::move(found->Object);
      _free.erase(found);
      return object;
    }

    void Put(std::unique_ptr<T> object) override {
      int size = object->GetConditionalValue();
      {
        std::lock_guard lock(_lock);
        if (!_isCleared) {
          _free.insert(std::ranges::lower_bound(_free, size, {}, &Entry::Size), {size, std::move(object)});
          return;
        }
      }
      Detail::TellOfPool(typeid(T), "Put() during clearing");
    }

    int Count() {
      std::lock_guard lock(_lock);
      return static_cast<int>(_free.size());
    }

    void Clear() {
      std::vector<Entry> gone;  // destroyed without the lock
      bool wasCleared;
      {
        std::lock_guard lock(_lock);
        wasCleared = std::exchange(_isCleared, true);
        gone.swap(_free);
      }
      Detail::TellOfPool(typeid(T), wasCleared ? "Clear(): clear while clearing" : "Clearing {0} objects",
                         int(gone.size()));
    }

   private:
    struct Entry {
      int Size;
      std::unique_ptr<T> Object;
    };

    ShortLock _lock;
    std::vector<Entry> _free;  // by size, ascending; of equal ones the one returned last comes first
    bool _isCleared = false;
  };

  Pooled<T> HandOut(std::unique_ptr<T> object, int size) {
    if (!object) object = Detail::Initialize(_create(size));
    return Detail::HandOut(std::move(object), _store);
  }

  Factory _create;
  std::shared_ptr<Store> _store;
};

}  // namespace Qel::Core
