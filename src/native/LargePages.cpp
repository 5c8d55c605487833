#include "native/LargePages.h"

#include <sys/mman.h>

#include <cstdint>
#include <new>

#include "native/FreeMemory.h"

namespace Qel::Native {

// The system makes a large page only where it begins at a multiple of its size: one more is asked for, and cut to fit.
std::byte* TakeLargePages(std::size_t count) {
  const std::size_t bytes = count * LARGE_PAGE;
  void* memory = mmap(nullptr, bytes + LARGE_PAGE, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (memory == MAP_FAILED) throw std::bad_alloc();
  const std::size_t before = -reinterpret_cast<std::uintptr_t>(memory) % LARGE_PAGE;
  std::byte* first = static_cast<std::byte*>(memory) + before;
  if (before > 0) munmap(memory, before);
  munmap(first + bytes, LARGE_PAGE - before);
  madvise(first, bytes, MADV_HUGEPAGE);
  return first;
}

void ReturnLargePages(std::byte* first, std::size_t count) noexcept {
  MarkUsed(first, count * LARGE_PAGE);  // unpoisons it for the address sanitizer before others get these addresses
  munmap(first, count * LARGE_PAGE);
}

}  // namespace Qel::Native
