/*
 * Makes the columns of the world and answers questions about its land, such as where to begin and
 * where the nearest village lies. A column gets its ground first, from the underworld, the flat
 * land or ProvideLand, and AddPlaces then builds on it. Natural land rests on shapes, which
 * ShapeAt makes on demand and keeps, since a column also reads its eight neighbours; the search
 * for a spawn point uses the same store. Where Wide() gives a build, three of the public calls
 * hand their work to it.
 */
#include "native/Terrain.h"

#include <algorithm>
#include <cstdlib>

#include "native/WideBuild.h"
#include "native/places/Places.h"
#include "native/terrain/Biomes.h"
#include "native/terrain/Decorate.h"
#include "native/terrain/FlatLand.h"
#include "native/terrain/Noise.h"
#include "native/terrain/Underworld.h"

namespace Qel::Native {

using KitloCore::DimensionType;
using KitloCore::ItemId;

struct Terrain::Impl {
  TerrainOptions Options;
  // Must stay above Seed and Lakes, which are read from it: members are set up in order of
  // declaration.
  Native::Places Places;
  const uint32_t Seed = Places.Where().Seed();
  const LakeOptions Lakes = Places.Where().Lakes();

  // Columns are asked for side by side, so a shape is still here when the last of its neighbours needs it.
  static constexpr std::size_t SHAPES = 256;  // three rings of columns around the widest view
  mutable Memory<Shape, SHAPES> Shapes;

  explicit Impl(const TerrainOptions& options) : Options(options), Places(options) {}

  std::shared_ptr<const Shape> ShapeAt(int x, int z) const {
    return Shapes.Get(x, z, [&](Shape& shape) {
      // Must outlive MakeShape, as `levels` points into these plans.
      const Plans plans = Places.Near(DimensionType::Upper, x, z);
      std::vector<const Levels*> levels;
      for (const auto& plan : plans)
        if (plan->Ground) levels.push_back(&*plan->Ground);
      MakeShape(Seed, Lakes, levels, x, z, shape);
    });
  }

  // Whether a tree of that column reaches over a place, told from its corner.
  static bool IsUnderTree(const Shape& shape, int x, int z) {
    return std::ranges::any_of(shape.Plants, [&](const Plant& tree) {
      const int dx = tree.X - x, dz = tree.Z - z;
      // Just over six blocks: 6 and 1 give 37, which counts, while 6 and 2 give 40, which does
      // not.
      return dx * dx + dz * dz < 40;
    });
  }
  bool IsUnderTree(int x, int z) const {  // also under trees of the neighbouring columns
    // The place is told anew from each column's corner: for x = 18, the column at 32 sees it at 2
    // - 16 = -14.
    for (int dx = -COLUMN_WIDTH; dx <= COLUMN_WIDTH; dx += COLUMN_WIDTH)
      for (int dz = -COLUMN_WIDTH; dz <= COLUMN_WIDTH; dz += COLUMN_WIDTH)
        if (IsUnderTree(*ShapeAt((x & ~15) + dx, (z & ~15) + dz), (x & 15) - dx, (z & 15) - dz)) return true;
    return false;
  }

  // Without one nearby a new player could make no tool, and on an island he would not know where to look.
  bool HasTreeNear(int x, int z) const {
    // Goes through up to 25 columns and makes the shapes that are not in store, so callers should
    // try cheaper tests first.
    constexpr int REACH = 2 * COLUMN_WIDTH;
    for (int dx = -REACH; dx <= REACH; dx += COLUMN_WIDTH)
      for (int dz = -REACH; dz <= REACH; dz += COLUMN_WIDTH)
        if (!ShapeAt((x & ~15) + dx, (z & ~15) + dz)->Plants.empty()) return true;
    return false;
  }

  // Whether the ground is there at that height: no lake, no cave and no crown of a tree in its place.
  bool IsClear(int x, int z, float height) const {
    auto shape = ShapeAt(x & ~15, z & ~15);
    int top = shape->Top[std::size_t(PlaneIndex(x & 15, z & 15))], above = CellIndex(x & 15, top + 1, z & 15);
    // The height is tested first, so that no cell is read at or above Highest.
    bool isOpen = top + 1 >= shape->Highest || shape->Cells[std::size_t(above)] == Ground::Air;
    // For a height of 70 the top must be 67 or more; a cave mouth that lowers it further fails.
    return isOpen && float(top) > height - 4 && !IsUnderTree(*shape, x & 15, z & 15) && !IsBuiltOn(x, top, z);
  }

  bool IsBuiltOn(int x, int y, int z) const {
    const Plans plans = Places.Near(DimensionType::Upper, x & ~15, z & ~15);
    return std::ranges::any_of(plans, [&](const auto& plan) { return plan->IsTaken(x, y, z, 3); });
  }

  void AddPlaces(DimensionType dimension, int x, int z, const Surroundings* shapes, GeneratedColumn& out) const {
    const Plans plans = Places.Near(dimension, x, z);
    Build(plans, dimension, x, z, shapes, out);
    // A village that is merely near does not count; its Ground must fill this column.
    out.HasVillage = std::ranges::any_of(plans, [&](const auto& plan) {
      return plan->Where->Kind == SiteKind::Village && plan->Ground && plan->Ground->Fills(x, z);
    });
  }

