#include "native/Terrain.h"

#include <algorithm>
#include <cstdlib>
#include <mutex>

#include "native/WideBuild.h"
#include "native/terrain/Biomes.h"
#include "native/terrain/Decorate.h"
#include "native/terrain/Noise.h"
#include "native/terrain/Sites.h"
#include "native/terrain/Underworld.h"

namespace Qel::Native {

using KitloCore::ItemId;

namespace {

// The shapes that were made last. Columns are asked for side by side, so a shape is still here when the last of its
// neighbours needs it; what is asked for later is simply made again.
class ShapeCache {
 public:
  template <class Make>
  std::shared_ptr<const Shape> Get(int x, int z, Make make) {
    const std::shared_ptr<Entry> entry = Find({x, z});
    std::call_once(entry->IsMade, make, entry->Made);  // whoever needs the same shape waits instead of making it again
    return {entry, &entry->Made};
  }

 private:
  static constexpr std::size_t SIZE = 256;  // three rings of columns around the widest view

  using Place = std::pair<int, int>;
  struct Entry {
    std::once_flag IsMade;
    Shape Made;
  };

  std::shared_ptr<Entry> Find(Place place) {
    std::lock_guard lock(_mutex);
    auto at = std::size_t(std::ranges::find(_places, place) - _places.begin());
    if (at == SIZE || !_entries[at]) {
      at = std::exchange(_oldest, (_oldest + 1) % SIZE);
      _places[at] = place;
      _entries[at] = std::make_shared<Entry>();
    }
    return _entries[at];
  }

  std::mutex _mutex;
  std::array<Place, SIZE> _places;
  std::array<std::shared_ptr<Entry>, SIZE> _entries;
  std::size_t _oldest = 0;
};

}  // namespace

struct Terrain::Impl {
  TerrainOptions Options;
  uint32_t Seed;
  LakeOptions Lakes;
  mutable ShapeCache Shapes;

  std::shared_ptr<const Shape> ShapeAt(int x, int z) const {
    return Shapes.Get(x, z, [&](Shape& shape) { MakeShape(Seed, Lakes, IsInVillage(x, z), x, z, shape); });
  }

  // No lake, no cave and no crown of a tree where the ground should be.
  bool IsClear(int x, int z, float height) const {
    auto shape = ShapeAt(x & ~15, z & ~15);
    int top = shape->Top[std::size_t(PlaneIndex(x & 15, z & 15))], above = CellIndex(x & 15, top + 1, z & 15);
    bool isOpen = top + 1 >= shape->Highest || shape->Cells[std::size_t(above)] == Ground::Air;
    auto isUnder = [&](const Plant& tree) {
      int dx = tree.X - (x & 15), dz = tree.Z - (z & 15);
      return dx * dx + dz * dz < 40;
    };
    return isOpen && float(top) > height - 4 && std::none_of(shape->Plants.begin(), shape->Plants.end(), isUnder);
  }

  bool HasVillages() const { return Options.UseVillages && Options.WorldType != KitloCore::WorldType::Flat; }
  bool IsInVillage(int x, int z) const { return HasVillages() && SiteAt(Seed, SiteKind::Village, x, z); }

