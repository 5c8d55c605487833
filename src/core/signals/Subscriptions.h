// What one object listens to. Everything is detached by Clear() and when the object dies, also when the lists of
// handlers died before. It serves every kind of list: Event, Signal, BufferedSignal, FrameList, Latch, Registry.
//
//   _subscriptions.Add<&Self::OnTick>(clock.OnTick, this);
//
// Declare it last, so that no handler runs in an object that is half gone. One thread at a time.
#pragma once

#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/base/Event.h"

namespace Qel::Core {

// Tells whether a list of handlers still lives: a member of lists that are no events.
class ListLife {
 public:
  ListLife() = default;
  ListLife(const ListLife&) = delete;
  std::weak_ptr<const void> Ref() const { return _life; }

 private:
  std::shared_ptr<const void> _life = std::make_shared<char>();
};

class Subscriptions {
 public:
  Subscriptions() = default;
  Subscriptions(const Subscriptions&) = delete;
  Subscriptions& operator=(const Subscriptions&) = delete;
  ~Subscriptions() { Clear(); }

  template <auto Method, class List, class T>
  void Add(List& list, T* target) {
    if constexpr (std::is_base_of_v<Engine::EventBase, List>) {
      using Handler = decltype(HandlerOf(&List::Add));
      _all.push_back({.OfEvent = list.Subscribe(Handler::template Bind<Method>(target))});
    } else if constexpr (requires { &List::Subscribe; }) {
      using Handler = decltype(HandlerOf(&List::Subscribe));
      // The entry is noted first, because the list may call the handler at once, and that may clear all.
      Note(list, target, [](void* from, void* t) {
        static_cast<List*>(from)->Unsubscribe(Handler::template Bind<Method>(static_cast<T*>(t)));
      });
      list.Subscribe(Handler::template Bind<Method>(target));
    } else {
      using Handler = decltype(HandlerOf(&List::Add));
      Note(list, target, [](void* from, void* t) {
        static_cast<List*>(from)->Remove(Handler::template Bind<Method>(static_cast<T*>(t)));
      });
      list.Add(Handler::template Bind<Method>(target));
    }
  }

  void Add(Engine::Subscription made) { _all.push_back({.OfEvent = std::move(made)}); }  // from FrameLoop::AddHook

  void Clear() {
    for (auto all = std::exchange(_all, {}); !all.empty(); all.pop_back())
      if (const Entry& last = all.back(); !last.Life.expired()) last.Detach(last.List, last.Target);
  }
  bool IsEmpty() const { return _all.empty(); }

 private:
  struct Entry {
    Engine::Subscription OfEvent = {};  // knows by itself whether its event is still there
    std::weak_ptr<const void> Life = {};
    void (*Detach)(void* list, void* target) = nullptr;
    void *List = nullptr, *Target = nullptr;
  };

  template <class L, class H>
  static H HandlerOf(void (L::*)(H));

  template <class List, class T>
  void Note(List& list, T* target, void (*detach)(void*, void*)) {
    _all.push_back({.Life = list.Life(), .Detach = detach, .List = &list, .Target = target});
  }

  std::vector<Entry> _all;
};

}  // namespace Qel::Core
