// A callback without arguments that is called at most a few times and owns what it captures. Move-only, so that it can
// carry buffers; up to 64 bytes are kept inside, more cost one allocation.
#pragma once

#include <cstddef>
#include <new>
#include <type_traits>
#include <utility>

namespace Qel::Core {

class Action {
 public:
  static constexpr size_t INLINE_SIZE = 64;

  Action() = default;
  Action(std::nullptr_t) {}
  template <class F>
  requires(!std::is_same_v<std::decay_t<F>, Action> && std::is_invocable_v<std::decay_t<F>&>) Action(F&& callback) {
    using Held = std::decay_t<F>;
    if constexpr (std::is_pointer_v<Held> || requires { callback.operator bool(); })
      if (!callback) return;  // an empty callback makes an empty action
    if constexpr (FITS<Held>) {
      new (_space) Held(std::forward<F>(callback));
      _ops = &INSIDE<Held>;
    } else {
      new (_space) Held*(new Held(std::forward<F>(callback)));
      _ops = &OUTSIDE<Held>;
    }
  }
  Action(Action&& other) noexcept { Take(other); }
  Action& operator=(Action&& other) noexcept {
    if (this != &other) {
      Clear();
      Take(other);
    }
    return *this;
  }
  ~Action() { Clear(); }

  explicit operator bool() const { return _ops; }
  void operator()() { _ops->Call(_space); }

 private:
  struct Operations {
    void (*Call)(void*);
    void (*Move)(void* to, void* from) noexcept;  // leaves nothing to destroy in from
    void (*Destroy)(void*) noexcept;
  };

  template <class F>
  static constexpr bool FITS = sizeof(F) <= INLINE_SIZE &&
                               alignof(F) <= alignof(std::max_align_t) && std::is_nothrow_move_constructible_v<F>;
  template <class F>
  static constexpr Operations INSIDE = {
      [](void* space) { (*static_cast<F*>(space))(); },
      [](void* to, void* from) noexcept {
        new (to) F(std::move(*static_cast<F*>(from)));
        static_cast<F*>(from)->~F();
      },
      [](void* space) noexcept { static_cast<F*>(space)->~F(); },
  };
  template <class F>
  static constexpr Operations OUTSIDE = {
      [](void* space) { (**static_cast<F**>(space))(); },
      [](void* to, void* from) noexcept { new (to) F*(*static_cast<F**>(from)); },
      [](void* space) noexcept { delete *static_cast<F**>(space); },
  };

  void Take(Action& other) noexcept {
    _ops = std::exchange(other._ops, nullptr);
    if (_ops) _ops->Move(_space, other._space);
  }
  void Clear() noexcept {
    if (const Operations* ops = std::exchange(_ops, nullptr)) ops->Destroy(_space);
  }

  const Operations* _ops = nullptr;
  alignas(std::max_align_t) std::byte _space[INLINE_SIZE];
};

}  // namespace Qel::Core
