// Light of the world. Direct sky light is 15 less the reductions of the cell and of all cells above it and ends at the
// first cell that stops light. From there it spreads in six directions; each step costs the sky step and the reduction
// of the cell entered. Block light spreads from its sources in the same way with the block step.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "native/BlockTraits.h"
#include "native/Section.h"

namespace Qel::Native {

struct LightRules {
  uint8_t SkyStep = 2, BlockStep = 1;
  bool HasSky = true;  // the second dimension has none
};

// First light of the column in the middle, from the cells of all nine; missing columns count as solid. Pure; any
// thread.
void FirstLight(const ColumnNeighbourhood& columns, BlockTraitsView traits, const LightRules& rules,
                std::array<SectionLight, SECTIONS>& out);

// A cell that was written since the last flood, in world coordinates.
struct LightChange {
  int X, Y, Z;
  BlockData Old;  // what stood there when the light was last right
};

// What the flood walks through: the owner's columns. Null where no lit column is loaded.
class ILightColumns {
 public:
  virtual ~ILightColumns() = default;
  virtual ColumnSections* Find(int columnX, int columnZ) = 0;  // column numbers, not blocks (x >> 4)
  virtual void Changed(int columnX, int columnZ,
                       int section) = 0;  // light was written there; once per flood and section
};

// Takes back what the old cells lit, then adds what the new ones let through, for all changes together. Keeps its
// queues between calls, so steady play allocates nothing. One thread.
class LightFlood {
 public:
  void Run(std::span<const LightChange> changes, ILightColumns& columns, BlockTraitsView traits,
           const LightRules& rules);

 private:
  struct Step {
    int32_t X, Z;
    int16_t Y;
    uint8_t Level;
  };
  std::array<std::vector<Step>, 4> _queues;
};

}  // namespace Qel::Native
