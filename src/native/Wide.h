// Eight numbers at a time, for every processor. Functions that take or give them must be QEL_INLINE.
#pragma once

#include <cstdint>

#pragma GCC diagnostic ignored "-Wpsabi"  // vectors are never passed between functions that are not inlined

#define QEL_INLINE inline __attribute__((always_inline))

namespace Qel::Native {

using F8 = float __attribute__((vector_size(32)));
using I8 = int32_t __attribute__((vector_size(32)));
using U8 = uint32_t __attribute__((vector_size(32)));

constexpr F8 COUNT_UP = {0, 1, 2, 3, 4, 5, 6, 7};

QEL_INLINE F8 All(float v) { return F8{} + v; }
QEL_INLINE F8 Choose(I8 mask, F8 yes, F8 no) { return F8((I8(yes) & mask) | (I8(no) & ~mask)); }
QEL_INLINE I8 Choose(I8 mask, I8 yes, I8 no) { return (yes & mask) | (no & ~mask); }
QEL_INLINE F8 Min(F8 a, F8 b) { return Choose(a < b, a, b); }
QEL_INLINE F8 Max(F8 a, F8 b) { return Choose(a > b, a, b); }
QEL_INLINE F8 Clamp(F8 v, float low, float high) { return Min(Max(v, All(low)), All(high)); }
QEL_INLINE F8 Abs(F8 v) { return F8(I8(v) & 0x7FFFFFFF); }
QEL_INLINE F8 Mix(F8 a, F8 b, F8 t) { return a + (b - a) * t; }
QEL_INLINE I8 Whole(F8 v) { return __builtin_convertvector(v, I8); }  // towards zero
QEL_INLINE F8 Real(I8 v) { return __builtin_convertvector(v, F8); }
QEL_INLINE F8 Load(const float* from) { return *reinterpret_cast<const F8*>(from); }
QEL_INLINE void Store(float* to, F8 v) { *reinterpret_cast<F8*>(to) = v; }

QEL_INLINE bool Any(I8 mask) {
  int64_t parts[4];
  __builtin_memcpy(parts, &mask, sizeof parts);
  return (parts[0] | parts[1] | parts[2] | parts[3]) != 0;
}

// 0 below `from`, 1 above `to`, without a kink at either end.
QEL_INLINE F8 Smooth(F8 v, float from, float to) {
  F8 t = Clamp((v - from) * (1 / (to - from)), 0, 1);
  return t * t * (3 - 2 * t);
}

}  // namespace Qel::Native
