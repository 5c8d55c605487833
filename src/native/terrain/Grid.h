// Fields are looked at every fourth cell of a column and spread between.
#pragma once

#include "native/Section.h"
#include "native/Wide.h"

namespace Qel::Native {

struct Grid {
  static constexpr int STEP = 4, ACROSS = SECTION_SIZE / STEP + 1, PLANE = ACROSS * ACROSS;
  static constexpr int LEVELS = COLUMN_HEIGHT / STEP + 1, POINTS = (LEVELS * PLANE + 7) / 8 * 8;

  // Cells from the column's corner, by level, x and z.
  alignas(32) float X[POINTS], Y[POINTS], Z[POINTS];
  constexpr Grid() : X(), Y(), Z() {
    for (int i = 0; i < POINTS; ++i) {
      X[i] = float(i / ACROSS % ACROSS * STEP), Z[i] = float(i % ACROSS * STEP);
      Y[i] = float(i / PLANE * STEP);
    }
  }
};
inline constexpr Grid GRID;

// One value for each cell of a horizontal plane.
struct Sheet {
  static constexpr int ROWS = COLUMN_AREA / 8;
  F8 At[ROWS];
  float Cell(int x, int z) const { return reinterpret_cast<const float*>(At)[x << 4 | z]; }
};

QEL_INLINE void Spread(const float* points, int stride, Sheet& out) {
  constexpr F8 PART = {0, .25f, .5f, .75f, 0, .25f, .5f, .75f};
  F8 rows[Grid::ACROSS][2];
  for (int x = 0; x < Grid::ACROSS; ++x) {
    const float* z = points + x * stride;
    rows[x][0] = Mix(F8{z[0], z[0], z[0], z[0], z[1], z[1], z[1], z[1]},
                     F8{z[1], z[1], z[1], z[1], z[2], z[2], z[2], z[2]}, PART);
    rows[x][1] = Mix(F8{z[2], z[2], z[2], z[2], z[3], z[3], z[3], z[3]},
                     F8{z[3], z[3], z[3], z[3], z[4], z[4], z[4], z[4]}, PART);
  }
  for (int x = 0; x < SECTION_SIZE; ++x)
    for (int half = 0; half < 2; ++half)
      out.At[x * 2 + half] =
          Mix(rows[x / Grid::STEP][half], rows[x / Grid::STEP + 1][half], All(float(x % Grid::STEP) * .25f));
}

}  // namespace Qel::Native
