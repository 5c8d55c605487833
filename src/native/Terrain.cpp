#include "native/Terrain.h"

#include <algorithm>
#include <atomic>
#include <mutex>

#include "native/terrain/Land.h"
#include "native/terrain/Noise.h"
#include "native/terrain/Shape.h"

namespace Qel::Native {

using KitloCore::ItemId;

namespace {

// Bounded memory of shapes: each place has one slot, so that a window of 32 x 32 columns never collides. What is asked
// for again later is simply made again.
class ShapeCache {
 public:
  static constexpr int SIDE = 32;

  template <class Make>
  std::shared_ptr<const Shape> Get(int x, int z, Make make) {
    Slot& slot = _slots[std::size_t((x >> 4 & (SIDE - 1)) * SIDE + (z >> 4 & (SIDE - 1)))];
    std::lock_guard lock(slot.Mutex);  // whoever needs the same shape waits instead of making it again
    if (!slot.Held || slot.X != x || slot.Z != z) {
      auto shape = std::make_shared<Shape>();
      make(*shape);
      slot.Held = std::move(shape), slot.X = x, slot.Z = z;
    }
    return slot.Held;
  }

 private:
  struct Slot {
    std::mutex Mutex;
    int X = 0, Z = 0;
    std::shared_ptr<const Shape> Held;
  };
  std::array<Slot, std::size_t(SIDE* SIDE)> _slots;
};

constexpr int SMALL = 5, TALL = 8;
constexpr const char* OAK[TALL] = {
    "............W............", "............W............", "............W............", "......LL..LWL...LL.......",
    "..L...LLL.LLWLL.LLL...L..", ".LLL.LLLLLLLWLLLLLLL.LLL.", "..L...LLL.LLLLL.LLLL..L..", ".......L...LLL..LL.......",
};

void PlantTree(const Plant& plant, int dx, int dz, BlockData* cells) {
  for (int y = 0; y < TALL; ++y)
    for (int i = 0; i < SMALL * SMALL; ++i) {
      char c = OAK[y][i];
      int x = plant.X + dx + i / SMALL - 2, z = plant.Z + dz + i % SMALL - 2;
      if (c == '.' || !InColumn(x, plant.Y + y, z)) continue;
      BlockData& cell = cells[CellIndex(x, plant.Y + y, z)];
      if (cell.ItemId() == ItemId::Air || (c == 'W' && cell.ItemId() == ItemId::Leaves))
        cell = BlockData(c == 'W' ? ItemId::Wood : ItemId::Leaves, plant.Kind);
    }
}

}  // namespace

struct Terrain::Impl {
  TerrainOptions Options;
  uint32_t Seed;
  mutable ShapeCache Shapes;

  std::shared_ptr<const Shape> ShapeAt(int x, int z) const {
    return Shapes.Get(x, z, [&](Shape& shape) { MakeShape(Seed, x, z, shape); });
  }
};

Terrain::Terrain(const TerrainOptions& options) : _impl(std::make_unique<Impl>()) {
  _impl->Options = options;
  _impl->Seed = HashOf(uint32_t(options.Seed), uint32_t(options.Seed >> 32), 0);
}
Terrain::~Terrain() = default;

const TerrainOptions& Terrain::Options() const { return _impl->Options; }

GeneratedColumn Terrain::Provide(KitloCore::DimensionType, int x, int z) const {
  GeneratedColumn out;
  std::vector<BlockData> cells(COLUMN_CELLS);
  if (_impl->Options.WorldType == KitloCore::WorldType::Flat) {
    for (int y = 0; y < 6; ++y)
      std::fill_n(cells.begin() + y * COLUMN_AREA, COLUMN_AREA,
                  BlockData(y == 0   ? ItemId::Bedrock
                            : y == 5 ? ItemId::Grass_Block
                                     : ItemId::Dirt,
                            0));
    out.Biomes.fill(uint8_t(BiomeId::Flat));
    out.Biome = BiomeId::Flat;
  } else {
    auto shape = _impl->ShapeAt(x, z);
    for (int i = 0; i < shape->Highest * COLUMN_AREA; ++i)
      cells[std::size_t(i)] = GROUND_BLOCKS[std::size_t(shape->Cells[std::size_t(i)])];
    for (int dx = -16; dx <= 16; dx += 16)
      for (int dz = -16; dz <= 16; dz += 16)
        for (const Plant& plant : _impl->ShapeAt(x + dx, z + dz)->Plants) PlantTree(plant, dx, dz, cells.data());
    std::array<int, 256> counts{};
    for (int i = 0; i < COLUMN_AREA; ++i) {
      BiomeId biome = shape->Biomes[std::size_t(i)];
      out.Biomes[std::size_t(i)] = uint8_t(biome);
      if (++counts[std::size_t(biome)] > counts[std::size_t(out.Biome)]) out.Biome = biome;
      if (shape->Heat[std::size_t(i)] > 15) continue;
      int y = COLUMN_HEIGHT - 1;
      while (cells[std::size_t(y * COLUMN_AREA + i)].ItemId() == ItemId::Air) --y;
      if (cells[std::size_t(y * COLUMN_AREA + i)].ItemId() == ItemId::Flowing_Water)
        cells[std::size_t(y * COLUMN_AREA + i)] = BlockData(ItemId::Ice, 0);
      else if (y < 125)
        cells[std::size_t((y + 1) * COLUMN_AREA + i)] = BlockData(ItemId::Snow, 0).WithHeight(2);
    }
  }
  for (int s = 0; s < SECTIONS; ++s) {
    const BlockData* from = cells.data() + s * SECTION_CELLS;
    if (std::all_of(from, from + SECTION_CELLS, [&](BlockData b) { return b.SameBytes(*from); })) {
      out.Cells[std::size_t(s)] = SectionCells::Uniform(*from);
    } else {
      out.Cells[std::size_t(s)] = SectionCells::New();
      std::copy_n(from, SECTION_CELLS, out.Cells[std::size_t(s)].Writable());
    }
  }
  return out;
}

KitloCore::Vector3i Terrain::SpawnPosition(KitloCore::Vector3i wanted) const {
  if (_impl->Options.WorldType == KitloCore::WorldType::Flat) return wanted;
  for (int ring = 0; ring < 256; ++ring)
    for (int i = -ring; i <= ring; ++i)
      for (int side = 0; side < 4; ++side) {
        int dx = side < 2 ? i : side == 2 ? ring : -ring, dz = side < 2 ? (side ? ring : -ring) : i;
        int x = (wanted.x + dx * 16) & ~15, z = (wanted.z + dz * 16) & ~15;
        Land land(_impl->Seed, x, z);
        if (land.Height[Land::Index(2, 2)] - land.Uneven[Land::Index(2, 2)] > SEA_LEVEL + 2)
          return {x + 8, wanted.y, z + 8};
      }
  return wanted;
}

float Terrain::Temperature(int x, int, int z) const {
  Land land(_impl->Seed, x & ~15, z & ~15);
  return land.Heat[Land::Index((x & 15) / 4, (z & 15) / 4)] * 0.01f;
}

std::optional<KitloCore::Vector3i> Terrain::FindNearestVillage(KitloCore::Vector3i, int) const { return {}; }

}  // namespace Qel::Native
