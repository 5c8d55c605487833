/*
 * Fills a flat column with bedrock, dirt and grass, and cuts in at most one pond. Building a
 * column and asking whether it is plain both go through PondNear, which works from the region and
 * not the column, so all columns a pond crosses agree on it. A region is six columns wide, so each
 * column lies in just one.
 */
#include "native/terrain/FlatLand.h"

#include <algorithm>
#include <cstdlib>

#include "native/BlockDatas.h"
#include "native/terrain/Noise.h"

namespace Qel::Native {
namespace {

using KitloCore::ItemId;

constexpr int REGION = 96, WIDEST = 7;  // a pond never leaves its region

struct Pond {
  int X, Z, Radius;
  bool Lava;

  bool Holds(int x, int z, int rim = 0) const {
    const int room = Radius + rim;
    return (x - X) * (x - X) + (z - Z) * (z - Z) < room * room;
  }
};

std::optional<Pond> PondNear(const Sites& sites, int x, int z) {
  // Rounds down below zero: -1 / 96 is 0, less 1 gives region -1, and -96 gives -1 as well.
  auto region = [](int block) { return block / REGION - (block % REGION < 0); };
  const int rx = region(x), rz = region(z);
  const uint32_t hash = HashOf(sites.Seed() + 241, uint32_t(rx), uint32_t(rz));
  const bool isLava = (hash & 3) == 0;
  if ((hash >> 2 & 3) == 0 || !(isLava ? sites.Lakes().Lava : sites.Lakes().Water)) return {};
  constexpr int ROOM = REGION - 2 * (WIDEST + 1);
  const Pond pond{rx * REGION + WIDEST + 1 + int(hash >> 4 & 0xFFF) % ROOM,
                  rz * REGION + WIDEST + 1 + int(hash >> 16 & 0xFFF) % ROOM, 3 + int(hash >> 28) % (WIDEST - 2),
                  isLava};
  // The corners are 14 blocks apart, less than a column, so they reach every column the square
  // touches.
  for (int dx : {-WIDEST, WIDEST})
    for (int dz : {-WIDEST, WIDEST})
      if (sites.At(SiteKind::Village, (pond.X + dx) & ~15, (pond.Z + dz) & ~15)) return {};
  return pond;
}

}  // namespace

void MakeFlatLand(const Sites& sites, int x, int z, GeneratedColumn& out) {
  constexpr int DEEPEST = 2;
  const auto pond = PondNear(sites, x, z);
  BlockData* cells = (out.Cells[0] = SectionCells::New()).Writable();
  std::fill_n(cells, SECTION_CELLS, BlockData());
  for (int i = 0; i <= FLAT_GROUND * COLUMN_AREA + COLUMN_AREA - 1; ++i) {
    const int y = i / COLUMN_AREA, cx = x + (i >> 4 & 15), cz = z + (i & 15);
    // The lower liquid layer is one cell narrower. Testing y first matters: further down, Radius
    // plus rim could turn negative, and its square would count as room.
    const bool isPond = pond && y > FLAT_GROUND - DEEPEST && pond->Holds(cx, cz, y - FLAT_GROUND);
    cells[i] = isPond             ? BlockData(pond->Lava ? ItemId::Flowing_Lava : ItemId::Flowing_Water, 0)
               : y == 0           ? BlockDatas::BedrockBlock
               : y == FLAT_GROUND ? BlockDatas::GrassBlock
                                  : BlockDatas::DirtBlock;
  }
  std::fill(out.Cells.begin() + 1, out.Cells.end(), SectionCells::Uniform(BlockData()));
  out.Biomes.fill(uint8_t(BiomeId::Flat));
  out.Biome = BiomeId::Flat;
}

bool IsPlainFlatLand(const Sites& sites, int x, int z) {
  // No cell of the column is more than 12 blocks from its middle, so this rim catches any pond
  // reaching in.
  constexpr int RIM = 16;
  const auto pond = PondNear(sites, x, z);
  return !(pond && pond->Holds(x, z, RIM)) && !sites.At(SiteKind::Village, x & ~15, z & ~15);
}

}  // namespace Qel::Native
