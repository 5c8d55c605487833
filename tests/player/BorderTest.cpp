/*
 * Checks that the borders in the eight directions share out the ring of cells around a centre
 * without gaps or overlaps, and that a border without a direction is refused.
 */
#include "attic/world/Border.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <set>
#include <stdexcept>

#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {
namespace {

TEST(Border, EightOfThemCoverARingOnce) {
  for (const int size : {1, 2, 3}) {
    std::set<std::pair<int, int>> ring;
    size_t count = 0;
    for (const Vector3i way : Vector3i::Directions8xz)
      for (const Vector2i cell : Border(size, way.x, way.z).Cells) {
        EXPECT_EQ(std::max(std::abs(cell.x), std::abs(cell.z)), size);
        ring.emplace(cell.x, cell.z);
        ++count;
      }
    EXPECT_EQ(ring.size(), size_t(8 * size));
    // The set drops duplicates, so equal numbers mean that no cell came twice. For size 2 there
    // are 16: four corners and three cells on each side.
    EXPECT_EQ(count, ring.size());
  }
  EXPECT_EQ(Border(3, -1, -1).Cells, std::vector{Vector2i(-3, -3)});
  EXPECT_EQ(Border(2, 0, 1).Cells, (std::vector<Vector2i>{{-1, 2}, {0, 2}, {1, 2}}));
  EXPECT_THROW(Border(3, 0, 0), std::invalid_argument);
}

}  // namespace
}  // namespace Qel::Quarvo
