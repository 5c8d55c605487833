// Light of the world. Direct sky light is 15 less the reductions of the cell and of all cells above it and ends at the
// first cell that stops light. From there it spreads in six directions; each step costs the sky step and the reduction
// of the cell entered. Block light spreads from its sources in the same way with the block step.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>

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

// Sections whose meshes look different once `before` has become `now`: the section itself and those that touch a cell
// with new light. Bit (dy + 1) * 9 + (dz + 1) * 3 + dx + 1 stands for the neighbour at dx, dy, dz; 0 = nothing changed.
uint32_t ChangedAround(const SectionLight& before, const SectionLight& now);

// A cell that was written since the last flood, in world coordinates.
struct LightChange {
  int X, Y, Z;
  BlockData Old;  // what stood there when the light was last right; of several for one cell the first counts
};

// The columns that the flood walks through, from their owner. Find() gives null where no lit column is loaded.
class ILightColumns {
 public:
  virtual ~ILightColumns() = default;
  virtual ColumnSections* Find(int columnX, int columnZ) = 0;  // column numbers, not blocks (x >> 4)
  // Called when a section shows another light than before: its own cells changed, or cells that touch it. Once per
  // flood and section, at the end.
  virtual void Changed(int columnX, int columnZ, int section) = 0;
};

// Takes back what the old cells lit, then adds what the new ones let through, for all changes together. A long list may
// be worked off in several runs, as long as cells above one another stay in the same run. Keeps its memory between
// calls, so steady play allocates nothing. One thread.
class LightFlood {
 public:
  LightFlood();
  ~LightFlood();
  void Run(std::span<const LightChange> changes, ILightColumns& columns, BlockTraitsView traits,
           const LightRules& rules);

 private:
  struct Impl;
  std::unique_ptr<Impl> _impl;
};

}  // namespace Qel::Native
