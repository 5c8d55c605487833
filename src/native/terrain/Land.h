// The map: height, climate, rivers and lakes as smooth fields, known for any place from the seed alone.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

namespace Qel::Native {

inline constexpr int SEA_LEVEL = 56;   // the highest cell of the sea
inline constexpr int FREEZES_AT = 15;  // in whole degrees times 100, as Terrain::Temperature() gives them

// Which lakes there are.
struct LakeOptions {
  bool Water = true, Lava = true;
};

// A still water above the sea, or a pool of lava. Its ground and its banks are part of Land::Height.
struct Lake {
  float X, Z;  // blocks from the column's corner
  float Radius;
  int Level;  // its highest cell
  bool Lava;
};

// The fields of one column at points four blocks apart, with a row of points beyond each side.
struct Land {
  static constexpr int STEP = 4, ACROSS = 7, POINTS = 56;                        // the last seven are padding
  static constexpr int Index(int x, int z) { return (x + 1) * ACROSS + z + 1; }  // in steps from the corner
  using Values = float[POINTS];

  alignas(32) Values Height;     // where the ground ends, before its unevenness
  alignas(32) Values Uneven;     // how far the ground may differ from that, up or down
  alignas(32) Values Heat;       // times 100
  alignas(32) Values Moisture;   // this and the next two: -1 to 1, every value about equally often
  alignas(32) Values Oddness;    // tells places of the same climate apart
  alignas(32) Values Inland;     // the coast lies at about -0.2
  alignas(32) Values Mountains;  // this and the others: 0 to 1
  alignas(32) Values Swamp;
  alignas(32) Values Mesa;
  alignas(32) Values Dry;  // 0 at a lake, 1 away from any

  std::array<Lake, 4> Lakes;
  int LakeCount = 0;

  Land(uint32_t seed, LakeOptions options, int x, int z);
};

// The fields at one place.
struct Climate {
  float Height, Heat, Moisture, Oddness, Inland, Mountains, Swamp, Mesa;
  float Slope = 0;  // of the ground, in blocks a block
};

// What the land is like around a place, lakes left out: for whoever wants to build there.
struct Outlook {
  Climate Middle;
  float Lowest, Highest;  // ground within the reach asked for
};
Outlook Survey(uint32_t seed, int x, int z, float reach);
bool HasLake(uint32_t seed, LakeOptions options, int x, int z, int reach);  // in a square around that place

}  // namespace Qel::Native