  void ProvideLand(int x, int z, GeneratedColumn& out) const {
    std::array<std::shared_ptr<const Shape>, 9> shapes;
    Surroundings around;
    for (std::size_t i = 0; i < 9; ++i) {
      shapes[i] = ShapeAt(x + (int(i) / 3 - 1) * COLUMN_WIDTH, z + (int(i) % 3 - 1) * COLUMN_WIDTH);
      around[i] = shapes[i].get();
    }
    Decorate(Seed, x, z, around, Options.UseDecorations, out.Cells);
    out.HasVillage = IsInVillage(x, z);
    std::array<int, 256> counts{};
    int most = 0;
    for (std::size_t i = 0; i < COLUMN_AREA; ++i) {
      BiomeId biome = shapes[4]->Biomes[i];
      out.Biomes[i] = uint8_t(biome);
      if (++counts[std::size_t(biome)] > most) most = counts[std::size_t(biome)], out.Biome = biome;
    }
  }
};

Terrain::Terrain(const TerrainOptions& options) : _impl(std::make_unique<Impl>()) {
  _impl->Options = options;
  _impl->Seed = HashOf(uint32_t(options.Seed), uint32_t(options.Seed >> 32), 0);
  _impl->Lakes = {options.UseWaterLakes, options.UseLavaLakes};
}
Terrain::~Terrain() = default;

const TerrainOptions& Terrain::Options() const { return _impl->Options; }

GeneratedColumn Terrain::Provide(KitloCore::DimensionType dimension, int x, int z) const {
  if (const WideBuild* wide = Wide()) return (this->*wide->ProvideColumn)(dimension, x, z);
  GeneratedColumn out;
  if (dimension == KitloCore::DimensionType::Nether) {
    MakeUnderworld(_impl->Seed, x, z, out.Cells);
    out.Biomes.fill(uint8_t(BiomeId::Hell));
    out.Biome = BiomeId::Hell;
  } else if (_impl->Options.WorldType == KitloCore::WorldType::Flat) {
    BlockData* cells = (out.Cells[0] = SectionCells::New()).Writable();
    std::fill_n(cells, SECTION_CELLS, BlockData());
    for (int y = 0; y < 6; ++y)
      std::fill_n(cells + y * COLUMN_AREA, COLUMN_AREA,
                  BlockData(y == 0   ? ItemId::Bedrock
                            : y == 5 ? ItemId::Grass_Block
                                     : ItemId::Dirt,
                            0));
    std::fill(out.Cells.begin() + 1, out.Cells.end(), SectionCells::Uniform(BlockData()));
    out.Biomes.fill(uint8_t(BiomeId::Flat));
    out.Biome = BiomeId::Flat;
  } else {
    _impl->ProvideLand(x, z, out);
  }
  return out;
}

KitloCore::Vector3i Terrain::SpawnPosition(KitloCore::Vector3i wanted) const {
  if (const WideBuild* wide = Wide()) return (this->*wide->SpawnPosition)(wanted);
  if (_impl->Options.WorldType == KitloCore::WorldType::Flat) return wanted;
  constexpr int PLEASANT = 48, ANY = 256;  // columns to each side; first light should fall on mild, open land
  for (int reach : {PLEASANT, ANY})
    for (int ring = 0; ring <= reach; ++ring)
      for (int dx = -ring; dx <= ring; ++dx)
        for (int dz = -ring; dz <= ring; dz += std::abs(dx) == ring ? 1 : 2 * ring) {
          int x = (wanted.x + dx * COLUMN_WIDTH) | 8, z = (wanted.z + dz * COLUMN_WIDTH) | 8;
          Outlook land = Survey(_impl->Seed, x, z, 10);
          if (land.Lowest < SEA_LEVEL + 4 || land.Highest - land.Lowest > 6) continue;
          const BiomeLook& look = LookOf(Classify(land.Middle));
          bool isMild = look.Top == Ground::Grass && look.Trees > 0 && look.Trees < 0.2f && land.Middle.Heat > 38;
          if ((isMild || reach == ANY) && _impl->IsClear(x, z, land.Middle.Height)) return {x, wanted.y, z};
        }
  return wanted;
}

float Terrain::Temperature(int x, int, int z) const {
  constexpr float MILD = 80;
  if (_impl->Options.WorldType == KitloCore::WorldType::Flat) return MILD;
  return HeatAt(_impl->Seed, _impl->Lakes, x, z);
}

std::optional<KitloCore::Vector3i> Terrain::FindNearestVillage(KitloCore::Vector3i from, int radius) const {
  if (const WideBuild* wide = Wide()) return (this->*wide->FindNearestVillage)(from, radius);
  if (!_impl->HasVillages()) return {};
  auto village = NearestSite(_impl->Seed, SiteKind::Village, from.x, from.z, radius);
  if (!village) return {};
  return KitloCore::Vector3i(village->X, village->Y, village->Z);
}

}  // namespace Qel::Native
