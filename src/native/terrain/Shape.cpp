#include "native/terrain/Shape.h"

#include <algorithm>
#include <cstring>

#include "native/terrain/Land.h"
#include "native/terrain/Noise.h"

namespace Qel::Native {
namespace {

constexpr int STEP = Land::STEP, ACROSS = SECTION_SIZE / STEP + 1, PLANE = ACROSS * ACROSS;
constexpr int LEVELS = COLUMN_HEIGHT / STEP + 1, POINTS = (LEVELS * PLANE + 7) / 8 * 8;
constexpr int ROWS = COLUMN_AREA / 8;  // of eight cells
constexpr int LAVA_LEVEL = 9;          // caves are filled with it up to here
constexpr float FREE = 1000;           // no limit

struct Places {
  alignas(32) float X[POINTS], Y[POINTS], Z[POINTS];
  constexpr Places() : X(), Y(), Z() {
    for (int i = 0; i < POINTS; ++i) {
      X[i] = float(i / ACROSS % ACROSS * STEP), Z[i] = float(i % ACROSS * STEP);
      Y[i] = float(i / PLANE * STEP);
    }
  }
};
constexpr Places PLACES;

// A plane of lattice points, spread to 16 x 16 cells.
struct Sheet {
  F8 At[ROWS];
  float Cell(int x, int z) const { return reinterpret_cast<const float*>(At)[x << 4 | z]; }
};

QEL_INLINE void Spread(const float* points, int stride, Sheet& out) {
  constexpr F8 PART = {0, .25f, .5f, .75f, 0, .25f, .5f, .75f};
  F8 rows[ACROSS][2];
  for (int x = 0; x < ACROSS; ++x) {
    const float* z = points + x * stride;
    rows[x][0] = Mix(F8{z[0], z[0], z[0], z[0], z[1], z[1], z[1], z[1]},
                     F8{z[1], z[1], z[1], z[1], z[2], z[2], z[2], z[2]}, PART);
    rows[x][1] = Mix(F8{z[2], z[2], z[2], z[2], z[3], z[3], z[3], z[3]},
                     F8{z[3], z[3], z[3], z[3], z[4], z[4], z[4], z[4]}, PART);
  }
  for (int x = 0; x < SECTION_SIZE; ++x)
    for (int half = 0; half < 2; ++half)
      out.At[x * 2 + half] = Mix(rows[x / STEP][half], rows[x / STEP + 1][half], All(float(x % STEP) * .25f));
}

QEL_INLINE void Spread(const float (&field)[Land::POINTS], Sheet& out) {
  Spread(field + Land::Index(0, 0), Land::ACROSS, out);
}

struct Solids {
  alignas(32) float Ground[POINTS], TunnelA[POINTS], TunnelB[POINTS];
  int Top;  // the first level with nothing but air from there on
};

QEL_WIDE void SampleSolids(uint32_t seed, int cornerX, int cornerZ, const Land& land, Solids& out) {
  alignas(32) float height[PLANE + 7], uneven[PLANE + 7];
  float lowest = FREE, highest = 0;
  for (int x = 0, i = 0; x < ACROSS; ++x)
    for (int z = 0; z < ACROSS; ++z, ++i) {
      int at = Land::Index(x, z);
      height[i] = land.Height[at], uneven[i] = land.Uneven[at];
      lowest = std::min(lowest, height[i] - uneven[i] * 1.3f);
      highest = std::max(highest, height[i] + uneven[i] * 1.3f);
    }
  int first = std::max(0, int(lowest) / STEP), last = std::min(LEVELS - 1, int(highest) / STEP + 1);
  out.Top = last;
  for (int level = 0, i = 0; level < LEVELS; ++level)
    for (int p = 0; p < PLANE; ++p, ++i) out.Ground[i] = height[p] - float(level * STEP);

  Lattice x64(cornerX, 52), y64(0, 36), z64(cornerZ, 52), x32(cornerX, 26), y32(0, 18), z32(cornerZ, 26);
  for (int i = first * PLANE / 8 * 8; i < (last + 1) * PLANE; i += 8) {
    F8 x = Load(PLACES.X + i), y = Load(PLACES.Y + i), z = Load(PLACES.Z + i);
    F8 noise = Noise(seed + 101, x64, y64, z64, x, y, z) + 0.5f * Noise(seed + 102, x32, y32, z32, x, y, z);
    F8 scale;
    for (int lane = 0; lane < 8; ++lane) scale[lane] = uneven[(i + lane) % PLANE];
    Store(out.Ground + i, Load(out.Ground + i) + noise * scale);
  }
  Lattice xa(cornerX, 60), ya(0, 36), za(cornerZ, 60), xb(cornerX, 30), yb(0, 18), zb(cornerZ, 30);
  for (int i = 0; i < (last + 1) * PLANE; i += 8) {
    F8 x = Load(PLACES.X + i), y = Load(PLACES.Y + i), z = Load(PLACES.Z + i);
    Store(out.TunnelA + i, Noise(seed + 111, xa, ya, za, x, y, z) + 0.4f * Noise(seed + 112, xb, yb, zb, x, y, z));
    Store(out.TunnelB + i, Noise(seed + 121, xa, ya, za, x, y, z) + 0.4f * Noise(seed + 122, xb, yb, zb, x, y, z));
  }
}

// What the uppermost cells of a column of cells are made of.
struct Layers {
  alignas(32) uint32_t Top[COLUMN_AREA], Under[COLUMN_AREA], Deep[COLUMN_AREA], Wet[COLUMN_AREA], Water[COLUMN_AREA];
};

QEL_WIDE void Fill(const Solids& solids, const Layers& layers, const Sheet& roof, Shape& out) {
  constexpr uint32_t STONE = uint32_t(Ground::Stone), LAVA = uint32_t(Ground::Lava);
  Sheet ground[2], tunnelA[2], tunnelB[2];
  I8 depths[ROWS] = {}, tops[ROWS] = {};
  auto* cells = reinterpret_cast<uint8_t*>(out.Cells.data());
  int high = solids.Top * STEP, from = std::max(high, SEA_LEVEL + 1);
  std::memset(cells + from * COLUMN_AREA, 0, std::size_t(COLUMN_HEIGHT - from) * COLUMN_AREA);
  for (int y = high; y < from; ++y)
    for (int i = 0; i < COLUMN_AREA; ++i) cells[y * COLUMN_AREA + i] = uint8_t(layers.Water[i]);

  for (int level = solids.Top; level >= 0; --level) {
    int low = level & 1, up = 1 - low;
    Spread(solids.Ground + level * PLANE, ACROSS, ground[low]);
    Spread(solids.TunnelA + level * PLANE, ACROSS, tunnelA[low]);
    Spread(solids.TunnelB + level * PLANE, ACROSS, tunnelB[low]);
    if (level == solids.Top) continue;
    for (int i = 0; i < ROWS; ++i) {
      I8 depth = depths[i], top = tops[i];
      auto at = [&](const uint32_t* layer) { return *reinterpret_cast<const I8*>(layer + i * 8); };
      I8 upper = at(layers.Top), under = at(layers.Under), deep = at(layers.Deep), wet = at(layers.Wet);
      for (int step = STEP - 1; step >= 0; --step) {
        int y = level * STEP + step;
        F8 part = All(float(step) * .25f);
        I8 solid = Mix(ground[low].At[i], ground[up].At[i], part) > 0;
        F8 a = Mix(tunnelA[low].At[i], tunnelA[up].At[i], part), b = Mix(tunnelB[low].At[i], tunnelB[up].At[i], part);
        depth = (depth + 1) & solid;
        I8 kind = Choose(depth > 6, I8{} + int(STONE), Choose(depth > 3, deep, Choose(depth > 1, under, upper)));
        if (y < SEA_LEVEL) kind = Choose((depth > 0) & (depth <= 3), wet, kind);
        I8 open = y <= SEA_LEVEL ? at(layers.Water) : I8{};
        I8 hollow = (a * a + b * b < 0.012f) & (All(float(y)) < roof.At[i]);
        kind = Choose(solid, Choose(hollow, I8{} + int(y <= LAVA_LEVEL ? LAVA : 0), kind), open);
        I8 firm = solid & ~hollow;
        top = Choose(firm & (top == 0), I8{} + y, top);
        using Bytes = uint8_t __attribute__((vector_size(8)));
        *reinterpret_cast<Bytes*>(cells + y * COLUMN_AREA + i * 8) = __builtin_convertvector(kind, Bytes);
      }
      depths[i] = depth, tops[i] = top;
    }
  }
  for (int i = 0; i < COLUMN_AREA; ++i) out.Top[std::size_t(i)] = uint8_t(tops[i / 8][i % 8]);
  std::memset(cells, int(Ground::Bedrock), COLUMN_AREA);
}

struct Climate {
  float Height, Heat, Moisture, Oddness, Inland, Mountains, River;
};

BiomeId Classify(const Climate& c) {
  bool frozen = c.Heat < 16;
  if (c.Inland < -0.2f) {
    if (frozen) return BiomeId::frozen_ocean;
    return c.Inland < -0.55f ? BiomeId::deep_ocean : BiomeId::ocean;
  }
  if (c.River < 0.08f) return frozen ? BiomeId::frozen_river : BiomeId::river;
  if (c.Inland < -0.13f && c.Height < SEA_LEVEL + 4) return frozen ? BiomeId::cold_beach : BiomeId::beaches;
  if (c.Mountains > 0.5f) return frozen ? BiomeId::ice_mountains : BiomeId::extreme_hills;
  if (frozen) return c.Moisture > 0.1f ? BiomeId::taiga_cold : BiomeId::ice_flats;
  if (c.Heat < 36) return BiomeId::Taiga;
  if (c.Heat > 94) return c.Moisture > 0.4f ? BiomeId::jungle : c.Oddness > 0.5f ? BiomeId::mesa : BiomeId::Desert;
  if (c.Heat > 76) return c.Moisture > 0.3f ? BiomeId::jungle : BiomeId::Savanna;
  if (c.Moisture > 0.65f) return BiomeId::Swamp;
  if (c.Moisture > 0.35f) return BiomeId::roofed_forest;
  if (c.Moisture > -0.1f) return c.Oddness > 0.3f ? BiomeId::birch_forest : BiomeId::Forest;
  return BiomeId::plains;
}

struct Skin {
  Ground Top = Ground::Grass, Under = Ground::Dirt, Deep = Ground::Stone;
};

Skin SkinOf(BiomeId biome) {
  switch (biome) {
    case BiomeId::Desert:
    case BiomeId::beaches:
    case BiomeId::cold_beach:
      return {Ground::Sand, Ground::Sand, Ground::Sandstone};
    case BiomeId::mesa:
      return {Ground::RedSand, Ground::OrangeClay, Ground::HardenedClay};
    case BiomeId::extreme_hills:
      return {Ground::Grass, Ground::Dirt, Ground::Stone};
    case BiomeId::ice_mountains:
      return {Ground::Stone, Ground::Stone, Ground::Stone};
    case BiomeId::ice_flats:
    case BiomeId::taiga_cold:
      return {Ground::SnowyGrass, Ground::Dirt, Ground::Stone};
    case BiomeId::Savanna:
      return {Ground::WarmGrass, Ground::Dirt, Ground::Stone};
    default:
      return {};
  }
}

}  // namespace

void MakeShape(uint32_t seed, int x, int z, Shape& out) {
  Land land(seed, x, z);
  Solids solids;
  SampleSolids(seed, x, z, land, solids);

  // Caves stay well below water, because nothing would hold it back.
  float limits[PLANE];
  for (int i = 0; i < PLANE; ++i) {
    float lowest = FREE;
    for (int dx = -1; dx <= 1; ++dx)
      for (int dz = -1; dz <= 1; ++dz) {
        int at = Land::Index(i / ACROSS + dx, i % ACROSS + dz);
        lowest = std::min(lowest, land.Height[at] - land.Uneven[at]);
      }
    limits[i] = lowest > SEA_LEVEL + 2 ? float(COLUMN_HEIGHT) : lowest - 6;
  }
  Sheet roof, height, heat, moisture, oddness, inland, mountains, river;
  Spread(limits, ACROSS, roof);
  Spread(land.Height, height), Spread(land.Heat, heat), Spread(land.Moisture, moisture);
  Spread(land.Oddness, oddness), Spread(land.Inland, inland), Spread(land.Mountains, mountains);
  Spread(land.River, river);

  Layers layers;
  for (int i = 0; i < COLUMN_AREA; ++i) {
    int cx = i >> 4, cz = i & 15;
    BiomeId biome = Classify({height.Cell(cx, cz), heat.Cell(cx, cz), moisture.Cell(cx, cz), oddness.Cell(cx, cz),
                              inland.Cell(cx, cz), mountains.Cell(cx, cz), river.Cell(cx, cz)});
    out.Biomes[std::size_t(i)] = biome;
    out.Heat[std::size_t(i)] = int8_t(std::clamp(heat.Cell(cx, cz), -120.f, 120.f));
    Skin skin = SkinOf(biome);
    layers.Top[i] = uint32_t(skin.Top), layers.Under[i] = uint32_t(skin.Under), layers.Deep[i] = uint32_t(skin.Deep);
    layers.Wet[i] = uint32_t(skin.Top == Ground::Sand      ? Ground::Sand
                             : inland.Cell(cx, cz) < -0.5f ? Ground::Gravel
                                                           : Ground::Dirt);
    layers.Water[i] = uint32_t(Ground::Water);
  }
  Fill(solids, layers, roof, out);
  out.Highest = std::max(solids.Top * STEP, SEA_LEVEL + 1);

  out.Plants.clear();
  for (uint32_t i = 0; i < 10; ++i) {
    uint32_t hash = HashOf(seed + 300 + i, uint32_t(x), uint32_t(z));
    int cx = hash & 15, cz = hash >> 4 & 15, at = cx << 4 | cz, top = out.Top[std::size_t(at)];
    BiomeId biome = out.Biomes[std::size_t(at)];
    int wanted = biome == BiomeId::jungle                                                                ? 10
                 : biome == BiomeId::roofed_forest                                                       ? 9
                 : biome == BiomeId::Forest || biome == BiomeId::birch_forest || biome == BiomeId::Taiga ? 6
                 : biome == BiomeId::taiga_cold                                                          ? 4
                 : biome == BiomeId::Swamp                                                               ? 2
                 : biome == BiomeId::Savanna                                                             ? 1
                                                                                                         : 0;
    if (int(i) >= wanted || top <= SEA_LEVEL || top > 100) continue;
    Ground ground = out.Cells[std::size_t(top * COLUMN_AREA + at)];
    if (ground != Ground::Grass && ground != Ground::SnowyGrass && ground != Ground::WarmGrass) continue;
    uint8_t kind = biome == BiomeId::jungle                                  ? 3
                   : biome == BiomeId::roofed_forest                         ? 5
                   : biome == BiomeId::birch_forest                          ? 2
                   : biome == BiomeId::Taiga || biome == BiomeId::taiga_cold ? 1
                   : biome == BiomeId::Savanna                               ? 4
                                                                             : 0;
    out.Plants.push_back({uint8_t(cx), uint8_t(top + 1), uint8_t(cz), kind, 0, uint8_t(hash >> 8 & 3)});
  }
}

}  // namespace Qel::Native
