/*
 * Builds the bare land of a column from coarse to fine: fields sampled on a grid are spread to one
 * value per cell, turned into biomes and materials, and filled in as ground. Steep places are then
 * stripped to rock, a pool may be hollowed out, and buildings shape the ground before outcrops and
 * trees are placed. Sheets and Layers carry values between the steps, while the result gathers in
 * one Shape that later steps read and overwrite, so their order counts.
 */
#include "native/terrain/Shape.h"

#include <algorithm>

#include "native/terrain/Biomes.h"
#include "native/terrain/Bulk.h"
#include "native/terrain/Forest.h"
#include "native/terrain/Grid.h"
#include "native/terrain/Levels.h"
#include "native/terrain/Noise.h"
#include "native/terrain/Pools.h"

namespace Qel::Native {
namespace {

QEL_INLINE void Spread(const float (&field)[Land::POINTS], Sheet& out) {
  Spread(field + Land::Index(0, 0), Land::ACROSS, out);
}

struct Sheets {
  Sheet Height, Heat, Moisture, Oddness, Inland, Mountains, Swamp, Mesa, Slope, Dry, Patch, Tongues;
};

void SpreadAll(uint32_t seed, int cornerX, int cornerZ, const Land& land, Sheets& out, Sheet& rise) {
  Spread(land.Height, out.Height), Spread(land.Heat, out.Heat), Spread(land.Moisture, out.Moisture);
  Spread(land.Oddness, out.Oddness), Spread(land.Inland, out.Inland), Spread(land.Mountains, out.Mountains);
  Spread(land.Swamp, out.Swamp), Spread(land.Mesa, out.Mesa), Spread(land.Dry, out.Dry);
  float slope[Grid::PLANE];
  for (int i = 0; i < Grid::PLANE; ++i) {
    int at = Land::Index(i / Grid::ACROSS, i % Grid::ACROSS);
    // Central differences, for which Land has points beyond the edge of the grid. A difference of
    // 2 * STEP blocks along x alone makes a slope of 1.
    float dx = land.Height[at + Land::ACROSS] - land.Height[at - Land::ACROSS];
    float dz = land.Height[at + 1] - land.Height[at - 1];
    slope[i] = ((dx < 0 ? -dx : dx) + (dz < 0 ? -dz : dz)) * (1 / (2.f * Grid::STEP));
  }
  Spread(slope, Grid::ACROSS, out.Slope);
  Field field(seed, cornerX, cornerZ);
  for (int i = 0; i < Sheet::ROWS; ++i) {
    // A row holds eight cells along z, two rows to each x: row 5 is x = 2 with z from 8 to 15.
    F8 x = All(float(i / 2)), z = COUNT_UP + float(i % 2 * 8);
    out.Patch.At[i] = field.At<2>(21, 22, x, z);
    out.Tongues.At[i] = 1.5f * field.At<2>(24, 14, x, z);
    F8 rough = Max(Smooth(SEA_LEVEL - out.Height.At[i], 0, 4), Min(out.Slope.At[i], All(1)));
    rise.At[i] = out.Dry.At[i] * (0.7f + 0.8f * rough) * Clamp(field.At<2>(22, 15, x, z), -1.3f, 1.3f);
  }
}

void Dress(const Land& land, const Sheets& sheets, Layers& layers, Shape& out) {
  for (int i = 0; i < COLUMN_AREA; ++i) {
    auto at = [&](const Sheet& sheet) { return sheet.Cell(i >> 4, i & 15); };
    auto cell = std::size_t(i);
    float blur = at(sheets.Tongues);  // in which two biomes reach into each other where they meet
    Climate climate{at(sheets.Height),
                    at(sheets.Heat),
                    at(sheets.Moisture) + 0.02f * blur,
                    at(sheets.Oddness) + 0.02f * blur,
                    at(sheets.Inland),
                    at(sheets.Mountains) + 0.03f * blur,
                    at(sheets.Swamp) + 0.05f * blur,
                    at(sheets.Mesa),
                    at(sheets.Slope)};
    // Snow is decided by the heat before it is blurred, the value that HeatAt() returns, so that
    // both agree. Where it does not freeze, the blurred heat is held at this same limit or above,
    // so the blur cannot bring a freezing climate there.
    out.Freezes[cell] = climate.Heat < FREEZES_AT + 1;
    if (!out.Freezes[cell]) climate.Heat = std::max(climate.Heat + 1.2f * blur, float(FREEZES_AT + 1));
    BiomeId biome = Classify(climate);
    out.Biomes[cell] = biome;
    const BiomeLook& look = LookOf(biome);
    Ground top = look.Top, under = look.Under, bed = look.Bed;
    float patch = at(sheets.Patch) + 0.1f * blur;
    if (look.Patches != Ground::Air && patch > 0.2f) top = look.Patches;
    if (out.Freezes[cell] && top == Ground::Grass) top = Ground::SnowyGrass;
    if (patch > 0.45f) bed = climate.Inland < -0.3f ? Ground::Gravel : Ground::Clay;
    layers.Top[i] = uint32_t(top), layers.Under[i] = uint32_t(under), layers.Deep[i] = uint32_t(look.Deep);
    layers.Liquid[i] = uint32_t(biome == BiomeId::Swamp ? Ground::SwampWater : Ground::Water);
    layers.Level[i] = SEA_LEVEL;
    // Dry near 0 marks a cell of a lake, which takes its level from the nearest one. Of two at the
    // same distance the earlier in the list wins.
    if (at(sheets.Dry) < 0.005f) {
      const Lake* nearest = land.Lakes.data();
      auto distance = [&](const Lake& lake) {
        float dx = lake.X - float(i >> 4), dz = lake.Z - float(i & 15);
        return dx * dx + dz * dz;
      };
      for (int l = 1; l < land.LakeCount; ++l)
        if (distance(land.Lakes[std::size_t(l)]) < distance(*nearest)) nearest = &land.Lakes[std::size_t(l)];
      layers.Level[i] = nearest->Level;
      if (nearest->Lava)
        layers.Liquid[i] = uint32_t(Ground::Lava), bed = Ground::Stone, layers.Top[i] = uint32_t(Ground::Stone);
    }
    layers.Bed[i] = uint32_t(bed);
  }
}

// Relies on the order of Ground, in which the values from Grass to Mycelium count as soil. Any
// other value but the two sands is returned as it is.
Ground RockUnder(Ground soil) {
  if (soil >= Ground::Grass && soil <= Ground::Mycelium) return Ground::Stone;
  return soil == Ground::Sand ? Ground::Sandstone : soil == Ground::RedSand ? Ground::HardenedClay : soil;
}

// Steep ground is bare rock, and where it breaks off there is no soil behind the edge. Beyond the side of the column
// the slope is taken to go on.
void BareCliffs(Shape& out) {
  std::array<uint8_t, COLUMN_AREA> tops = out.Top;
  for (int i = 0; i < COLUMN_AREA; ++i) {
    int y = tops[std::size_t(i)], drop = 0, rise = 0;
    auto look = [&](int place, int stride) {
      auto up = [&](int step) { return tops[std::size_t(i + step * stride)] - y; };
      // At a side, the step between the next two cells stands in for the one beyond: with heights
      // 70, 72 and 75 from place 0 on, back is 2 - 5 = -3, as if the neighbour lay at 67.
      int back = place > 0 ? up(-1) : up(1) - up(2), ahead = place < 15 ? up(1) : up(-1) - up(-2);
      drop = std::max({drop, -back, -ahead}), rise = std::max({rise, back, ahead});
    };
    look(i >> 4, COLUMN_WIDTH), look(i & 15, 1);
    bool isSteep = drop > 1 && rise > 1;
    if (!isSteep && drop < 3) continue;
    // On a slope, with at least 2 up and 2 down, four cells turn to rock from the surface on. At
    // an edge that drops by 3 or more without such a rise, the top keeps its soil and the three
    // cells below it change.
    for (int depth = isSteep ? 0 : 1; depth < 4 && depth <= y; ++depth) {
      Ground& cell = out.Cells[std::size_t((y - depth) * COLUMN_AREA + i)];
      cell = RockUnder(cell);
    }
  }
}

}  // namespace

void MakeShape(uint32_t seed, LakeOptions lakes, std::span<const Levels* const> levels, int x, int z, Shape& out) {
  Land land(seed, lakes, x, z);
  Sheets sheets;
  Layers layers;
  SpreadAll(seed, x, z, land, sheets, layers.Rise);
  Dress(land, sheets, layers, out);
  FillGround(seed, x, z, land, layers, out);
  BareCliffs(out);
  MakePool(seed, lakes, x, z, out);
  // Buildings come after the pool, so that it cannot cut into ground they have shaped. Clear()
  // takes the lists of plants and outcrops, so it has to wait until both are filled.
  for (const Levels* level : levels) level->Shape(x, z, out);
  PlaceOutcrops(seed, x, z, out);
  PlantTrees(seed, x, z, out);
  for (const Levels* level : levels) level->Clear(x, z, out.Plants, out.Outcrops);
}

float HeatAt(uint32_t seed, LakeOptions lakes, int x, int z) {
  // The masks round down for negative places too: x = -1 is cell 15 of the column at -16.
  Land land(seed, lakes, x & ~15, z & ~15);
  Sheet heat;
  Spread(land.Heat, heat);
  return heat.Cell(x & 15, z & 15);
}

}  // namespace Qel::Native
