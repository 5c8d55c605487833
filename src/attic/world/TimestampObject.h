// A value and when it was made.
#pragma once

#include <cstdint>
#include <functional>

namespace Qel::Quarvo {

template <class T>
struct TimestampObject {
  int64_t Timestamp = 0;
  T Obj{};

  bool operator==(const TimestampObject&) const = default;
  int32_t GetHashCode() const {
    const auto time = uint32_t(Timestamp) ^ uint32_t(Timestamp >> 32);
    return int32_t(time * 397 ^ uint32_t(std::hash<T>()(Obj)));
  }
};

}  // namespace Qel::Quarvo
