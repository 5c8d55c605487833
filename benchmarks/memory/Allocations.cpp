/*
 * Replaces the global operator new and delete with malloc and free, counting each request on the
 * thread that makes it.
 */
#include "benchmarks/memory/Allocations.h"

#include <cstdlib>
#include <new>

static thread_local uint64_t allocations = 0;

uint64_t Qel::Quarvo::Allocations() { return allocations; }

void* operator new(std::size_t size) {
  ++allocations;
  // malloc(0) may return null, which would pass for exhausted memory here, so a size of 0 asks for
  // one byte.
  if (void* memory = std::malloc(size ? size : 1)) return memory;
  throw std::bad_alloc();
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }
