// A call to one function or to one method of one object: two pointers, no allocation, comparable.
// It does not keep its target alive. An empty one does nothing when called.
#pragma once

namespace Qel::Engine {

template <class... A>
class Delegate {
 public:
  Delegate() = default;

  template <auto Method, class T>
  static Delegate Bind(T* target) {
    return {const_cast<void*>(static_cast<const volatile void*>(target)),
            [](void* object, A... a) { (static_cast<T*>(object)->*Method)(static_cast<A&&>(a)...); }};
  }
  template <auto Function>
  static Delegate Bind() {
    return {nullptr, [](void*, A... a) { Function(static_cast<A&&>(a)...); }};
  }

  void operator()(A... a) const {
    if (_call) _call(_target, static_cast<A&&>(a)...);
  }
  explicit operator bool() const { return _call != nullptr; }
  bool operator==(const Delegate&) const = default;

  // For containers that store delegates of any signature.
  using Call = void (*)(void*, A...);
  void* Target() const { return _target; }
  Call Function() const { return _call; }

 private:
  Delegate(void* target, Call call) : _target(target), _call(call) {}

  void* _target = nullptr;
  Call _call = nullptr;
};

}  // namespace Qel::Engine
