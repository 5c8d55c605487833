// A column and its eight neighbours at one moment, for workers that light, mesh or search there. Made on the main
// thread, read anywhere, for as long as it is wanted.
#pragma once

#include <array>

#include "native/Section.h"

namespace Qel::Quarvo {

class Chunk;

class ColumnsAround {
 public:
  void TakeCells(const Chunk& centre);  // without light
  void TakeLit(const Chunk& centre);    // neighbours without light count as missing
  void Clear() { _columns.fill({}); }
  // A view of the columns, which points into this object.
  Native::ColumnNeighbourhood View() const;

  // The column and its neighbours in the order of View(), with gaps.
  static std::array<Chunk*, 9> Chunks(Chunk& centre);

 private:
  std::array<Native::ColumnSections, 9> _columns;
};

}  // namespace Qel::Quarvo
