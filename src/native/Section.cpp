#include "native/Section.h"

#include <cstring>
#include <map>
#include <mutex>
#include <new>
#include <vector>

#include "native/FreeMemory.h"
#include "native/LargePages.h"

namespace Qel::Native::Detail {
namespace {

// A pool of arrays for cells or light. It never gives memory back.
class ArrayPool {
 public:
  explicit ArrayPool(std::size_t bytes)
      : _size(bytes + HEAD_BYTES), _stride(((_size + 63) & ~std::size_t(63)) + GUARD_BYTES) {}

  ArrayHead* Take() {
    std::lock_guard lock(_mutex);
    if (_free.empty()) Grow();
    void* place = _free.back();
    _free.pop_back();
    MarkUsed(place, _size);
    return static_cast<ArrayHead*>(place);
  }

  void Return(ArrayHead* array) noexcept {
    std::lock_guard lock(_mutex);
    MarkFree(array, _size);
    _free.push_back(array);  // never allocates: Grow() has reserved room for every array
  }

 private:
  void Grow() {
    std::byte* slab = TakeLargePages(1);
    MarkFree(slab, LARGE_PAGE);
    std::size_t count = LARGE_PAGE / _stride;
    _total += count;
    _free.reserve(_total);
    for (std::size_t i = count; i-- > 0;) _free.push_back(slab + i * _stride);
  }

  const std::size_t _size, _stride;
  std::mutex _mutex;
  std::vector<void*> _free;
  std::size_t _total = 0;
};

ArrayPool& PoolFor(std::size_t bytes) {
  // Left alive on purpose: the last references may die after the last destructor has run.
  static ArrayPool& cells = *new ArrayPool(SectionCells::BYTES);
  static ArrayPool& light = *new ArrayPool(SectionLight::BYTES);
  static ArrayPool& digests = *new ArrayPool(DIGEST_BYTES);
  return bytes == SectionCells::BYTES ? cells : bytes == SectionLight::BYTES ? light : digests;
}

}  // namespace

ArrayHead* TakeArray(std::size_t bytes) { return new (PoolFor(bytes).Take()) ArrayHead{1, false}; }

void ReturnArray(ArrayHead* array, std::size_t bytes) noexcept {
  if (array->Digest.load(std::memory_order_relaxed)) DropDigest(array);
  PoolFor(bytes).Return(array);
}

void DropDigest(ArrayHead* array) noexcept {
  PoolFor(DIGEST_BYTES).Return(array->Digest.exchange(nullptr, std::memory_order_relaxed));
}

ArrayHead* UniformArray(uint64_t value, std::size_t valueBytes) {
  static std::mutex mutex;
  static auto& known = *new std::map<std::pair<std::size_t, uint64_t>, ArrayHead*>;
  std::lock_guard lock(mutex);
  ArrayHead*& array = known[{valueBytes, value}];
  if (!array) {
    array = TakeArray(valueBytes * SECTION_CELLS);  // its first reference belongs to `known`, so that it is never freed
    array->Uniform = true;
    auto* data = reinterpret_cast<std::byte*>(array) + HEAD_BYTES;
    for (int i = 0; i < SECTION_CELLS; ++i) std::memcpy(data + i * valueBytes, &value, valueBytes);
  }
  array->Count.fetch_add(1, std::memory_order_relaxed);
  return array;
}

}  // namespace Qel::Native::Detail
