#include "native/Heights.h"

#include <algorithm>

#include "native/WideBuild.h"

namespace Qel::Native {
namespace {

constexpr uint16_t AIR = 1 << 15;  // beside the flags of BlockTraits
static_assert(BlockTraits::CanEvolve < AIR);

uint16_t FlagsOf(BlockData cell, BlockTraitsView traits) {
  const int id = int(cell.ItemId());
  return uint16_t(traits[cell].Flags | (id == 0 ? AIR : 0));
}

}  // namespace

// Layer by layer: first what the cells are, then plain loops over all 256 columns, without a branch.
void MakeMaps(const std::array<SectionCells, SECTIONS>& cells, BlockTraitsView traits, ColumnMaps& out) {
  if (const WideBuild* wide = Wide()) return wide->MakeMaps(cells, traits, out);
  out.Height.fill(-1);
  out.LiquidHeight.fill(-1);
  out.ReverseHeight.fill(COLUMN_HEIGHT);
  out.CanEvolve = 0;
  std::array<uint16_t, COLUMN_AREA> layer, grounds{};  // `grounds`: the cell below is one that things can stand on
  for (int y = 0; y < COLUMN_HEIGHT; ++y) {
    const SectionCells& section = cells[size_t(y / SECTION_SIZE)];
    const BlockData* data = section.Data() + y % SECTION_SIZE * COLUMN_AREA;
    if (!section.IsUniform()) {
      for (int i = 0; i < COLUMN_AREA; ++i) layer[size_t(i)] = FlagsOf(data[i], traits);
    } else if (y % SECTION_SIZE == 0) {
      layer.fill(FlagsOf(*data, traits));
    } else if (layer[0] & AIR) {
      y |= SECTION_SIZE - 1;  // nothing but air up to the next section
      continue;
    }

    uint16_t all = 0, openGround = 0;
    for (size_t i = 0; i < COLUMN_AREA; ++i) {
      const uint16_t flags = layer[i];
      const bool isCollider = flags & BlockTraits::Collider, isLiquid = flags & BlockTraits::Liquid;
      out.Height[i] = isCollider ? int16_t(y) : out.Height[i];
      out.ReverseHeight[i] = std::min(out.ReverseHeight[i], isCollider ? int16_t(y) : int16_t(COLUMN_HEIGHT));
      out.LiquidHeight[i] = isLiquid ? int16_t(y) : out.LiquidHeight[i];
      all |= flags;
      openGround |= flags & grounds[i];
      grounds[i] = isCollider ? AIR : uint16_t(0);
    }
    if (all & BlockTraits::CanEvolve) out.CanEvolve |= uint8_t(1 << (y / SECTION_SIZE));
    if (openGround) out.CanEvolve |= uint8_t(1 << ((y - 1) / SECTION_SIZE));
  }
  out.MaxHeight = *std::max_element(out.Height.begin(), out.Height.end());
}

}  // namespace Qel::Native
