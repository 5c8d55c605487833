/*
 * Computes the cells of one side or corner of a ring.
 */
#include "attic/world/Border.h"

#include <stdexcept>

namespace Qel::Quarvo {

namespace {

std::vector<Vector2i> FillCells(int size, int signX, int signZ) {
  if (signX == 0 && signZ == 0) throw std::invalid_argument("A ring has no border in its middle.");
  if (signX != 0 && signZ != 0) return {{size * signX, size * signZ}};
  std::vector<Vector2i> cells;
  // The ends are left to the corners: size 3 gives i = -2 to 2, so four sides of 5 and four
  // corners make 24 cells.
  for (int i = 1 - size; i < size; ++i) cells.emplace_back(signX ? size * signX : i, signX ? i : size * signZ);
  return cells;
}

}  // namespace

Border::Border(int size, int signX, int signZ)
    : Size(size), SignX(signX), SignZ(signZ), Cells(FillCells(size, signX, signZ)) {}

}  // namespace Qel::Quarvo
