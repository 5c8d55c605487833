#include "native/Heights.h"
#include "native/WideBuild.h"

namespace Qel::Native {
namespace {

// Neighbouring cells are mostly the same, so the last answer is kept.
class Lookup {
 public:
  explicit Lookup(BlockTraitsView traits) : _traits(traits) {}
  uint16_t Flags(BlockData cell) {
    if (cell.Bits() != _bits) _bits = cell.Bits(), _flags = _traits[cell].Flags;
    return _flags;
  }

 private:
  BlockTraitsView _traits;
  uint64_t _bits = 0;
  uint16_t _flags = _traits[BlockData()].Flags;
};

bool IsAir(BlockData cell) { return cell.ItemId() == KitloCore::ItemId::Air; }

}  // namespace

void MakeMaps(const std::array<SectionCells, SECTIONS>& cells, BlockTraitsView traits, ColumnMaps& out) {
  if (const WideBuild* wide = Wide()) return wide->MakeMaps(cells, traits, out);
  out.Height.fill(-1);
  out.LiquidHeight.fill(-1);
  out.ReverseHeight.fill(COLUMN_HEIGHT);
  out.MaxHeight = -1;
  out.CanEvolve = 0;
  Lookup lookup(traits);
  bool grounds[COLUMN_AREA] = {};  // the cell below is one that things can stand on
  for (int s = 0; s < SECTIONS; ++s) {
    const BlockData* section = cells[s].Data();
    bool evolves = false;
    for (int y = s * SECTION_SIZE; y < (s + 1) * SECTION_SIZE; ++y)
      for (int i = 0; i < COLUMN_AREA; ++i) {
        BlockData cell = *section++;
        if (IsAir(cell)) {
          if (grounds[i]) out.CanEvolve |= uint8_t(1 << ((y - 1) / SECTION_SIZE));
          grounds[i] = false;
          continue;
        }
        uint16_t flags = lookup.Flags(cell);
        if (flags & BlockTraits::Collider) {
          out.Height[i] = int16_t(y);
          out.MaxHeight = y;
          if (out.ReverseHeight[i] > y) out.ReverseHeight[i] = int16_t(y);
        }
        if (flags & BlockTraits::Liquid) out.LiquidHeight[i] = int16_t(y);
        grounds[i] = flags & BlockTraits::Collider;
        evolves |= (flags & BlockTraits::CanEvolve) != 0;
      }
    out.CanEvolve |= uint8_t(evolves << s);
  }
}

}  // namespace Qel::Native
