// Sixteen cells along z, looked at together: a bit for each. Shared inside this folder.
#pragma once

#include <array>
#include <cstdint>

#include "native/BlockData.h"
#include "native/Wide.h"

namespace Qel::Native {

// Fetches cells one page further on. Whoever reads cells from first to last calls it for every sixteen: the processor
// itself looks ahead no further than to the end of a page.
inline void FetchAhead(const BlockData* cells) {
  constexpr int PAGE = 4096 / sizeof(BlockData), LINE = 64 / sizeof(BlockData);
  __builtin_prefetch(cells + PAGE);
  __builtin_prefetch(cells + PAGE + LINE);
}

// The cells of a row that hold `bits`, a bit for each.
QEL_INLINE uint32_t FindInRow(const BlockData* row, uint64_t bits) {
  uint32_t found = 0;
#ifdef __AVX2__
  using Four = uint64_t __attribute__((vector_size(32)));
  using Doubles = double __attribute__((vector_size(32)));
  for (int z = 0; z < 16; z += 4) {
    Four cells;
    __builtin_memcpy(&cells, row + z, sizeof cells);
    found |= uint32_t(__builtin_ia32_movmskpd256(Doubles(cells == bits))) << z;
  }
#else
  for (int z = 0; z < 16; ++z) found |= uint32_t(row[z].Bits() == bits) << z;
#endif
  return found;
}

// The bits of each byte as eight bytes of 0 or 1.
inline constexpr std::array<uint64_t, 256> BYTES = [] {
  std::array<uint64_t, 256> bytes{};
  for (int i = 0; i < 256; ++i) {
    for (int bit = 0; bit < 8; ++bit) bytes[i] |= uint64_t(i >> bit & 1) << bit * 8;
  }
  return bytes;
}();

}  // namespace Qel::Native
