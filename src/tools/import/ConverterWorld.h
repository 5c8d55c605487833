// The land of a world from elsewhere while it comes in, section by section. In the end each column takes its shape:
// what joins its neighbours does, doors get their upper halves, rails find each other. Main thread.
//
// Sections stay packed until their column's turn comes, so a large world needs little memory.
#pragma once

#include <functional>
#include <map>
#include <set>
#include <span>
#include <tuple>
#include <unordered_map>

#include "kitlo/math/Chunk2i.h"
#include "kitlo/math/Vector3i.h"
#include "world/NewColumn.h"

namespace Qel::Quarvo::Converter {

class ConverterWorld {
 public:
  // Takes in a section of 4,096 blocks, in the order of our sections; `y` counts sections. Outside the height of a
  // world nothing is kept.
  void SetSection(Vector2i corner, int y, std::span<const BlockData> blocks);

  size_t Columns() const { return _columns.size(); }
  Vector3i Middle() const;  // of the land, at height 100

  // Calls back for each finished column, one after another, until `take` returns false.
  void Finish(const std::function<bool(const Chunk2i& place, NewColumn column)>& take);

 private:
  struct Column {
    std::array<std::vector<std::byte>, Native::SECTIONS> Packed;
    std::unique_ptr<ColumnCells> Cells;  // unpacked while it or a neighbour has its turn
  };
  using Corner = std::pair<int, int>;  // x, z

  BlockData RailAt(Vector3i place) const;
  void JoinRails();
  void Open(Column& column) const;
  const ColumnCells* CellsAt(int x, int z);
  void Shape(const Corner& corner, ColumnCells& shaped);

  std::map<Corner, Column> _columns;
  std::map<std::tuple<int, int, int>, BlockData> _rails;  // x, y, z
};

}  // namespace Qel::Quarvo::Converter
