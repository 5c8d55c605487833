/*
 * Checks finished land: first that columns come out the same in any order, on several threads and
 * in both builds, then that their contents make sense. Sample picks columns, Digests has worker
 * threads provide them from one shared Terrain, and Digest turns each into a number. Tests that
 * look across column borders put 16 by 16 columns into a Region and address cells from its corner.
 * Others call Provide for single columns, whose x and z are the world position of the corner and a
 * multiple of 16.
 */
#include "native/Terrain.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <thread>
#include <tuple>

#include "native/WideBuild.h"
#include "native/terrain/Land.h"
#include "native/terrain/Sites.h"

namespace Qel::Native {
namespace {

using KitloCore::DimensionType;
using KitloCore::ItemId;
using KitloCore::Vector3i;

// Mixes the parts in one after the other, so swapped cells change the result too. The shift
// carries the high bits down, which a product alone never does.
uint64_t Digest(const GeneratedColumn& column) {
  auto digest = uint64_t(column.Biome);
  auto add = [&](uint64_t value) { digest = (digest ^ value) * 0x9E3779B97F4A7C15u, digest ^= digest >> 29; };
  for (const SectionCells& section : column.Cells)
    for (int i = 0; i < SECTION_CELLS; ++i) add(section[i].Bits());
  for (uint8_t biome : column.Biomes) add(biome);
  for (const SpawnCollectorElem& report : column.Reports)
    for (int part : {report.Pos.x, report.Pos.y, report.Pos.z, int(report.Type), int(report.Data)}) add(uint64_t(part));
  return digest;
}

constexpr int ACROSS = 16;  // columns

struct Corner {
  int X, Z;
};

// Columns from four far corners, so that the memory of shapes has to forget some, and all columns of a place of each
// kind.
std::vector<Corner> Sample(DimensionType dimension, const TerrainOptions& options) {
  std::vector<Corner> columns;
  // Takes 64 columns at each corner, and each entry lies at another corner than the one before.
  // For i = 17 both x and z are 4096 + 16 - 96 = 4016.
  for (int i = 0; i < ACROSS * ACROSS; ++i)
    columns.push_back({i % 4 * 4096 + i / ACROSS * 16 - 96, i % 4 * 4096 + i % ACROSS * 16 - 96});
  const Sites sites(options);
  for (int i = 0; i < SITE_KINDS; ++i) {
    // Samples bridges only for the Nether and the other kinds only for the other dimension.
    if ((SiteKind(i) == SiteKind::NetherBridge) != (dimension == DimensionType::Nether)) continue;
    const auto site = sites.Nearest(SiteKind(i), 0, 0, 4096);
    // The mask rounds down to a column corner for negative places as well: -20 becomes -32.
    for (int x = (site->X - site->Reach) & ~15; x < site->X + site->Reach; x += 16)
      for (int z = (site->Z - site->Reach) & ~15; z < site->Z + site->Reach; z += 16) columns.push_back({x, z});
  }
  return columns;
}

// One digest for each column, made in any order.
std::vector<uint64_t> Digests(DimensionType dimension, std::size_t threads, uint32_t order) {
  constexpr TerrainOptions OPTIONS{.Seed = 5};
  const Terrain terrain(OPTIONS);
  const std::vector<Corner> columns = Sample(dimension, OPTIONS);
  std::vector<std::size_t> places(columns.size());
  for (std::size_t i = 0; i < places.size(); ++i) places[i] = i;
  // Only the order of the work is shuffled. Each digest goes to the place of its column, so
  // results of different runs can be compared, and no two threads write the same element.
  std::shuffle(places.begin(), places.end(), std::mt19937(order));
  std::vector<uint64_t> digests(places.size());
  std::vector<std::thread> workers;
  for (std::size_t t = 0; t < threads; ++t) {
    workers.emplace_back([&, t] {
      for (std::size_t i = t; i < places.size(); i += threads) {
        const auto [x, z] = columns[places[i]];
        digests[places[i]] = Digest(terrain.Provide(dimension, x, z));
      }
    });
  }
  for (std::thread& worker : workers) worker.join();
  return digests;
}

// The numbers change whenever the land does: worlds that players have begun then get a seam where old columns meet new
// ones.
TEST(Terrain, IsTheSameInAnyOrderOnAnyNumberOfThreadsAndOnAnyMachine) {
  struct Case {
    DimensionType Dimension;
    uint64_t Digest;
  };
  for (Case c : {Case{DimensionType::Upper, 6025786843413520136u}, {DimensionType::Nether, 11200968562078209068u}}) {
    auto digests = Digests(c.Dimension, 1, 1);
    // The narrow build, eight threads and another order must together give the digests of the
    // first run. The switch outlives this call, so it is turned on again afterwards.
    UseWideBuild(false);
    EXPECT_EQ(digests, Digests(c.Dimension, 8, 2));
    UseWideBuild(true);
    uint64_t all = 0;
    for (uint64_t digest : digests) all = all * 31 + digest;
    EXPECT_EQ(all, c.Digest) << int(c.Dimension);
  }
}

TEST(Terrain, HidesEmeraldsInMountainsAndCocoaInJungles) {
  const Terrain terrain({.Seed = 1});
  int diamonds = 0, emeralds = 0, pods = 0;
  for (int x = -2400; x < 2400; x += 96)
    for (int z = -2400; z < 2400; z += 96) {
      const GeneratedColumn column = terrain.Provide(DimensionType::Upper, x, z);
      auto at = [&](int cx, int y, int cz) { return column.Cells[std::size_t(y >> 4)][CellIndex(cx, y & 15, cz)]; };
      int found = 0, gems = 0;
      for (int y = 1; y < COLUMN_HEIGHT; ++y)
        for (int i = 0; i < COLUMN_AREA; ++i) {
          const BlockData block = at(i >> 4, y, i & 15);
          found += block.ItemId() == ItemId::Emerald_Ore, gems += block.ItemId() == ItemId::Diamond_Ore;
          if (block.ItemId() != ItemId::Cocoa) continue;
          ++pods;
          const Direction back = block.OverlayDirection();
          // The overlay direction points from the pod to its trunk: East means x + 1, North means
          // z + 1.
          const int trunkX = (i >> 4) + (back == Direction::East) - (back == Direction::West);
          const int trunkZ = (i & 15) + (back == Direction::North) - (back == Direction::South);
          // Both must be 0 to 15: -1 sets the high bits and 16 sets bit 4. A trunk in the next
          // column is not looked up.
          const bool isHere = ((trunkX | trunkZ) & ~15) == 0;
          EXPECT_TRUE(!isHere || at(trunkX, y, trunkZ).ItemId() == ItemId::Wood);
        }
      // Diamonds count only in columns that have emeralds as well, so the comparison below is
      // between the same columns.
      if (found) emeralds += found, diamonds += gems;
    }
  EXPECT_GT(emeralds, 20);
  EXPECT_LT(emeralds, diamonds);
  EXPECT_GT(pods, 20);
}

// In these columns hanging fire once looked for rock above the roof.
TEST(Terrain, StaysBelowTheRoofOfTheSecondDimension) {
  for (auto [seed, x, z] : {std::tuple{2, 192, -160}, {8, 96, 32}}) {
    const GeneratedColumn column = Terrain({.Seed = seed}).Provide(DimensionType::Nether, x, z);
    // The last index is the highest cell at the far corner, x and z both 15.
    EXPECT_EQ(column.Cells.back()[SECTION_CELLS - 1].ItemId(), ItemId::Bedrock);
  }
}

// A square of finished columns.
class Region {
 public:
  // Provides all 256 columns at once, in the order At relies on: column (2, 3) is entry 2 * 16 + 3
  // = 35. The corner must be a multiple of 16.
  Region(const Terrain& terrain, int x, int z) : _x(x), _z(z) {
    for (int i = 0; i < ACROSS * ACROSS; ++i)
      _columns.push_back(terrain.Provide(DimensionType::Upper, x + i / ACROSS * 16, z + i % ACROSS * 16));
  }
  ItemId At(int x, int y, int z) const {  // from the corner
    return _columns[std::size_t((x >> 4) * ACROSS + (z >> 4))]
        .Cells[std::size_t(y >> 4)][CellIndex(x & 15, y & 15, z & 15)]
        .ItemId();
  }
  // Ends at the highest block that is not air, liquids and leaves included; there has to be one,
  // or y would run below zero.
  int Top(int x, int z) const {
    int y = COLUMN_HEIGHT - 1;
    while (At(x, y, z) == ItemId::Air) --y;
    return y;
  }
  int X() const { return _x; }
  int Z() const { return _z; }

