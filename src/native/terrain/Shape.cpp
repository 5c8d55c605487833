#include "native/terrain/Shape.h"

#include <algorithm>
#include <cstring>

#include "native/terrain/Biomes.h"
#include "native/terrain/Grid.h"
#include "native/terrain/Noise.h"

namespace Qel::Native {
namespace {

constexpr int STEP = Grid::STEP, ACROSS = Grid::ACROSS, PLANE = Grid::PLANE, LEVELS = Grid::LEVELS;
constexpr int POINTS = Grid::POINTS, ROWS = Sheet::ROWS;
constexpr int LAVA_LEVEL = 9;  // caves are filled with it up to here
constexpr int CEILING = 120;   // no ground from here on
constexpr int MAX_BUILD_HEIGHT = 126;
constexpr int HALL_LEVELS = 11;  // great halls lie below the tenth
constexpr float HALL = 0.62f;
constexpr float FREE = 1000;

QEL_INLINE void Spread(const float (&field)[Land::POINTS], Sheet& out) {
  Spread(field + Land::Index(0, 0), Land::ACROSS, out);
}

// ---- Solid and hollow ---------------------------------------------------------------------------

struct Solids {
  alignas(32) float Ground[POINTS], TunnelA[POINTS], TunnelB[POINTS], Halls[POINTS];
  int Bottom;  // below this level all ground is solid
  int Top;     // from this level on there is only air
};

struct HallNoise {
  QEL_INLINE HallNoise(uint32_t seed, int cornerX, int cornerZ)
      : Seed(seed), X(cornerX, 92), Y(0, 40), Z(cornerZ, 92) {}
  QEL_INLINE F8 At(F8 x, F8 y, F8 z) const { return Noise(Seed + 131, X, Y, Z, x, y, z); }
  uint32_t Seed;
  Lattice X, Y, Z;
};

QEL_WIDE void SampleSolids(uint32_t seed, int cornerX, int cornerZ, const Land& land, Solids& out) {
  alignas(32) float height[PLANE], uneven[PLANE + 7 + PLANE];
  float lowest = FREE, highest = 0;
  for (int x = 0, i = 0; x < ACROSS; ++x)
    for (int z = 0; z < ACROSS; ++z, ++i) {
      int at = Land::Index(x, z);
      height[i] = land.Height[at], uneven[i] = land.Uneven[at];
      lowest = std::min(lowest, height[i] - uneven[i] * 1.5f);
      highest = std::max(highest, height[i] + uneven[i] * 1.5f);
    }
  std::copy_n(uneven, PLANE, uneven + PLANE);
  out.Bottom = std::clamp(int(lowest) / STEP, 0, LEVELS - 1);
  out.Top = std::clamp(int(highest) / STEP + 1, 0, CEILING / STEP);
  for (int level = out.Bottom, i = level * PLANE; level <= out.Top; ++level)
    for (int p = 0; p < PLANE; ++p, ++i) out.Ground[i] = height[p] - float(level * STEP);

  Lattice wideX(cornerX, 52), wideY(0, 36), wideZ(cornerZ, 52), fineX(cornerX, 24), fineY(0, 17), fineZ(cornerZ, 24);
  for (int i = out.Bottom * PLANE / 8 * 8; i < (out.Top + 1) * PLANE; i += 8) {
    F8 x = Load(GRID.X + i), y = Load(GRID.Y + i), z = Load(GRID.Z + i), scale;
    std::memcpy(&scale, uneven + i % PLANE, sizeof scale);
    F8 noise = Noise(seed + 101, wideX, wideY, wideZ, x, y, z) + 0.5f * Noise(seed + 102, fineX, fineY, fineZ, x, y, z);
    F8 above = Load(out.Ground + i);  // what rises far above the ground would float
    Store(out.Ground + i, Choose(above < 0, above * 1.5f, above) + noise * scale);
  }
  Lattice longX(cornerX, 62), longY(0, 36), longZ(cornerZ, 62), bendX(cornerX, 27), bendY(0, 19), bendZ(cornerZ, 27);
  HallNoise halls(seed, cornerX, cornerZ);
  for (int i = 0; i < (out.Top + 1) * PLANE; i += 8) {
    F8 x = Load(GRID.X + i), y = Load(GRID.Y + i), z = Load(GRID.Z + i);
    F8 a = Noise(seed + 111, longX, longY, longZ, x, y, z) + 0.4f * Noise(seed + 112, bendX, bendY, bendZ, x, y, z);
    F8 b = Noise(seed + 121, longX, longY, longZ, x, y, z) + 0.4f * Noise(seed + 122, bendX, bendY, bendZ, x, y, z);
    Store(out.TunnelA + i, a), Store(out.TunnelB + i, b);
    if (i < HALL_LEVELS * PLANE) Store(out.Halls + i, halls.At(x, y, z) + 0.3f * a);
  }
}

// What the cells of the ground are made of, by PlaneIndex.
struct Layers {
  alignas(32) uint32_t Top[COLUMN_AREA], Under[COLUMN_AREA], Deep[COLUMN_AREA], Bed[COLUMN_AREA];
  alignas(32) uint32_t Liquid[COLUMN_AREA];
  alignas(32) int32_t Level[COLUMN_AREA];  // the highest cell of that liquid
};

// Clay lies in the mesas in level bands.
constexpr auto BANDS = [] {
  using enum Ground;
  constexpr Ground PATTERN[] = {HardenedClay, HardenedClay, OrangeClay, HardenedClay, YellowClay, HardenedClay, RedClay,
                                RedClay,      HardenedClay, BrownClay,  WhiteClay,    GrayClay,   OrangeClay};
  std::array<uint8_t, COLUMN_HEIGHT> bands{};
  for (std::size_t y = 0; y < bands.size(); ++y) bands[y] = uint8_t(PATTERN[(y * 7 + y * y / 9) % std::size(PATTERN)]);
  return bands;
}();

using Bytes8 = uint8_t __attribute__((vector_size(8)));

QEL_INLINE I8 At(const void* layer, int row) { return static_cast<const I8*>(layer)[row]; }

QEL_WIDE void Fill(const Solids& solids, const Layers& layers, const Sheet& roof, Shape& out) {
  constexpr int STONE = int(Ground::Stone), LAVA = int(Ground::Lava), CLAY = int(Ground::HardenedClay);
  constexpr int SAND = int(Ground::Sand), GRAVEL = int(Ground::Gravel), SAND_TO_STONE = int(Ground::Sandstone) - SAND;
  Sheet ground[2], tunnelA[2], tunnelB[2], halls[2];
  I8 depths[ROWS] = {}, tops[ROWS] = {}, lasts[ROWS] = {};
  auto* cells = reinterpret_cast<uint8_t*>(out.Cells.get());
  auto put = [&](int y, int row, I8 kind) {
    *reinterpret_cast<Bytes8*>(cells + y * COLUMN_AREA + row * 8) = __builtin_convertvector(kind, Bytes8);
  };
  for (int y = solids.Top * STEP; y < out.Highest; ++y)
    for (int i = 0; i < ROWS; ++i) put(y, i, At(layers.Liquid, i) & (At(layers.Level, i) >= y));

  for (int level = solids.Top; level >= 0; --level) {
    int low = level & 1, up = 1 - low;
    bool firm = level < solids.Bottom - 2;  // far enough below the ground to be stone
    if (level >= solids.Bottom) Spread(solids.Ground + level * PLANE, ACROSS, ground[low]);
    Spread(solids.TunnelA + level * PLANE, ACROSS, tunnelA[low]);
    Spread(solids.TunnelB + level * PLANE, ACROSS, tunnelB[low]);
    if (level < HALL_LEVELS) Spread(solids.Halls + level * PLANE, ACROSS, halls[low]);
    if (level == solids.Top) continue;
    for (int i = 0; i < ROWS; ++i) {
      I8 depth = depths[i], top = tops[i], last = lasts[i];
      for (int step = STEP - 1; step >= 0; --step) {
        int y = level * STEP + step;
        F8 part = All(float(step) * .25f);
        F8 a = Mix(tunnelA[low].At[i], tunnelA[up].At[i], part), b = Mix(tunnelB[low].At[i], tunnelB[up].At[i], part);
        F8 width = All(y < 40 ? 0.0135f : 0.009f);
        I8 hollow = a * a + b * b < width;
        if (level < HALL_LEVELS - 1) hollow |= Mix(halls[low].At[i], halls[up].At[i], part) > HALL;
        hollow &= All(float(y)) < roof.At[i];
        I8 cave = I8{} + (y <= LAVA_LEVEL ? LAVA : 0);
        if (firm) {
          put(y, i, Choose(hollow, cave, I8{} + STONE));
          continue;
        }
        I8 solid = level >= solids.Bottom ? I8(Mix(ground[low].At[i], ground[up].At[i], part) > 0) : ~I8{};
        depth = (depth + 1) & solid;
        I8 upper = At(layers.Top, i), deep = At(layers.Deep, i);
        I8 kind = Choose(depth > 3, deep, Choose(depth > 1, At(layers.Under, i), upper));
        kind = Choose((At(layers.Level, i) > y) & (depth <= 3), At(layers.Bed, i), kind);
        kind = Choose((kind == CLAY) & (depth <= 40), I8{} + int(BANDS[std::size_t(y)]), kind);
        kind = Choose((depth > 7) & (deep != CLAY), I8{} + STONE, kind);
        I8 open = At(layers.Liquid, i) & (At(layers.Level, i) >= y);
        kind = Choose(solid, Choose(hollow, cave, kind), open);
        put(y, i, kind);
        I8 loose = solid & hollow & (last >= SAND) & (last <= GRAVEL);  // it would fall into the cave
        if (Any(loose)) put(y + 1, i, Choose(loose, Choose(last == GRAVEL, I8{} + STONE, last + SAND_TO_STONE), last));
        last = kind;
        top = Choose(solid & ~hollow & (top == 0), I8{} + y, top);
      }
      depths[i] = depth, tops[i] = top, lasts[i] = last;
    }
  }
  for (int i = 0; i < COLUMN_AREA; ++i) out.Top[std::size_t(i)] = uint8_t(tops[i / 8][i % 8]);
}

// The floor of the world: closed, and rough above.
void LayBedrock(uint32_t seed, int x, int z, Shape& out) {
  std::fill_n(out.Cells.get(), COLUMN_AREA, Ground::Bedrock);
  for (int i = 0; i < COLUMN_AREA; ++i) {
    uint32_t hash = HashOf(seed + 141, uint32_t(x + (i >> 4)), uint32_t(z + (i & 15)));
    for (int y = 1; y <= int(hash >> 30); ++y) out.Cells[std::size_t(y * COLUMN_AREA + i)] = Ground::Bedrock;
  }
}

// ---- Underground lakes ----------------------------------------------------------------------------

constexpr int POOL_REGION = 64;

struct Pool {
  int X, Y, Z;  // the middle of its surface
  int Radius, Depth, Dome;
  Ground Liquid;
};

std::optional<Pool> PoolIn(uint32_t seed, LakeOptions lakes, int regionX, int regionZ) {
  uint32_t hash = HashOf(seed + 221, uint32_t(regionX), uint32_t(regionZ));
  bool lava = (hash & 3) == 0;
  if ((hash >> 2 & 7) > 4 || !(lava ? lakes.Lava : lakes.Water)) return {};
  constexpr int ROOM = 16;  // a pool never leaves its region
  int x = regionX * POOL_REGION + ROOM + int(hash >> 5 & 31), z = regionZ * POOL_REGION + ROOM + int(hash >> 11 & 31);
  return Pool{x,
              14 + int(hash >> 17 & 15),
              z,
              6 + int(hash >> 21 & 7),
              2 + int(hash >> 24 & 1),
              4 + int(hash >> 25 & 3),
              lava ? Ground::Lava : Ground::Water};
}

// A cavern with a bowl of rock around its lake, so that tunnels which meet it below the surface do not drain it.
void Hollow(const Pool& pool, int cornerX, int cornerZ, Shape& out) {
  int inner = pool.Radius * pool.Radius, outer = (pool.Radius + 3) * (pool.Radius + 3);
  for (int i = 0; i < COLUMN_AREA; ++i) {
    int dx = cornerX + (i >> 4) - pool.X, dz = cornerZ + (i & 15) - pool.Z, away = dx * dx + dz * dz;
    if (away >= outer) continue;
    for (int y = pool.Y - pool.Depth - 2; y <= pool.Y + pool.Dome; ++y) {
      Ground& cell = out.Cells[std::size_t(y * COLUMN_AREA + i)];
      int up = y - pool.Y;
      if (up > 0) {
        if (away * pool.Dome * pool.Dome + up * up * inner < inner * pool.Dome * pool.Dome) cell = Ground::Air;
      } else if (-up * inner < pool.Depth * (inner - away)) {
        cell = pool.Liquid;
      } else if (IsOpen(cell)) {
        cell = Ground::Stone;
      }
    }
  }
}

// In a great hall its bowl would hang in the air.
QEL_WIDE void LookForHalls(uint32_t seed, const Pool& pool, float& most) {
  constexpr F8 DX = {0, 1, 0.7f, 0, -0.7f, -1, 0, 0}, DZ = {0, 0, 0.7f, 1, 0.7f, 0, -1, 0},
               DY = {0, 0, 0, 0, 0, 0, 0, -5};
  float reach = float(pool.Radius);
  F8 noise = HallNoise(seed, pool.X, pool.Z).At(DX * reach, DY + float(pool.Y), DZ * reach);
  for (int i = 0; i < 8; ++i) most = std::max(most, noise[i]);
}

void MakePool(uint32_t seed, LakeOptions lakes, int x, int z, Shape& out) {
  auto region = [](int block) { return block / POOL_REGION - (block % POOL_REGION < 0); };
  auto pool = PoolIn(seed, lakes, region(x), region(z));
  if (!pool || std::max(std::abs(pool->X - x - 8), std::abs(pool->Z - z - 8)) > 11 + pool->Radius) return;
  float hall = 0;
  LookForHalls(seed, *pool, hall);
  if (hall > HALL - 0.25f) return;
  if (Survey(seed, pool->X, pool->Z, float(pool->Radius)).Lowest > float(pool->Y + pool->Dome + 12))
    Hollow(*pool, x, z, out);
}

// ---- Surface ------------------------------------------------------------------------------------

struct Sheets {
  Sheet Height, Heat, Moisture, Oddness, Inland, Mountains, River, Swamp, Mesa, Slope, Dry, Patch;
};

QEL_WIDE void SpreadAll(uint32_t seed, int cornerX, int cornerZ, const Land& land, Sheets& out) {
  Spread(land.Height, out.Height), Spread(land.Heat, out.Heat), Spread(land.Moisture, out.Moisture);
  Spread(land.Oddness, out.Oddness), Spread(land.Inland, out.Inland), Spread(land.Mountains, out.Mountains);
  Spread(land.River, out.River), Spread(land.Swamp, out.Swamp), Spread(land.Mesa, out.Mesa), Spread(land.Dry, out.Dry);
  float slope[PLANE];
  for (int i = 0; i < PLANE; ++i) {
    int at = Land::Index(i / ACROSS, i % ACROSS);
    float dx = land.Height[at + Land::ACROSS] - land.Height[at - Land::ACROSS];
    float dz = land.Height[at + 1] - land.Height[at - 1];
    slope[i] = ((dx < 0 ? -dx : dx) + (dz < 0 ? -dz : dz)) * (1 / (2.f * STEP));
  }
  Spread(slope, ACROSS, out.Slope);
  Field field(seed, cornerX, cornerZ);
  for (int i = 0; i < ROWS; ++i) out.Patch.At[i] = field.At<2>(21, 22, All(float(i / 2)), COUNT_UP + float(i % 2 * 8));
}

void Dress(uint32_t seed, int x, int z, const Land& land, const Sheets& sheets, Layers& layers, Shape& out) {
  for (int i = 0; i < COLUMN_AREA; ++i) {
    auto at = [&](const Sheet& sheet) { return sheet.Cell(i >> 4, i & 15); };
    auto cell = std::size_t(i);
    uint32_t hash = HashOf(seed + 151, uint32_t(x + (i >> 4)), uint32_t(z + (i & 15)));
    float blur = float(hash >> 24) * (1 / 128.f) - 1;  // neighbours mingle where two biomes meet
    Climate climate{at(sheets.Height),
                    at(sheets.Heat),
                    at(sheets.Moisture) + 0.02f * blur,
                    at(sheets.Oddness) + 0.02f * blur,
                    at(sheets.Inland),
                    at(sheets.Mountains) + 0.03f * blur,
                    at(sheets.River),
                    at(sheets.Swamp) + 0.05f * blur,
                    at(sheets.Mesa),
                    at(sheets.Slope)};
    out.Freezes[cell] = climate.Heat < FREEZES_AT + 1;
    if (!out.Freezes[cell]) climate.Heat = std::max(climate.Heat + 1.2f * blur, float(FREEZES_AT + 1));
    BiomeId biome = Classify(climate);
    out.Biomes[cell] = biome;
    const BiomeLook& look = LookOf(biome);
    Ground top = look.Top, under = look.Under, bed = look.Bed;
    float patch = at(sheets.Patch) + 0.1f * blur;
    if (look.Patches != Ground::Air && patch > 0.2f) top = look.Patches;
    if (climate.Slope > 1.05f + 0.25f * patch && climate.Mountains > 0.1f) top = under = Ground::Stone;
    if (out.Freezes[cell] && top == Ground::Grass) top = Ground::SnowyGrass;
    if (patch > 0.45f) bed = climate.Inland < -0.3f ? Ground::Gravel : Ground::Clay;
    layers.Top[i] = uint32_t(top), layers.Under[i] = uint32_t(under), layers.Deep[i] = uint32_t(look.Deep);
    layers.Liquid[i] = uint32_t(biome == BiomeId::Swamp ? Ground::SwampWater : Ground::Water);
    layers.Level[i] = SEA_LEVEL;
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

// ---- Trees --------------------------------------------------------------------------------------

bool Bears(Ground ground) { return ground >= Ground::Grass && ground <= Ground::Podzol; }

class Forester {
 public:
  Forester(uint32_t seed, int x, int z, Shape& shape) : _seed(seed), _x(x), _z(z), _shape(shape) {}

  void Plant() {
    for (uint32_t quarter = 0; quarter < 4; ++quarter) {
      uint32_t hash = Hash(quarter);
      PlantAt(int(quarter & 1) * 8 + 1 + int(hash & 7) * 3 / 4, int(quarter >> 1) * 8 + 1 + int(hash >> 3 & 7) * 3 / 4,
              hash, true);
    }
    std::size_t large = _shape.Plants.size();
    for (uint32_t place = 0; place < 16; ++place) {
      uint32_t hash = Hash(place + 4);
      int x = int(place & 3) * 4 + int(hash & 3), z = int(place >> 2) * 4 + int(hash >> 2 & 3);
      bool crowded = false;
      for (std::size_t i = 0; i < _shape.Plants.size() && !crowded; ++i) {
        int dx = x - _shape.Plants[i].X, dz = z - _shape.Plants[i].Z, room = i < large ? 12 : 5;
        crowded = dx * dx + dz * dz < room;
      }
      if (!crowded) PlantAt(x, z, hash, false);
    }
  }

 private:
  uint32_t Hash(uint32_t place) const { return HashOf(_seed + 161, uint32_t(_x), uint32_t(_z), place); }

  void PlantAt(int x, int z, uint32_t hash, bool large) {
    auto at = std::size_t(PlaneIndex(x, z));
    const BiomeLook& look = LookOf(_shape.Biomes[at]);
    int weight = 0, all = 0;
    for (const TreeMix& mix : look.Mix) all += mix.Weight, weight += mix.Large == large ? mix.Weight : 0;
    if (!weight) return;
    float chance = look.Trees * (large ? 1.6f * float(weight) / float(all) : 1);
    if (float(hash >> 8 & 4095) >= chance * 4096) return;

    hash = hash * 0x2C1B3C6Du ^ hash >> 15;
    int pick = int(hash >> 8 & 1023) * weight >> 10;
    const TreeMix* mix = look.Mix.data();
    while (mix->Large != large || (pick -= mix->Weight) >= 0) ++mix;
    int index = mix->First + int(hash >> 18 & 255) * (mix->Last - mix->First + 1) / 256;
    int turns = TreeTemplates(mix->Kind)[std::size_t(index)].Turns ? int(hash >> 26 & 3) : 0;
    const TreeTemplate& tree = TurnedTree(mix->Kind, index, turns);

    int y = _shape.Top[at] + 1;
    if (y + tree.SizeY > MAX_BUILD_HEIGHT) return;
    for (const TreeTemplate::Part& part : tree.Parts) {  // the lowest layer must stand on even ground
      if (part.Y > 0 || part.Cell != TreeCell::Wood) continue;
      int px = x + part.X, pz = z + part.Z;
      if (!InColumn(px, y, pz)) return;
      int top = _shape.Top[std::size_t(PlaneIndex(px, pz))];
      if (top > y || top < y - 2 || !Bears(_shape.Cells[std::size_t(CellIndex(px, top, pz))])) return;
      if (top + 1 < _shape.Highest && _shape.Cells[std::size_t(CellIndex(px, top + 1, pz))] != Ground::Air) return;
    }
    uint8_t decor = mix->Decor < 0 ? TreeDecor(mix->Kind) : uint8_t(mix->Decor);
    _shape.Plants.push_back(
        {uint8_t(x), uint8_t(y), uint8_t(z), mix->Kind, uint8_t(index), uint8_t(turns), decor, look.Vines});
  }

  uint32_t _seed;
  int _x, _z;
  Shape& _shape;
};

void PlaceOutcrops(uint32_t seed, int x, int z, Shape& out) {
  using KitloCore::ItemId;
  for (uint32_t i = 0; i < 3; ++i) {
    uint32_t hash = HashOf(seed + 231, uint32_t(x), uint32_t(z), i);
    int cx = int(hash & 15), cz = int(hash >> 4 & 15), size = int(hash >> 8 & 7), chance = int(hash >> 11 & 31);
    auto at = std::size_t(PlaneIndex(cx, cz));
    uint8_t foot = out.Top[at];
    if (foot <= SEA_LEVEL) continue;
    switch (out.Biomes[at]) {
      case BiomeId::mutated_ice_flats:
        if (chance > 9) break;
        out.Outcrops.push_back({uint8_t(cx), foot, uint8_t(cz), uint8_t(2 + size / 3),
                                uint8_t(8 + size * (chance < 2 ? 4 : 1)), true, BlockData(ItemId::Packed_Ice, 0)});
        break;
      case BiomeId::redwood_taiga:
        if (chance > 2) break;
        out.Outcrops.push_back({uint8_t(cx), foot, uint8_t(cz), uint8_t(2 + size / 4), uint8_t(2 + size / 4), false,
                                BlockData(ItemId::Moss_Stone, 0)});
        break;
      case BiomeId::mutated_extreme_hills:
      case BiomeId::savanna_rock:
        if (chance > 4) break;
        out.Outcrops.push_back({uint8_t(cx), foot, uint8_t(cz), uint8_t(2 + size / 3), uint8_t(2 + size / 2), false,
                                BlockData(ItemId::Stone, uint8_t(size & 1 ? 5 : 0))});
        break;
      default:
        break;
    }
  }
}

}  // namespace

void MakeShape(uint32_t seed, LakeOptions lakes, int x, int z, Shape& out) {
  Land land(seed, lakes, x, z);
  Solids solids;
  SampleSolids(seed, x, z, land, solids);

  // Caves stay well below water, because nothing would hold it back.
  float limits[PLANE];
  for (int i = 0; i < PLANE; ++i) {
    float lowest = FREE;
    bool dry = true;
    for (int dx = -1; dx <= 1; ++dx)
      for (int dz = -1; dz <= 1; ++dz) {
        int at = Land::Index(i / ACROSS + dx, i % ACROSS + dz);
        lowest = std::min(lowest, land.Height[at] - land.Uneven[at]);
        dry &= land.Dry[at] > 0.5f;
      }
    limits[i] = dry && lowest > SEA_LEVEL + 2 ? float(COLUMN_HEIGHT) : lowest - 7;
  }
  Sheet roof;
  Spread(limits, ACROSS, roof);
  Sheets sheets;
  SpreadAll(seed, x, z, land, sheets);
  Layers layers;
  Dress(seed, x, z, land, sheets, layers, out);
  out.Highest = std::max(solids.Top * STEP, SEA_LEVEL + 1);
  out.Cells = std::make_unique_for_overwrite<Ground[]>(std::size_t(out.Highest * COLUMN_AREA));
  Fill(solids, layers, roof, out);
  LayBedrock(seed, x, z, out);
  MakePool(seed, lakes, x, z, out);
  out.Plants.clear(), out.Outcrops.clear();
  PlaceOutcrops(seed, x, z, out);
  Forester(seed, x, z, out).Plant();
}

float HeatAt(uint32_t seed, LakeOptions lakes, int x, int z) {
  Land land(seed, lakes, x & ~15, z & ~15);
  Sheet heat;
  Spread(land.Heat, heat);
  return heat.Cell(x & 15, z & 15);
}

}  // namespace Qel::Native
