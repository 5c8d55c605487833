// What a column knows of its cells without looking at them: made anew from the cells whenever a column is filled.
#pragma once

#include <array>
#include <cstdint>

#include "native/BlockTraits.h"
#include "native/Section.h"

namespace Qel::Native {

struct ColumnMaps {
  std::array<int16_t, COLUMN_AREA> Height;         // highest block that bodies stand on (a collider), -1 = none
  std::array<int16_t, COLUMN_AREA> LiquidHeight;   // highest water or lava, -1 = none
  std::array<int16_t, COLUMN_AREA> ReverseHeight;  // lowest collider, 128 = none
  int MaxHeight = -1;                              // largest Height
  uint8_t CanEvolve = 0;                           // bit per section: random ticks have something to do there
};

void MakeMaps(const std::array<SectionCells, SECTIONS>& cells, BlockTraitsView traits, ColumnMaps& out);

}  // namespace Qel::Native
