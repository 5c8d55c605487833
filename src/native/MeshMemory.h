// Where finished meshes wait for the main thread. They lie one behind the other in large pages, and a page is used
// again when its last mesh has gone: so this is only for what lives a few frames. Any thread; outlives all it gave out.
//
// The heap would keep for each worker the most that this one has ever had under way, and so grow for hours.
#pragma once

#include <cstddef>
#include <memory_resource>
#include <mutex>
#include <vector>

namespace Qel::Native {

class MeshMemory final : public std::pmr::memory_resource {
 public:
  // More are in use only while a whole view is built at once; those go back to the system.
  static constexpr std::size_t KEPT_PAGES = 8;

  MeshMemory() = default;
  ~MeshMemory() override;
  MeshMemory(const MeshMemory&) = delete;

  std::size_t PageCount() const;

 private:
  struct Page {
    std::byte* Memory;
    std::size_t Used = 0;  // bytes
    int Pieces = 0;        // that have not come back yet
  };

  void* do_allocate(std::size_t bytes, std::size_t alignment) override;
  void do_deallocate(void* piece, std::size_t bytes, std::size_t alignment) override;
  bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }

  mutable std::mutex _mutex;
  std::vector<Page> _pages;
};

}  // namespace Qel::Native
