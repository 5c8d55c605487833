/*
 * Boils the cells of a section down to one bit per cell and property, sixteen cells to a number.
 * ReadShade() gives each cell a byte through LookOf() and turns those bytes into bit planes with
 * Gather(). KeptShade() stores the outcome beside the cells, where later callers on any thread
 * find it again.
 */
#include "native/LightShade.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "native/Wide.h"

namespace Qel::Native {
namespace {

// What light needs to know of a cell, in one byte.
enum Look : uint8_t { Open = 1, SkyLoss = 2, BlockLoss = 8, Shines = 32, Known = 128 };

uint8_t LookOf(const BlockTraits& traits) {
  int look = Known;
  // A cell that stops light records no losses. The others keep two of them, from bit 1 and from
  // bit 3: a sky loss of 2 and a block loss of 1 give 4 + 8, with Open and Known 141.
  if (traits.Has(BlockTraits::PassesLight)) {
    look |= Open | std::min<int>(traits.SkyLightReduction, MAX_LIGHT_LOSS) * SkyLoss |
            std::min<int>(traits.BlockLightReduction, MAX_LIGHT_LOSS) * BlockLoss;
  }
  if (traits.LightLevel) look |= Shines;
  return uint8_t(look);
}

// Bit `bit` of 16 bytes becomes 16 bits.
uint16_t Gather(const uint64_t (&bytes)[2], int bit) {
  // The mask leaves one bit per byte and the product moves that of byte n to bit 56 + n: bytes 0
  // and 3 set give 9.
  auto half = [bit](uint64_t eight) { return (eight >> bit & 0x0101010101010101) * 0x0102040810204080 >> 56; };
  return uint16_t(half(bytes[0]) | half(bytes[1]) << 8);
}

}  // namespace

void ReadShade(const SectionCells& cells, BlockTraitsView traits, LightShade& out) {
  // Loss and Level are written only for rows that need them, so all others rely on these zeros.
  std::memset(static_cast<void*>(&out), 0, sizeof out);
  out.Traits = traits.Rows();
  uint16_t seen[256] = {};  // by id: the variant seen last, and its look
  for (int row = 0; row < 256; ++row) {
    const BlockData* cell = cells.Data() + row * 16;
    auto look = [&](int z) {
      BlockData b = cell[z].IsBlueprint() ? BlockData() : cell[z];
      uint16_t& last = seen[int(b.InnerItemId())];
      // Known is among the compared bits, so an entry that is still zero never passes for variant
      // 0.
      if ((last & 0xFF80) != (b.DecorId() << 8 | Known)) last = uint16_t(b.DecorId() << 8 | LookOf(traits[b]));
      return uint8_t(last);
    };
    uint64_t differ = 0, halves[2] = {};
    for (int z = 1; z < 16; ++z) differ |= cell[z].Bits() ^ cell[0].Bits();
    if (differ) {
      for (int z = 0; z < 16; ++z) halves[z / 8] |= uint64_t(look(z)) << z % 8 * 8;
    } else {
      halves[0] = halves[1] = uint64_t(look(0)) * 0x0101010101010101;
    }
    out.Open[row] = Gather(halves, 0);
    uint64_t all = halves[0] | halves[1];
    uint16_t layer = uint16_t(1 << (row >> 4));
    if (out.Open[row] != 0xFFFF) out.Closed |= layer;
    if (all & 0x1E1E1E1E1E1E1E1E) {
      out.Dim |= layer;
      for (int i = 0; i < 4; ++i) out.Loss[i / 2][i % 2][row] = Gather(halves, 1 + i);
    }
    if (all & 0x2020202020202020) {
      out.Lit |= layer;
      for (int z = 0; z < 16; ++z) {
        int level = traits[cell[z]].LightLevel;
        for (int i = 0; i < 4; ++i) out.Level[i][row] = uint16_t(out.Level[i][row] | (level >> i & 1) << z);
      }
    }
  }
  // A layer whose bit is clear in Closed thus neither stops light nor takes a loss from it
  // anywhere.
  out.Closed |= out.Dim;
}

const LightShade* KeptShade(const SectionCells& cells, BlockTraitsView traits) {
  auto shadeOf = [](Detail::ArrayHead* digest) {
    return reinterpret_cast<LightShade*>(reinterpret_cast<std::byte*>(digest) + Detail::HEAD_BYTES);
  };
  std::atomic<Detail::ArrayHead*>& kept = cells.Head()->Digest;
  Detail::ArrayHead* digest = kept.load(std::memory_order_acquire);
  if (!digest) {
    Detail::ArrayHead* fresh = Detail::TakeArray(Detail::DIGEST_BYTES);
    ReadShade(cells, traits, *new (shadeOf(fresh)) LightShade);
    // If another thread was first, the failed exchange loads its pointer into `digest`, and nobody
    // has seen ours yet.
    if (kept.compare_exchange_strong(digest, fresh, std::memory_order_acq_rel)) {
      digest = fresh;
    } else {
      Detail::ReturnArray(fresh, Detail::DIGEST_BYTES);  // somebody else was quicker
    }
  }
  const LightShade* shade = shadeOf(digest);
  // A digest made with another table stays in place; the caller gets null instead.
  return shade->Traits == traits.Rows() ? shade : nullptr;
}

}  // namespace Qel::Native
