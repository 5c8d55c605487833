/*
 * Takes the sections of a column and its eight neighbours into the fixed slots of a three by three
 * grid, so that a worker can read them through a view without asking the column objects.
 */
#include "world/ColumnsAround.h"

#include "world/Chunk.h"

namespace Qel::Quarvo {

// Slots run along x, then z: the step x 1, z -1 lands in 0 * 3 + 2 = 2, and the centre is 4.
std::array<Chunk*, 9> ColumnsAround::Chunks(Chunk& centre) {
  std::array<Chunk*, 9> nine{};
  nine[4] = &centre;
  for (size_t i = 0; i < 8; ++i) {
    const Vector2i step = Chunk::LINK_STEPS[i];
    nine[size_t((step.z + 1) * 3 + step.x + 1)] = centre.GetNeighbors()[i];
  }
  return nine;
}

void ColumnsAround::TakeCells(const Chunk& centre) {
  const std::array<Chunk*, 9> nine = Chunks(const_cast<Chunk&>(centre));
  for (size_t i = 0; i < 9; ++i) {
    _columns[i] = {};
    if (nine[i] && nine[i]->State().IsBiomeInited()) _columns[i].Cells = nine[i]->Sections().Cells;
  }
}

void ColumnsAround::TakeLit(const Chunk& centre) {
  const std::array<Chunk*, 9> nine = Chunks(const_cast<Chunk&>(centre));
  for (size_t i = 0; i < 9; ++i)
    _columns[i] = nine[i] && nine[i]->State().IsHasLight() ? nine[i]->Sections() : Native::ColumnSections();
}

Native::ColumnNeighbourhood ColumnsAround::View() const {
  Native::ColumnNeighbourhood view;
  for (size_t i = 0; i < 9; ++i) view.Columns[i] = _columns[i].HasCells() ? &_columns[i] : nullptr;
  return view;
}

}  // namespace Qel::Quarvo
