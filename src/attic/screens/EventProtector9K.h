// An event that takes each subscriber only once, with all his handlers. Main thread.
#pragma once

#include <algorithm>
#include <functional>
#include <vector>

#include "engine/base/Event.h"

namespace Qel::Quarvo {

template <class... A>
class EventProtector9K {
 public:
  template <class... H>
  bool Subscribe(const void* subscriber, H... handlers) {  // false: known already
    if (std::ranges::any_of(_entries, [&](const Entry& entry) { return entry.Who == subscriber; })) return false;
    (_entries.push_back({subscriber, _event.Subscribe(std::function<void(A...)>(std::move(handlers)))}), ...);
    return true;
  }
  void Unsubscribe(const void* subscriber) {
    std::erase_if(_entries, [&](const Entry& entry) { return entry.Who == subscriber; });
  }
  void RaiseEvent(A... arguments) { _event.Raise(arguments...); }
  void Clear() { _entries.clear(); }

 private:
  struct Entry {
    const void* Who;
    Engine::Subscription Token;
  };
  Engine::Event<A...> _event;
  std::vector<Entry> _entries;
};

}  // namespace Qel::Quarvo
