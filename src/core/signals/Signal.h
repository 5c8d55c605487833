// The game's event channels. Any thread may subscribe, unsubscribe and fire; handlers run on the thread that fires.
//
// Handlers are called in order of their slots; a freed slot is reused before a new one is taken. One that unsubscribes
// during a Fire is not called any more, unless its call is already running on another thread. The signal must outlive
// its Fire. Fire allocates nothing.
#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/base/Delegate.h"

namespace Qel::Core {

class SignalBase {
 public:
  SignalBase(const SignalBase&) = delete;
  SignalBase& operator=(const SignalBase&) = delete;

  void Clear();  // removes every handler and forgets that the signal fired
  void ResetSignalState() { _wasCalled.store(false, std::memory_order_relaxed); }
  int Count() const { return _count.load(std::memory_order_relaxed); }
  bool WasCalled() const { return _wasCalled.load(std::memory_order_relaxed); }
  int Capacity() const { return _capacity; }
  std::recursive_mutex& SyncRoot() { return _lock; }
  std::weak_ptr<const void> Life() const { return _life.Ref(); }

 protected:
  using AnyCall = void (*)();

  struct Handler {
    void* Target;
    AnyCall Call;
  };

  // One handler, read without the lock while others write: the version is odd during a change and differs after it.
  class Slot {
   public:
    Handler Read() const {
      for (;;) {
        uint32_t version = _version.load(std::memory_order_acquire);
        Handler handler{_target.load(std::memory_order_acquire), _call.load(std::memory_order_acquire)};
        if (!(version & 1) && _version.load(std::memory_order_relaxed) == version) return handler;
      }
    }
    void Write(Handler handler);

   private:
    std::atomic<uint32_t> _version = 0;
    std::atomic<void*> _target = nullptr;
    std::atomic<AnyCall> _call = nullptr;
  };

  struct Block {  // blocks never move, so that a Fire always reads the live slots
    explicit Block(int size) : Size(size), Slots(new Slot[size]) {}
    int Size;
    std::unique_ptr<Slot[]> Slots;
    std::unique_ptr<Block> Next;
  };

  explicit SignalBase(int capacity);
  ~SignalBase() = default;

  void Add(Handler handler);
  void RemoveFirst(Handler handler);

  template <class Visit>
  void VisitHandlers(Visit visit) {
    const std::unique_ptr<Block>* next = &_blocks;
    for (int left = Begin(); left > 0;) {
      const Block& block = **next;
      for (int i = 0; i < block.Size && left > 0; i++, left--)
        if (Handler handler = block.Slots[i].Read(); handler.Call) visit(handler);
      next = &block.Next;
    }
  }
  static void LogFailure();  // inside a catch block

 private:
  int Begin();  // marks the signal as fired; how many slots may hold a handler
  Slot& At(int index);

  std::recursive_mutex _lock;
  std::unique_ptr<Block> _blocks;
  std::vector<int> _emptyIndexes;  // freed below _maxIndex, oldest first from _firstEmpty on
  size_t _firstEmpty = 0;
  int _capacity;
  int _maxIndex = -1;
  std::atomic<int> _count = 0;
  std::atomic<bool> _wasCalled = false;
  ListLife _life;
};

template <class... A>
class Signal : public SignalBase {
 public:
  using Delegate = Engine::Delegate<A...>;

  explicit Signal(int capacity = 512) : SignalBase(capacity) {}

  void Subscribe(Delegate handler) {  // twice = called twice
    if (handler) Add(Erase(handler));
  }
  void Unsubscribe(Delegate handler) {  // the first equal one; an unknown one is ignored
    if (handler) RemoveFirst(Erase(handler));
  }

  // A handler that throws ends the call; the exception reaches the caller.
  void Fire(A... a) {
    VisitHandlers([&](Handler handler) { Call(handler, a...); });
  }
  // A handler that throws is logged and the next one is called: for phases of the game, ticks and block changes.
  void FireGuarded(A... a) {
    VisitHandlers([&](Handler handler) {
      try {
        Call(handler, a...);
      } catch (...) {
        LogFailure();
      }
    });
  }

 private:
  static Handler Erase(Delegate handler) { return {handler.Target(), reinterpret_cast<AnyCall>(handler.Function())}; }
  template <class... B>
  static void Call(Handler handler, B&... b) {
    reinterpret_cast<typename Delegate::Call>(handler.Call)(handler.Target, b...);
  }
};

// A signal that calls late subscribers at once, once it has fired. It does so inside its lock: such a handler must not
// wait for another thread that needs the same signal.
class BufferedSignal {
 public:
  using Delegate = Engine::Delegate<>;

  explicit BufferedSignal(int capacity = 512) : _signal(capacity) {}

  void Subscribe(Delegate handler);
  void Unsubscribe(Delegate handler) { _signal.Unsubscribe(handler); }
  void Fire() { _signal.Fire(); }
  void FireGuarded() { _signal.FireGuarded(); }
  void Clear() { _signal.Clear(); }
  void ResetSignalState() { _signal.ResetSignalState(); }  // late subscribers wait for the next Fire again
  int Count() const { return _signal.Count(); }
  std::weak_ptr<const void> Life() const { return _signal.Life(); }

 private:
  Signal<> _signal;
};

}  // namespace Qel::Core
