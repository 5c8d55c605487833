// The map: height, climate and rivers as smooth fields, known for any place from the seed alone.
#pragma once

#include <cstdint>

namespace Qel::Native {

inline constexpr int SEA_LEVEL = 56;  // the highest cell of the sea

// The fields of one column at points four blocks apart, with a row of points beyond each side.
struct Land {
  static constexpr int STEP = 4, ACROSS = 7, POINTS = 56;                        // the last seven are padding
  static constexpr int Index(int x, int z) { return (x + 1) * ACROSS + z + 1; }  // in steps from the corner

  alignas(32) float Height[POINTS];    // where the ground ends, before its unevenness
  alignas(32) float Uneven[POINTS];    // how far the ground may differ from that, up or down
  alignas(32) float Heat[POINTS];      // times 100; up to 15 water freezes
  alignas(32) float Moisture[POINTS];  // this and the others: -1 to 1, every value about equally often
  alignas(32) float Oddness[POINTS];
  alignas(32) float Inland[POINTS];     // the coast lies at about -0.2
  alignas(32) float Mountains[POINTS];  // 0 to 1
  alignas(32) float River[POINTS];      // 0 in the middle of one, 1 far from any

  Land(uint32_t seed, int x, int z);
};

}  // namespace Qel::Native
