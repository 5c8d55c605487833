#include "native/SimplexNoise.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace Qel::Native {

namespace {

constexpr double STRONGEST = 76.88;  // makes the highest sum of bumps reach 1
constexpr double FARTHEST = 1e9;     // larger coordinates are too inexact as floats

// What the bump around one point of the lattice adds `x`, `y` and `z` away from it. It slopes along one of the twelve
// edges of a cube.
double Bump(std::array<int32_t, 3> point, uint32_t seed, double x, double y, double z) {
  const double rest = 0.5 - x * x - y * y - z * z;
  if (rest <= 0) return 0;
  uint32_t hash = seed * 0x632BE5ABu ^ uint32_t(point[0]) * 0x9E3779B1u ^ uint32_t(point[1]) * 0x85EBCA77u ^
                  uint32_t(point[2]) * 0xC2B2AE3Du;
  hash = (hash ^ hash >> 15) * 0x2C1B3C6Du;
  hash = (hash ^ hash >> 12) * 0x297A2D39u;
  hash ^= hash >> 15;
  const uint32_t edge = hash % 12;
  const double a = edge < 8 ? x : y, b = edge < 4 ? y : z;
  return rest * rest * rest * rest * ((edge & 1 ? -a : a) + (edge & 2 ? -b : b));
}

}  // namespace

// Space is cut into equal simplices: cubes that are leaned until their diagonal is as short as their edges, each cut
// along it into six. Only the four corners of a place's own simplex reach it.
float NoiseGenerate(float x, float y, float z, int32_t seed) {
  if (!(std::abs(x) < FARTHEST && std::abs(y) < FARTHEST && std::abs(z) < FARTHEST)) return 0;
  const double lean = (double(x) + double(y) + double(z)) / 3;
  const std::array<int32_t, 3> cube = {int32_t(std::floor(x + lean)), int32_t(std::floor(y + lean)),
                                       int32_t(std::floor(z + lean))};
  const double back = (double(cube[0]) + cube[1] + cube[2]) / 6;
  const std::array<double, 3> from = {x - (cube[0] - back), y - (cube[1] - back), z - (cube[2] - back)};

  std::array<size_t, 3> order = {0, 1, 2};  // the way to the far corner: the longest step first
  for (size_t i : {0, 1, 0})
    if (from[order[i]] < from[order[i + 1]]) std::swap(order[i], order[i + 1]);
  std::array<int32_t, 3> point = cube;
  std::array<double, 3> away = from;
  double sum = Bump(point, uint32_t(seed), away[0], away[1], away[2]);
  for (size_t axis : order) {
    ++point[axis];
    --away[axis];
    for (double& distance : away) distance += 1.0 / 6;
    sum += Bump(point, uint32_t(seed), away[0], away[1], away[2]);
  }
  return float(std::clamp(sum * STRONGEST, -1.0, 1.0));
}

}  // namespace Qel::Native
