// A list of handlers, called in order of adding on the thread that raises.
//
// Handlers may be added, removed and raised from any thread, also from a handler that is running: added ones wait for
// the next Raise, removed ones are not called any more. The event itself may be destroyed while it is being raised.
// Remove does not wait for a call that is running on another thread. An exception ends the Raise and reaches its
// caller. An event that never had a handler costs one pointer.
#pragma once
#include <atomic>
#include <cstdint>
#include <functional>
#include <utility>

#include "engine/base/Delegate.h"

namespace Qel::Engine {

namespace Detail {

struct EventEntry {  // shared by all versions of the list it is in
  using AnyCall = void (*)();
  EventEntry(void* target, AnyCall call) : Target(target), Call(call) {}
  virtual ~EventEntry() = default;

  std::atomic<uint32_t> Users{1};
  std::atomic<bool> IsLive{true};
  void* Target;
  AnyCall Call;
};

struct EventList;  // immutable once published
struct EventCore;  // the current list and its lock

class EventSnapshot {  // keeps one version of the list, and everything in it, valid
 public:
  explicit EventSnapshot(const std::atomic<EventCore*>& core);
  EventSnapshot(const EventSnapshot&) = delete;
  ~EventSnapshot();
  EventEntry* const* begin() const { return _begin; }
  EventEntry* const* end() const { return _end; }

 private:
  EventList* _list;
  EventEntry *const *_begin, *const *_end;
};

}  // namespace Detail

// Detaches its handler when it dies. May outlive the event.
class Subscription {
 public:
  Subscription() = default;
  Subscription(Subscription&& other) noexcept
      : _core(std::exchange(other._core, nullptr)), _entry(std::exchange(other._entry, nullptr)) {}
  Subscription& operator=(Subscription&& other) noexcept {
    std::swap(_core, other._core);
    std::swap(_entry, other._entry);
    other.Detach();
    return *this;
  }
  ~Subscription() { Detach(); }

  void Detach();
  explicit operator bool() const { return _entry != nullptr; }

 private:
  friend class EventBase;
  Subscription(Detail::EventCore* core, Detail::EventEntry* entry) : _core(core), _entry(entry) {}

  Detail::EventCore* _core = nullptr;
  Detail::EventEntry* _entry = nullptr;
};

class EventBase {  // what does not depend on the signature
 public:
  EventBase() = default;
  EventBase(const EventBase&) = delete;
  EventBase& operator=(const EventBase&) = delete;
  ~EventBase();

  void Clear();
  bool IsEmpty() const { return Count() == 0; }
  size_t Count() const;

 protected:
  void AddEntry(Detail::EventEntry* entry);  // takes over the caller's reference
  void RemoveLast(void* target, Detail::EventEntry::AnyCall call);
  Subscription Attach(Detail::EventEntry* entry);

  std::atomic<Detail::EventCore*> _core{nullptr};
};

template <class... A>
class Event : public EventBase {
 public:
  void Add(Delegate<A...> handler) {  // duplicates are kept and run twice
    if (handler) AddEntry(new Detail::EventEntry(handler.Target(), Erase(handler.Function())));
  }
  void Remove(Delegate<A...> handler) {  // the last equal one; an unknown one is ignored
    RemoveLast(handler.Target(), Erase(handler.Function()));
  }
  [[nodiscard]] Subscription Subscribe(Delegate<A...> handler) {
    return handler ? Attach(new Detail::EventEntry(handler.Target(), Erase(handler.Function()))) : Subscription();
  }
  [[nodiscard]] Subscription Subscribe(std::function<void(A...)> handler) {
    return Attach(new FunctionEntry(std::move(handler)));
  }
  void Raise(A... a) {
    if (!_core.load(std::memory_order_acquire)) return;
    Detail::EventSnapshot handlers(_core);
    for (Detail::EventEntry* entry : handlers)
      if (entry->IsLive.load(std::memory_order_acquire))
        reinterpret_cast<typename Delegate<A...>::Call>(entry->Call)(entry->Target, a...);
  }

 private:
  static Detail::EventEntry::AnyCall Erase(typename Delegate<A...>::Call call) {
    return reinterpret_cast<Detail::EventEntry::AnyCall>(call);
  }
  struct FunctionEntry final : Detail::EventEntry {
    explicit FunctionEntry(std::function<void(A...)> function)
        : EventEntry(this, Erase([](void* self, A... a) {
                       static_cast<FunctionEntry*>(self)->Function(static_cast<A&&>(a)...);
                     })),
          Function(std::move(function)) {}
    std::function<void(A...)> Function;
  };
};

}  // namespace Qel::Engine
