// Names something that may die before the one who remembers it. A default handle names nothing.
#pragma once
#include <cstdint>

namespace Qel::Engine {

template <class T>
struct Handle {
  uint32_t Index = 0, Generation = 0;

  explicit operator bool() const { return Generation != 0; }  // "was given out", not "is still alive"
  bool operator==(const Handle&) const = default;
};

}  // namespace Qel::Engine
