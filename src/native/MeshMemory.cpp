/*
 * Hands out pieces of large pages by moving a mark forward, under one lock. A piece that comes
 * back only lowers the count of its page; at zero the whole page starts again from the front, or
 * goes back to the system if there are more than KEPT_PAGES. Requests of a large page or more go
 * to the heap instead, so a piece must be returned with the size it was asked for.
 */
#include "native/MeshMemory.h"

#include <algorithm>
#include <cassert>

#include "native/FreeMemory.h"
#include "native/LargePages.h"

namespace Qel::Native {

namespace {

constexpr std::size_t CACHE_LINE = 64;  // bytes; two workers never write into the same one

}  // namespace

MeshMemory::~MeshMemory() {
  for (const Page& page : _pages) ReturnLargePages(page.Memory, 1);
}

std::size_t MeshMemory::PageCount() const {
  std::lock_guard lock(_mutex);
  return _pages.size();
}

void* MeshMemory::do_allocate(std::size_t bytes, std::size_t alignment) {
  if (bytes >= LARGE_PAGE) return std::pmr::new_delete_resource()->allocate(bytes, alignment);
  assert(alignment <= CACHE_LINE);
  // Before the guard, 100 bytes take 128, 64 also take 128, and 0 still take 64, so that no two
  // pieces share an address.
  const std::size_t room = (bytes / CACHE_LINE + 1) * CACHE_LINE + GUARD_BYTES;
  std::lock_guard lock(_mutex);
  auto page = std::ranges::find_if(_pages, [room](const Page& page) { return page.Used + room <= LARGE_PAGE; });
  if (page == _pages.end()) {
    page = _pages.insert(page, {.Memory = TakeLargePages(1)});
    MarkFree(page->Memory, LARGE_PAGE);
  }
  std::byte* piece = page->Memory + page->Used;
  page->Used += room;
  ++page->Pieces;
  MarkUsed(piece, bytes);
  return piece;
}

void MeshMemory::do_deallocate(void* piece, std::size_t bytes, std::size_t alignment) {
  if (bytes >= LARGE_PAGE) return std::pmr::new_delete_resource()->deallocate(piece, bytes, alignment);
  std::lock_guard lock(_mutex);
  const auto page = std::ranges::find_if(
      _pages, [piece](const Page& page) { return piece >= page.Memory && piece < page.Memory + LARGE_PAGE; });
  MarkFree(piece, bytes);
  if (--page->Pieces > 0) return;
  page->Used = 0;
  if (_pages.size() <= KEPT_PAGES) return;
  ReturnLargePages(page->Memory, 1);
  _pages.erase(page);
}

}  // namespace Qel::Native
