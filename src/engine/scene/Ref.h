// A reference to a scene object or component that notices when it has been destroyed. Main thread.
// `if (ref)` asks whether it lives; ref->F() on a dead one throws, so that a stale reference ends one call and not the
// program. Copying is free. Never keep a T* or T& past the end of the frame, or over a call that runs foreign code.
#pragma once
#include <cstdint>
#include <type_traits>
#include <vector>

namespace Qel::Engine {

struct LifeId {
  uint32_t Index = 0, Generation = 0;
  bool operator==(const LifeId&) const = default;
};

namespace Detail {
// Generations go on counting over restarts of the engine, so that old references stay dead.
extern std::vector<uint32_t>& lives;
LifeId BeginLife();
void EndLife(LifeId id);
[[noreturn]] void ThrowDead();
}  // namespace Detail

inline bool IsAlive(LifeId id) { return id.Generation != 0 && Detail::lives[id.Index] == id.Generation; }

template <class T>
class Ref {
 public:
  Ref() = default;
  Ref(std::nullptr_t) {}
  Ref(T* target) : _target(target) {
    if (target) _id = target->Life();
  }
  Ref(T* target, LifeId id) : _target(target), _id(id) {}  // for interfaces without Life()
  template <class U>
  requires(!std::is_same_v<T, U> && std::is_convertible_v<U*, T*>) Ref(const Ref<U>& other)
      : _target(other.Get()), _id(_target ? other.Life() : LifeId()) {}

  T* Get() const { return IsAlive(_id) ? _target : nullptr; }
  explicit operator bool() const { return IsAlive(_id); }
  T* operator->() const {
    if (!IsAlive(_id)) Detail::ThrowDead();
    return _target;
  }
  T& operator*() const { return *operator->(); }
  LifeId Life() const { return _id; }

  // All references to missing objects are equal, whatever they once meant.
  friend bool operator==(const Ref& a, const Ref& b) { return a.Get() == b.Get(); }
  friend bool operator==(const Ref& a, std::nullptr_t) { return !a; }

 private:
  T* _target = nullptr;
  LifeId _id;
};

class SceneObject;
using ObjectRef = Ref<SceneObject>;

}  // namespace Qel::Engine
