// Gradient noise on whole numbers of blocks: exact at any distance from the origin of the world.
#pragma once

#include "native/Wide.h"

namespace Qel::Native {

// Where the corner of a column lies on a lattice with the given number of blocks between its points. Offsets from the
// corner may be as low as -REACH.
struct Lattice {
  static constexpr int REACH = 2048;

  constexpr Lattice(int64_t corner, int period) {
    int64_t from = corner - REACH, cell = from / period - (from % period < 0);
    First = uint32_t(cell);
    Rest = float(from - cell * period + REACH);
    Scale = 1 / float(period);
  }

  uint32_t First;
  float Rest, Scale;
};

constexpr uint32_t HashOf(uint32_t seed, uint32_t a, uint32_t b, uint32_t c = 0) {
  uint32_t h = seed ^ a * 0x9E3779B1u ^ b * 0x85EBCA77u ^ c * 0xC2B2AE3Du;
  h = (h ^ h >> 15) * 0x2C1B3C6Du;
  h = (h ^ h >> 12) * 0x297A2D39u;
  return h ^ h >> 15;
}

namespace Detail {

constexpr uint32_t PX = 0x9E3779B1u, PY = 0x85EBCA77u, PZ = 0xC2B2AE3Du, MIX = 0x2C1B3C6Du, SIGN = 0x80000000u;

QEL_INLINE F8 Flip(F8 v, U8 sign) { return F8(U8(v) ^ (sign & SIGN)); }
QEL_INLINE F8 Fade(F8 t) { return t * t * t * (t * (t * 6 - 15) + 10); }
QEL_INLINE U8 Scramble(U8 h) { return (h ^ h >> 15) * MIX; }

// The slope of the noise around a point: one of eight directions, none of them along an axis.
QEL_INLINE F8 Slope(U8 h, F8 x, F8 z) {
  h = Scramble(h);
  I8 swap = I8(h << 2) >> 31;
  return Flip(Choose(swap, x, z), h) + 0.41421356f * Flip(Choose(swap, z, x), h << 1);
}

// The slope in space, towards one of the corners of a cube.
QEL_INLINE F8 Slope(U8 h, F8 x, F8 y, F8 z) {
  h = Scramble(h);
  return Flip(x, h) + Flip(y, h << 1) + Flip(z, h << 2);
}

}  // namespace Detail

// Noise in the plane and in space. Both are 0 on the lattice and seldom beyond -1 and 1; `x`, `y` and `z` count blocks
// from the corner.
QEL_INLINE F8 Noise(uint32_t seed, Lattice latticeX, Lattice latticeZ, F8 x, F8 z) {
  using namespace Detail;
  x = (x + latticeX.Rest) * latticeX.Scale, z = (z + latticeZ.Rest) * latticeZ.Scale;
  I8 cellX = Whole(x), cellZ = Whole(z);
  x -= Real(cellX), z -= Real(cellZ);
  U8 x0 = (U8(cellX) + latticeX.First) * PX + seed, x1 = x0 + PX;
  U8 z0 = (U8(cellZ) + latticeZ.First) * PZ, z1 = z0 + PZ;
  F8 u = Fade(x), v = Fade(z);
  return 1.3f * Mix(Mix(Slope(x0 ^ z0, x, z), Slope(x1 ^ z0, x - 1, z), u),
                    Mix(Slope(x0 ^ z1, x, z - 1), Slope(x1 ^ z1, x - 1, z - 1), u), v);
}

QEL_INLINE F8 Noise(uint32_t seed, Lattice latticeX, Lattice latticeY, Lattice latticeZ, F8 x, F8 y, F8 z) {
  using namespace Detail;
  x = (x + latticeX.Rest) * latticeX.Scale, z = (z + latticeZ.Rest) * latticeZ.Scale;
  y = (y + latticeY.Rest) * latticeY.Scale;
  I8 cellX = Whole(x), cellY = Whole(y), cellZ = Whole(z);
  x -= Real(cellX), y -= Real(cellY), z -= Real(cellZ);
  U8 x0 = (U8(cellX) + latticeX.First) * PX + seed, x1 = x0 + PX;
  U8 y0 = (U8(cellY) + latticeY.First) * PY, y1 = y0 + PY;
  U8 z0 = (U8(cellZ) + latticeZ.First) * PZ, z1 = z0 + PZ;
  F8 u = Fade(x), v = Fade(y), w = Fade(z);
  F8 near = Mix(Mix(Slope(x0 ^ y0 ^ z0, x, y, z), Slope(x1 ^ y0 ^ z0, x - 1, y, z), u),
                Mix(Slope(x0 ^ y1 ^ z0, x, y - 1, z), Slope(x1 ^ y1 ^ z0, x - 1, y - 1, z), u), v);
  F8 far = Mix(Mix(Slope(x0 ^ y0 ^ z1, x, y, z - 1), Slope(x1 ^ y0 ^ z1, x - 1, y, z - 1), u),
               Mix(Slope(x0 ^ y1 ^ z1, x, y - 1, z - 1), Slope(x1 ^ y1 ^ z1, x - 1, y - 1, z - 1), u), v);
  return Mix(near, far, w);
}

// A column's view of two-dimensional noise: octaves of doubling frequency and falling strength. Each is turned by 3 to
// 4 (lengths grow by 5, and all stays whole), in turns one way and the other, or else coasts would follow the points of
// the compass.
class Field {
 public:
  QEL_INLINE Field(uint32_t seed, int cornerX, int cornerZ) : _seed(seed), _x(cornerX), _z(cornerZ) {}

  template <int OCTAVES>
  QEL_INLINE F8 At(uint32_t salt, int period, F8 x, F8 z, float keep = 0.5f) const {
    F8 sum = {};
    float strength = 1;
    for (int i = 0; i < OCTAVES; ++i, period /= 2, strength *= keep) {
      const int turn = (salt + uint32_t(i)) & 1 ? 3 : -3;
      sum += strength * Noise(_seed + salt * 0x632BE5ABu + uint32_t(i) * 0x1F83D9ABu,
                              Lattice(4 * _x + turn * _z, 5 * period), Lattice(4 * _z - turn * _x, 5 * period),
                              4 * x + float(turn) * z, 4 * z - float(turn) * x);
    }
    return sum;
  }

 private:
  uint32_t _seed;
  int64_t _x, _z;
};

}  // namespace Qel::Native
