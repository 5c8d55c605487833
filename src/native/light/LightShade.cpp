/*
 * Turns the cells of a section into bit rows that answer what light meets there, and keeps the
 * result with the cells. ReadShade goes through the rows kind by kind, with a small cache of Look
 * entries. KeptShade calls it on first use and publishes the result through an atomic pointer, so
 * that threads may ask at the same time.
 */
#include "native/light/LightShade.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <new>

#include "native/RowBits.h"

namespace Qel::Native {
namespace {

// What light needs to know of a kind, as whole rows of bits.
struct Look {
  // Lanes of Is. A lane is all ones or all zeros, so an `and` with the found cells gives the bits
  // of that kind.
  enum Question { Open, Loss, Lit = Loss + 4, Faint };  // Loss: two bits for sky light, two for block light
  using Rows = uint16_t __attribute__((vector_size(16)));
  uint64_t Cell;
  Rows Is;
  int Level;

  void Read(BlockData cell, const BlockTraits& traits) {
    Cell = cell.Bits();
    Is = Rows{};
    Level = traits.LightLevel;
    auto set = [this](int question, int when) { Is[question] = when ? 0xFFFF : 0; };
    if (traits.Has(BlockTraits::PassesLight)) {
      const int sky = std::min<int>(traits.SkyLightReduction, MAX_LIGHT_LOSS);
      const int block = std::min<int>(traits.BlockLightReduction, MAX_LIGHT_LOSS);
      set(Open, 1);
      set(Loss, sky & 1), set(Loss + 1, sky & 2), set(Loss + 2, block & 1), set(Loss + 3, block & 2);
    }
    set(Lit, Level);
    set(Faint, Level && Level < 15);
  }
};

}  // namespace

void ReadShade(const SectionCells& cells, BlockTraitsView traits, LightShade& out) {
  // Planes and layer bits that do not apply are skipped further down and rely on being zero.
  std::memset(static_cast<void*>(&out), 0, sizeof out);
  out.Traits = traits.Rows();
  Look looks[16];  // a small cache by block: neighbouring cells are mostly alike
  // Gives each entry a real key from the start, so the comparison below never reads an unset one.
  for (Look& look : looks) look.Read(BlockData(), traits[BlockData()]);
  for (int row = 0; row < 256; ++row) {
    const BlockData* cell = cells.Data() + row * 16;
    FetchAhead(cell);
    Look::Rows is = {};
    // One pass per kind in the row: the first cell left is looked up and its equals are removed
    // with it. Ten cells of one kind and six of another take two passes.
    for (uint32_t left = 0xFFFF; left;) {
      const BlockData next = cell[std::countr_zero(left)];
      const uint32_t found = FindInRow(cell, next.Bits());
      Look& look = looks[int(next.InnerItemId()) & 15];
      // Kinds that share an entry replace each other, which costs another read but does not change
      // the result.
      if (look.Cell != next.Bits()) look.Read(next, traits[next]);
      is |= look.Is & uint16_t(found);
      // Splits the level into planes: 14 sets bits 1, 2 and 3. Four planes hold levels up to 15.
      for (int bit = 0; look.Level >> bit; ++bit) {
        if (look.Level >> bit & 1) out.Level[bit][row] = uint16_t(out.Level[bit][row] | found);
      }
      left &= ~found;
    }
    const auto layer = uint16_t(1 << (row >> 4));
    out.Open[row] = is[Look::Open];
    if (is[Look::Open] != 0xFFFF) out.Closed |= layer;
    uint64_t halves[2];
    std::memcpy(halves, &is, sizeof halves);
    // The shift drops the Open lane. If the others are empty, the row neither absorbs nor shines,
    // and its planes stay zero.
    if (!(halves[0] >> 16 | halves[1])) continue;
    for (int i = 0; i < 4; ++i) out.Loss[i / 2][i % 2][row] = is[Look::Loss + i];
    if (is[Look::Loss] | is[Look::Loss + 1] | is[Look::Loss + 2] | is[Look::Loss + 3]) out.Dim |= layer;
    if (is[Look::Lit]) out.Lit |= layer;
    if (is[Look::Faint]) out.Faint |= layer;
  }
  // A layer that absorbs can still have all its Open bits set, but it is not simply open.
  out.Closed |= out.Dim;
}

const LightShade* KeptShade(const SectionCells& cells, BlockTraitsView traits) {
  auto shadeOf = [](Detail::ArrayHead* digest) {
    return reinterpret_cast<LightShade*>(reinterpret_cast<std::byte*>(digest) + Detail::HEAD_BYTES);
  };
  std::atomic<Detail::ArrayHead*>& kept = cells.Head()->Digest;
  // Acquire pairs with the release of the exchange below, so a thread that sees the pointer also
  // sees the finished shade.
  Detail::ArrayHead* digest = kept.load(std::memory_order_acquire);
  if (!digest) {
    Detail::ArrayHead* fresh = Detail::TakeArray(Detail::DIGEST_BYTES);
    ReadShade(cells, traits, *new (shadeOf(fresh)) LightShade);
    // On failure `digest` receives the pointer stored by the other thread, and that shade is used.
    if (kept.compare_exchange_strong(digest, fresh, std::memory_order_acq_rel)) {
      digest = fresh;
    } else {
      Detail::ReturnArray(fresh, Detail::DIGEST_BYTES);  // another thread has stored its digest first
    }
  }
  const LightShade* shade = shadeOf(digest);
  return shade->Traits == traits.Rows() ? shade : nullptr;
}

}  // namespace Qel::Native