  void ProvideLand(int x, int z, GeneratedColumn& out) const {
    // Keeps the shapes alive while `around` points at them, even if the store lets go of them.
    // Index 4 is the column itself.
    std::array<std::shared_ptr<const Shape>, 9> shapes;
    Surroundings around;
    for (std::size_t i = 0; i < 9; ++i) {
      shapes[i] = ShapeAt(x + (int(i) / 3 - 1) * COLUMN_WIDTH, z + (int(i) % 3 - 1) * COLUMN_WIDTH);
      around[i] = shapes[i].get();
    }
    Decorate(Seed, x, z, around, Options.UseDecorations, out.Cells);
    std::array<int, 256> counts{};
    int most = 0;
    for (std::size_t i = 0; i < COLUMN_AREA; ++i) {
      BiomeId biome = shapes[4]->Biomes[i];
      out.Biomes[i] = uint8_t(biome);
      // Finds the commonest biome. In a tie the one that reached the count first stays, as only a
      // higher count replaces it.
      if (++counts[std::size_t(biome)] > most) most = counts[std::size_t(biome)], out.Biome = biome;
    }
    AddPlaces(DimensionType::Upper, x, z, &around, out);
  }
};

Terrain::Terrain(const TerrainOptions& options) : _impl(std::make_unique<Impl>(options)) {}
Terrain::~Terrain() = default;

const TerrainOptions& Terrain::Options() const { return _impl->Options; }

GeneratedColumn Terrain::Provide(DimensionType dimension, int x, int z) const {
  if (const WideBuild* wide = Wide()) return (this->*wide->ProvideColumn)(dimension, x, z);
  GeneratedColumn out;
  // Asked before the world type, so a flat world has this underworld too.
  if (dimension == DimensionType::Nether) {
    MakeUnderworld(_impl->Seed, x, z, out.Cells);
    out.Biomes.fill(uint8_t(BiomeId::Hell));
    out.Biome = BiomeId::Hell;
    _impl->AddPlaces(dimension, x, z, nullptr, out);
  } else if (_impl->Options.WorldType == KitloCore::WorldType::Flat) {
    MakeFlatLand(_impl->Places.Where(), x, z, out);
    _impl->AddPlaces(dimension, x, z, nullptr, out);
  } else {
    _impl->ProvideLand(x, z, out);
  }
  return out;
}

KitloCore::Vector3i Terrain::SpawnPosition(KitloCore::Vector3i wanted) const {
  if (const WideBuild* wide = Wide()) return (this->*wide->SpawnPosition)(wanted);
  if (_impl->Options.WorldType == KitloCore::WorldType::Flat) {
    while (!IsPlainFlatLand(_impl->Places.Where(), wanted.x, wanted.z)) wanted.x += COLUMN_WIDTH;
    return wanted;
  }
  // New worlds begin on mild, open land with a tree, and best of all with a village behind the next hills.
  struct Wish {
    int Reach;  // columns to each side
    bool IsMild, HasVillage;
  };
  // Tried in turn, each from the middle again. 48 columns are 768 blocks and 256 are 4,096; the
  // last wish drops both the mildness and the village.
  constexpr Wish WISHES[] = {{48, true, true}, {48, true, false}, {256, false, false}};
  constexpr int NEAR = 220;  // blocks
  // Walks square rings from the inside out, so a nearer ring wins. Where dx is at either end, dz
  // takes every step, elsewhere only its two ends. Ring 0 falls under the first case, which keeps
  // the step from being 0.
  for (const Wish& wish : WISHES)
    for (int ring = 0; ring <= wish.Reach; ++ring)
      for (int dx = -ring; dx <= ring; ++dx)
        for (int dz = -ring; dz <= ring; dz += std::abs(dx) == ring ? 1 : 2 * ring) {
          // Setting bit 3 keeps the place in its column but moves it to the upper half: 3 becomes
          // 11, 20 becomes 28.
          int x = (wanted.x + dx * COLUMN_WIDTH) | 8, z = (wanted.z + dz * COLUMN_WIDTH) | 8;
          Outlook land = Survey(_impl->Seed, x, z, 10);
          // Dry and level land only. This stands before IsClear, which may have to make a shape.
          if (land.Lowest < SEA_LEVEL + 4 || land.Highest - land.Lowest > 6) continue;
          const BiomeLook& look = LookOf(Classify(land.Middle));
          bool isMild = look.Top == Ground::Grass && look.Trees > 0 && look.Trees < 0.2f && land.Middle.Heat > 38;
          if ((wish.IsMild && !isMild) || !_impl->IsClear(x, z, land.Middle.Height)) continue;
          if (wish.HasVillage && !_impl->Places.Where().Nearest(SiteKind::Village, x, z, NEAR)) continue;
          // The dearest tests come last, as they may need nine and then 25 shapes.
          if (!_impl->IsUnderTree(x, z) && _impl->HasTreeNear(x, z)) return {x, wanted.y, z};
        }
  return wanted;
}

float Terrain::Temperature(int x, int, int z) const {
  constexpr float MILD = 80;
  if (_impl->Options.WorldType == KitloCore::WorldType::Flat) return MILD;
  return HeatAt(_impl->Seed, _impl->Lakes, x, z);
}

// The search ignores height. What comes back is the Heart of the village's plan, or nothing if
// none lies within the radius.
std::optional<KitloCore::Vector3i> Terrain::FindNearestVillage(KitloCore::Vector3i from, int radius) const {
  if (const WideBuild* wide = Wide()) return (this->*wide->FindNearestVillage)(from, radius);
  const auto village = _impl->Places.Where().Nearest(SiteKind::Village, from.x, from.z, radius);
  if (!village) return {};
  return _impl->Places.PlanOf(*village)->Heart;
}

bool Terrain::IsAtSwampHut(int x, int z) const {
  const auto hut = _impl->Places.Where().At(SiteKind::SwampHut, x & ~15, z & ~15);
  // A square, not a circle: with a Reach of 5, a place 5 off along both axes counts, one 6 off
  // along either does not.
  return hut && std::max(std::abs(x - hut->X), std::abs(z - hut->Z)) <= hut->Reach;
}

}  // namespace Qel::Native
