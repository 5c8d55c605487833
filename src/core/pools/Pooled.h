// The owner of an object that came from a pool. Moves like a unique_ptr; when it dies or is reset, the object goes
// back, on the thread where that happens. Objects of the main thread travel there first.
#pragma once

#include <memory>
#include <type_traits>
#include <utility>

#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessorExtentions.h"
#include "core/pools/PoolLog.h"
#include "engine/base/MainThread.h"

namespace Qel::Core {

namespace Detail {

template <class T>
class PoolStore {
 public:
  explicit PoolStore(bool isForMainThreadOnly) : IsForMainThreadOnly(isForMainThreadOnly) {}
  virtual ~PoolStore() = default;
  virtual void Put(std::unique_ptr<T> object) = 0;

  const bool IsForMainThreadOnly;
};

template <class T>
void PutBack(PoolStore<T>& store, std::unique_ptr<T> object) {
  if constexpr (requires { object->OnPutToPool(); }) object->OnPutToPool();
  store.Put(std::move(object));
}

}  // namespace Detail

template <class T>
struct ReturnToPool {
  std::shared_ptr<Detail::PoolStore<T>> Store;  // outlives its pool

  void operator()(T* returned) const noexcept {
    std::unique_ptr<T> object(returned);
    try {
      if (!Store->IsForMainThreadOnly || Engine::IsMainThread()) return Detail::PutBack(*Store, std::move(object));
      Detail::TellOfPool(typeid(T), "An object will be moved to another thread");
      InvokeInMainThread(
          [store = Store, object = std::move(object)]() mutable { Detail::PutBack(*store, std::move(object)); });
    } catch (...) {
      DebugQel::LogCaught("An object could not be put back into its pool");
    }
  }
};

template <class T>
using Pooled = std::unique_ptr<T, ReturnToPool<T>>;

namespace Detail {

template <class T>
std::unique_ptr<T> Initialize(std::unique_ptr<T> object) {
  if constexpr (requires { object->OnPoolInitialize(); }) object->OnPoolInitialize();
  return object;
}

template <class T>
Pooled<T> HandOut(std::unique_ptr<T> object, std::shared_ptr<PoolStore<std::type_identity_t<T>>> store) {
  if constexpr (requires { object->OnGetFromPool(); }) object->OnGetFromPool();
  return Pooled<T>(object.release(), {std::move(store)});
}

}  // namespace Detail
}  // namespace Qel::Core
