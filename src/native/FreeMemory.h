// Pools keep their memory, so that a sanitizer takes all of it for used. MarkFree() tells it otherwise: reading or
// writing what nobody has taken then ends the program. In ordinary builds that does nothing.
#pragma once
#include <cstddef>

#if defined(__SANITIZE_ADDRESS__)
#include <sanitizer/asan_interface.h>
#endif

namespace Qel::Native {

#if defined(__SANITIZE_ADDRESS__)
inline constexpr std::size_t GUARD_BYTES = 64;  // that stay free behind every piece
inline void MarkFree(const void* memory, std::size_t bytes) { __asan_poison_memory_region(memory, bytes); }
inline void MarkUsed(const void* memory, std::size_t bytes) { __asan_unpoison_memory_region(memory, bytes); }
#else
inline constexpr std::size_t GUARD_BYTES = 0;
inline void MarkFree(const void*, std::size_t) {}
inline void MarkUsed(const void*, std::size_t) {}
#endif

}  // namespace Qel::Native
