// A square of ordinary land that the benchmarks of light and meshes run on.
#pragma once

#include <vector>

#include "native/Light.h"
#include "native/Section.h"

namespace Qel::Native {

struct Ground final : ILightColumns {
  static constexpr int SIZE = 34;

  static Ground& Get();  // lit, but for the outermost columns

  ColumnSections& At(int x, int z) { return Columns[std::size_t(x * SIZE + z)]; }
  ColumnNeighbourhood Around(int x, int z);
  ColumnSections* Find(int x, int z) override;
  void Changed(int, int, int) override {}
  void Set(int x, int y, int z, BlockData block);
  BlockData Cell(int x, int y, int z) { return At(x >> 4, z >> 4).Cell(CellIndex(x & 15, y, z & 15)); }

  std::vector<ColumnSections> Columns = std::vector<ColumnSections>(SIZE * SIZE);
  BlockTraitsView Traits;
  LightRules Rules;

 private:
  Ground();
};

}  // namespace Qel::Native
