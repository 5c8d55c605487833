// Whether a sanitizer watches this program. It is then several times slower, and freed memory is kept for a while.
#pragma once

namespace Qel::Engine {

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
inline constexpr bool IS_SANITIZED = true;
#else
inline constexpr bool IS_SANITIZED = false;
#endif

}  // namespace Qel::Engine
