// Memory straight from the system. A fresh page costs far more than the terrain or the mesh that is written into it, so
// pools take theirs in few large ones. Any thread.
#pragma once

#include <cstddef>

namespace Qel::Native {

inline constexpr std::size_t LARGE_PAGE = std::size_t(2) << 20;  // bytes

std::byte* TakeLargePages(std::size_t count);  // one after the other; std::bad_alloc
void ReturnLargePages(std::byte* first, std::size_t count) noexcept;

}  // namespace Qel::Native
