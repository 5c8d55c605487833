// A value that tells its listeners when it changes. One thread.
#pragma once

#include <functional>
#include <utility>

#include "engine/base/Event.h"

namespace Qel::Core {

template <class T>
class ReactiveValue {
 public:
  using Listener = Engine::Delegate<const T&>;

  const T& Value() const { return _value; }
  bool Inited() const { return _inited; }  // has been set
  void SetValue(T value) {
    _inited = true;
    if (_value == value) return;
    _value = std::move(value);
    _listeners.Raise(_value);
  }

  // A listener that comes after the first SetValue is called at once.
  void AddListener(Listener listener) {
    _listeners.Add(listener);
    if (_inited) listener(_value);
  }
  void RemoveListener(Listener listener) { _listeners.Remove(listener); }
  [[nodiscard]] Engine::Subscription Subscribe(std::function<void(const T&)> listener) {
    if (_inited) listener(_value);
    return _listeners.Subscribe(std::move(listener));
  }
  void Dispose() {  // the value remains
    _listeners.Clear();
    _inited = false;
  }

 private:
  T _value{};
  bool _inited = false;
  Engine::Event<const T&> _listeners;
};

}  // namespace Qel::Core
