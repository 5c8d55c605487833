// The search for a way: a straight walk if that can be done, else a wave over the columns of blocks around start and
// end. Any thread.
#pragma once

#include <array>
#include <cstdlib>

#include "entities/ai/paths/Pathfinder.h"
#include "native/BlockDatas.h"
#include "native/Section.h"

namespace Qel::Quarvo {

// The cells that a search may read, as they are when this is made, on the main thread. Void where nothing is loaded.
class PathGround {
 public:
  static constexpr int MARGIN = 7;                          // blocks around start and end
  static constexpr int LARGEST_GRID = 32 + 2 * MARGIN + 1;  // cells along a side

  // Blocks around start and end where stairs are looked for, along one axis: in a large house they are far from both.
  static int MarginForStairs(int way) { return (LARGEST_GRID - 1 - std::abs(way)) / 2; }

  PathGround(const IWorld& world, const PathfindingSettings& settings);

  // One column of blocks. Good as long as its PathGround is.
  class Pile {
   public:
    BlockData operator[](int y) const {
      return y & ~127 ? BlockDatas::VoidBlock : _sections[y >> 4][_cell | (y & 15) << 8];
    }

   private:
    friend class PathGround;
    Pile(const Native::SectionCells* sections, int cell) : _sections(sections), _cell(cell) {}
    const Native::SectionCells* _sections;
    int _cell;
  };
  Pile At(int x, int z) const {
    const unsigned column = unsigned(x - _corner.x) >> 4, row = unsigned(z - _corner.z) >> 4;
    return {_columns[column < SIDE && row < SIDE ? column * SIDE + row : OUTSIDE].data(), (x & 15) << 4 | (z & 15)};
  }

 private:
  static constexpr unsigned SIDE = 4, OUTSIDE = SIDE * SIDE;

  Vector2i _corner;
  std::array<std::array<Native::SectionCells, Native::SECTIONS>, OUTSIDE + 1> _columns;
};

namespace LeePathfinder {

constexpr int MAX_PATH_LENGTH_SQR = 32 * 32;

Pathfinder::Path CalculatePath(const PathfindingSettings& settings, const PathGround& ground);

}  // namespace LeePathfinder
}  // namespace Qel::Quarvo