 private:
  int _x, _z;
  std::vector<GeneratedColumn> _columns;
};

// Heights on the side that two columns share must be the same for both, or the ground breaks off there.
TEST(Terrain, ColumnsMeetWithoutSeams) {
  // Index 0 is one side of a column and LAST the other, so LAST here and 0 in the neighbour are
  // the same place.
  constexpr int LAST = 16 / Land::STEP;
  float worst = 0;
  for (uint32_t seed : {4, 15, 20})
    for (int x = -768; x < 768; x += 48)
      for (int z = -768; z < 768; z += 48) {
        const Land here(seed, {}, x, z), east(seed, {}, x + 16, z), north(seed, {}, x, z + 16);
        auto compare = [&](int at, const Land& other, int there) {
          for (auto field : {&Land::Height, &Land::Uneven, &Land::Heat, &Land::Moisture, &Land::Oddness})
            worst = std::max(worst, std::abs((here.*field)[at] - (other.*field)[there]));
        };
        for (int i = 0; i <= LAST; ++i) {
          compare(Land::Index(LAST, i), east, Land::Index(0, i));
          compare(Land::Index(i, LAST), north, Land::Index(i, 0));
        }
      }
  EXPECT_LT(worst, 0.05f);
}

TEST(Terrain, StandsOnItsOwn) {
  for (int64_t seed : {2, 4, 7}) {
    Terrain terrain({.Seed = seed});
    Region region(terrain, -128, -128);
    int holes = 0, leaks = 0, hanging = 0, wrongSnow = 0;
    // Stays one cell inside the region because the liquid check reads the neighbours on all four
    // sides.
    for (int x = 1; x < ACROSS * 16 - 1; ++x)
      for (int z = 1; z < ACROSS * 16 - 1; ++z) {
        holes += region.At(x, 0, z) != ItemId::Bedrock;
        for (int y = 1; y < COLUMN_HEIGHT - 1; ++y) {
          ItemId id = region.At(x, y, z), below = region.At(x, y - 1, z);
          // The pair (0, 0) looks at the cell below, the others at the same height. Air above a
          // liquid is fine and is not tested.
          if (id == ItemId::Flowing_Water || id == ItemId::Flowing_Lava)
            for (auto [dx, dz] : {std::pair{0, 0}, {1, 0}, {-1, 0}, {0, 1}, {0, -1}})
              leaks += region.At(x + dx, dx || dz ? y : y - 1, z + dz) == ItemId::Air;
          if (id == ItemId::Shrub || id == ItemId::Flower || id == ItemId::Cactus || id == ItemId::Sugar_Canes)
            hanging += below == ItemId::Air || below == ItemId::Flowing_Water;
        }
        if ((x + z) % 41 == 0) {
          ItemId top = region.At(x, region.Top(x, z), z);
          // The cast cuts off the fraction, so 15.9 still counts as cold. The coordinates are
          // those of the world, hence the region's corner is added.
          bool cold = int(terrain.Temperature(region.X() + x, 64, region.Z() + z)) <= 15;
          wrongSnow += cold != (top == ItemId::Snow || top == ItemId::Ice);
        }
      }
    EXPECT_EQ(holes, 0) << "in the floor, seed " << seed;
    EXPECT_EQ(leaks, 0) << "of water or lava, seed " << seed;
    EXPECT_EQ(hanging, 0) << "plants, seed " << seed;
    EXPECT_EQ(wrongSnow, 0) << "seed " << seed;
  }
}

// Mountains lean out over their valleys, but nothing floats.
TEST(Terrain, MountainsHangTogether) {
  constexpr int WIDTH = 128, FOOT = 70;
  Terrain terrain({.Seed = 5});
  Region region(terrain, 208, -80);
  std::vector<bool> seen(std::size_t(WIDTH * WIDTH * COLUMN_HEIGHT));
  std::vector<Vector3i> part;
  auto visit = [&](int x, int y, int z) {
    if (std::min(x, z) < 0 || std::max(x, z) >= WIDTH || y < FOOT || y >= COLUMN_HEIGHT) return;
    // For vector<bool>, auto gives a reference to the bit, so the assignment below marks the cell
    // in seen. With bool here it would change only a copy, and cells would be visited again
    // without end.
    auto known = seen[std::size_t((y * WIDTH + x) * WIDTH + z)];
    ItemId id = region.At(x, y, z);
    if (known || id == ItemId::Air || id == ItemId::Flowing_Water || id == ItemId::Flowing_Lava) return;
    known = true;
    part.push_back({x, y, z});
  };
  std::size_t largest = 0;
  // Works upward from FOOT: everything joined to the lowest layer is seen in the first pass, so a
  // part begun higher up hangs free unless it meets a side.
  for (int y = FOOT; y < COLUMN_HEIGHT; ++y)
    for (int i = 0; i < WIDTH * WIDTH; ++i) {
      part.clear();
      visit(i / WIDTH, y, i % WIDTH);
      bool isHeld = y == FOOT;
      // The part is its own queue: visit appends while this loop walks it. An index and a copy
      // survive the growth of the vector, a reference would not.
      for (std::size_t next = 0; next < part.size(); ++next) {
        Vector3i at = part[next];
        isHeld |= std::min(at.x, at.z) == 0 || std::max(at.x, at.z) == WIDTH - 1;  // the land outside may hold it
        visit(at.x - 1, at.y, at.z), visit(at.x + 1, at.y, at.z), visit(at.x, at.y - 1, at.z);
        visit(at.x, at.y + 1, at.z), visit(at.x, at.y, at.z - 1), visit(at.x, at.y, at.z + 1);
      }
      if (!isHeld) largest = std::max(largest, part.size());
    }
  EXPECT_LT(largest, 12u);
}

TEST(Terrain, PlayersBeginOnOpenDryLandNearATree) {
  struct Case {
    int64_t Seed;
    int X, Z;
  };
  std::vector<Case> cases{{22, 22, 508},
                          {399, 399, 101},  // beside a tree of the next column
                          {571, 571, 977},
                          {4222, 126, 404}};  // on an island without trees
  for (int64_t seed = 1; seed <= 12; ++seed) cases.push_back({seed, 0, 0});
  for (const auto& [seed, x, z] : cases) {
    Terrain terrain({.Seed = seed});
    Vector3i spawn = terrain.SpawnPosition({x, 126, z});
    auto column = terrain.Provide(DimensionType::Upper, spawn.x & ~15, spawn.z & ~15);
    int y = COLUMN_HEIGHT - 1;
    // Captures y by reference, so the loop below walks down simply by lowering y.
    auto at = [&] { return column.Cells[std::size_t(y >> 4)][CellIndex(spawn.x & 15, y & 15, spawn.z & 15)].ItemId(); };
    while (at() == ItemId::Air) --y;
    EXPECT_EQ(spawn.y, 126);
    for (ItemId id : {ItemId::Flowing_Water, ItemId::Flowing_Lava, ItemId::Leaves, ItemId::Wood})
      EXPECT_NE(at(), id) << "seed " << seed;
    bool hasTree = false;
    // Looks through 5 by 5 columns, at offsets from -32 to 32 around the spawn's own.
    for (int i = 0; i < 25; ++i) {
      const auto near =
          terrain.Provide(DimensionType::Upper, (spawn.x & ~15) + 16 * (i % 5 - 2), (spawn.z & ~15) + 16 * (i / 5 - 2));
      for (const SectionCells& section : near.Cells)
        for (int cell = 0; cell < SECTION_CELLS; ++cell) hasTree |= section[cell].ItemId() == ItemId::Wood;
    }
    EXPECT_TRUE(hasTree) << "seed " << seed;
  }
}

// The automatic tour goes to the first village of this seed, high over its roofs.
TEST(Terrain, PlayersBeginNearAVillage) {
  constexpr int SEED = 42, NEAR = 250, ABOVE = 90;
  const Terrain terrain({.Seed = SEED});
  const Vector3i spawn = terrain.SpawnPosition({SEED, 126, (SEED ^ 0x107559EA) % 2048});
  const auto village = terrain.FindNearestVillage(spawn, NEAR);
  ASSERT_TRUE(village);
  // The or is zero only if both remainders are, which puts the village on a column corner.
  EXPECT_EQ(village->x % 16 | village->z % 16, 0);
  const auto column = terrain.Provide(DimensionType::Upper, village->x, village->z);
  EXPECT_EQ(column.Cells[ABOVE >> 4][CellIndex(0, ABOVE & 15, 0)].ItemId(), ItemId::Air);
}

TEST(Terrain, FindsTheNearestVillageWithoutLookingForEver) {
  constexpr int ANYWHERE = 0x7FFFFFFF;
  Terrain terrain({.Seed = 4});
  auto village = terrain.FindNearestVillage({0, 0, 0}, ANYWHERE);
  ASSERT_TRUE(village);
  EXPECT_TRUE(terrain.Provide(DimensionType::Upper, village->x & ~15, village->z & ~15).HasVillage);
  // Rounded down, and one less below, so the radius surely ends before the village: a distance of
  // 141.4 gives 140.
  int away = int(std::sqrt(double(village->x) * village->x + double(village->z) * village->z));
  EXPECT_FALSE(terrain.FindNearestVillage({0, 0, 0}, away - 1));
  EXPECT_EQ(terrain.FindNearestVillage({village->x + 30, 0, village->z}, 40), village);
  // With nothing to find, the search still has to end, even for the largest radius.
  EXPECT_FALSE(Terrain({.Seed = 4, .UseVillages = false}).FindNearestVillage({0, 0, 0}, ANYWHERE));
  using enum KitloCore::WorldType;
  EXPECT_TRUE(Terrain({.Seed = 4, .WorldType = Flat}).FindNearestVillage({0, 0, 0}, ANYWHERE));
  EXPECT_FALSE(Terrain({.Seed = 4, .WorldType = Flat, .UseVillages = false}).FindNearestVillage({0, 0, 0}, ANYWHERE));
}

TEST(Terrain, FlatWorldsAreSixHighWithWhatThePlayerWants) {
  constexpr auto FLAT = KitloCore::WorldType::Flat;
  const Terrain terrain(
      {.Seed = 4, .WorldType = FLAT, .UseWaterLakes = false, .UseLavaLakes = false, .UseVillages = false});
  const Terrain wet({.Seed = 4, .WorldType = FLAT, .UseVillages = false});
  int water = 0, lava = 0;
  for (int x = -480; x < 480; x += 16)
    for (int z = -480; z < 480; z += 16) {
      const auto column = terrain.Provide(DimensionType::Upper, x, z), ponds = wet.Provide(DimensionType::Upper, x, z);
      EXPECT_EQ(column.Biome, BiomeId::Flat);
      for (int i = 0; i < SECTION_CELLS; ++i) {
        // Cells are numbered layer by layer, so with 256 to a layer i = 1300 lies at y = 5.
        const int y = i / COLUMN_AREA;
        ASSERT_EQ(column.Cells[0][i].ItemId(), y == 0   ? ItemId::Bedrock
                                               : y < 5  ? ItemId::Dirt
                                               : y == 5 ? ItemId::Grass_Block
                                                        : ItemId::Air);
        const ItemId id = ponds.Cells[0][i].ItemId();
        water += id == ItemId::Flowing_Water, lava += id == ItemId::Flowing_Lava;
        ASSERT_TRUE(y <= 5 || id == ItemId::Air) << "ponds lie in the ground";
      }
    }
  EXPECT_GT(water, 1000);
  EXPECT_GT(lava, 200);
  for (int x = 0; x < 8000; x += 400) EXPECT_GT(terrain.Temperature(x, 64, x), 15) << "no snow lies there";
}

}  // namespace
}  // namespace Qel::Native
