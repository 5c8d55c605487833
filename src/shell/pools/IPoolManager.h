// The object pools of the game: byte buffers, and the kinds of objects that each folder has registered for a phase.
// Main thread, except the byte buffers, and Get for pools that are open to every thread.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <typeindex>
#include <vector>

#include "core/pools/ByteArrayPool.h"
#include "core/pools/ObjectPool.h"
#include "engine/base/Log.h"

namespace Qel::Quarvo {

enum class PoolPhase : uint8_t { Common, Menu, Game };  // Common: as long as the program runs

struct PoolLimits {
  int MaxCapacity = 0;    // 0 = no limit
  int PerRenderArea = 0;  // instead: times the square of the render distance
  bool IsForMainThreadOnly = true;
};

class IPoolManager {
 public:
  virtual ~IPoolManager() = default;

  // Registers a pool, once for each kind of object, by its owner. It exists while its phase lasts; an object that is
  // still out then is destroyed on its return. Services of a phase may register pools of that phase, in each one anew.
  template <class T>
  void Register(
      PoolPhase phase, PoolLimits limits = {},
      typename Core::ObjectPool<T>::Factory create = [] { return std::make_unique<T>(); }) {
    AddKind(typeid(T), phase, limits, [create = std::move(create)](Core::PoolOptions options) {
      return std::make_unique<PoolOf<T>>(options, create);
    });
  }
  // Takes an object from its pool. Throws std::logic_error outside the phase of the pool.
  template <class T>
  Core::Pooled<T> Get() {
    return static_cast<PoolOf<T>&>(Find(typeid(T))).Objects.Get();
  }
  // Takes the object that fits and was returned last, else a new one.
  template <class T, class Test>
  Core::Pooled<T> Get(Test fits) {
    return static_cast<PoolOf<T>&>(Find(typeid(T))).Objects.GetMatching(std::move(fits));
  }

  // Byte buffers of at least that size; they still hold old bytes.
  Core::Pooled<Core::ByteArray> GetByteArray(int size) { return _miscByteArrays.Get(size); }
  Core::Pooled<Core::ByteArray> GetByteArray(Core::ByteArraySize size) { return _miscByteArrays.Get(size); }
  Core::Pooled<Core::ByteArray> GetLargeByteArray() { return GetByteArray(Core::LargeByteArrayCapacity); }
  Core::Pooled<Core::ByteArray> GetSmallByteArray() { return GetByteArray(Core::SmallByteArrayCapacity); }

  virtual void InitializeMenu() = 0;
  virtual void CleanMenuElements() = 0;
  virtual void InitializeGame() = 0;
  virtual void CleanGameElements() = 0;
  virtual void Resize() = 0;  // the render distance has changed

  struct PoolCount {
    std::type_index Kind;
    int Free;      // waiting to be used again
    int64_t Size;  // bytes of one, without what it holds
  };
  virtual std::vector<PoolCount> Counts() const { return {}; }  // of all that are open now
  template <class T>
  void ShowSize(std::string_view name) {  // logs how many objects of that kind wait
    if (Core::DebugQel::CanPrint())
      Engine::Log::Info(std::string(name) + " size - " + std::to_string(Find(typeid(T)).Count()));
  }

 protected:
  struct AnyPool {
    virtual ~AnyPool() = default;
    virtual void Resize(int newMaxSize) = 0;
    virtual int Count() const = 0;
    virtual int64_t Size() const = 0;
  };
  using MakePool = std::function<std::unique_ptr<AnyPool>(Core::PoolOptions)>;

 private:
  template <class T>
  struct PoolOf final : AnyPool {
    PoolOf(Core::PoolOptions options, typename Core::ObjectPool<T>::Factory create)
        : Objects(options, std::move(create)) {}
    void Resize(int newMaxSize) override { Objects.Resize(newMaxSize); }
    int Count() const override { return Objects.Count(); }
    int64_t Size() const override { return int64_t(sizeof(T)); }
    Core::ObjectPool<T> Objects;
  };

  virtual void AddKind(std::type_index kind, PoolPhase phase, PoolLimits limits, MakePool make) = 0;
  virtual AnyPool& Find(std::type_index kind) = 0;

  Core::ByteArrayPool _miscByteArrays;
};

}  // namespace Qel::Quarvo
