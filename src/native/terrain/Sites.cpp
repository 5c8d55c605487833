/*
 * Decides from the seed where buildings may stand. Lookups go through In(), which keeps results in
 * a memory for each kind and has Find() try spots until one suits the land and keeps clear of
 * earlier kinds. That last test calls In() again for those kinds, so the order of SiteKind is also
 * a priority. At() and IsFree() rest on the rule that no site reaches out of its region.
 */
#include "native/terrain/Sites.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <span>

#include "native/terrain/Biomes.h"
#include "native/terrain/FlatLand.h"
#include "native/terrain/Noise.h"
#include "native/terrain/Underworld.h"

namespace Qel::Native {
namespace {

using enum BiomeId;

struct Rule {
  SiteKind Kind;
  int Region, Reach;
  int Percent;                      // of regions that try
  int Tries;                        // spots in each
  int Lowest, Highest;              // height of the floor; 0 = on the ground
  int Below, Above;                 // blocks that it takes up from there
  float Slope;                      // how much the ground may rise within reach
  std::span<const BiomeId> Biomes;  // none = any
};

constexpr BiomeId OPEN[] = {plains,     mutated_plains, Savanna,      savanna_rock, HotGrassDesert,
                            Desert,     GrassDesert,    Tundra,       ice_flats,    Taiga,
                            taiga_cold, jungle_edge,    birch_forest, Forest,       desert_hills};
constexpr BiomeId SANDS[] = {Desert, desert_hills};
constexpr BiomeId JUNGLES[] = {jungle, jungle_hills};
constexpr BiomeId SNOWS[] = {Tundra, ice_flats, taiga_cold};
constexpr BiomeId MARSHES[] = {Swamp};
constexpr BiomeId DARK_WOODS[] = {roofed_forest};

constexpr int ABOVE_ALL = COLUMN_HEIGHT, MANY = 48;
constexpr float ANY_SLOPE = 1000;

// Indexed by SiteKind, so the rows must keep its order; the assert below checks their number
// alone. A mineshaft, for example, gets one try in about 35 of 100 regions of 224 blocks, with its
// floor from 16 to 35.
constexpr Rule RULES[] = {
    {SiteKind::Village, 384, 56, 100, MANY, 0, 0, 12, ABOVE_ALL, 11, OPEN},
    {SiteKind::WoodlandMansion, 768, 30, 100, MANY, 0, 0, 12, ABOVE_ALL, 12, DARK_WOODS},
    {SiteKind::Stronghold, 1536, 48, 100, 1, 12, 24, 8, ABOVE_ALL, ANY_SLOPE, {}},
    {SiteKind::DesertPyramid, 512, 20, 100, MANY, 0, 0, 24, ABOVE_ALL, 8, SANDS},
    {SiteKind::JunglePyramid, 512, 26, 100, MANY, 0, 0, 12, ABOVE_ALL, 9, JUNGLES},
    {SiteKind::SwampHut, 400, 17, 100, MANY, 0, 0, 4, ABOVE_ALL, 5, MARSHES},
    {SiteKind::Igloo, 512, 17, 100, MANY, 0, 0, 4, ABOVE_ALL, 5, SNOWS},
    {SiteKind::Mineshaft, 224, 48, 35, 1, 16, 36, 12, 16, ANY_SLOPE, {}},
    {SiteKind::Dungeon, 64, 8, 60, 1, 10, 44, 3, 10, ANY_SLOPE, {}},
    {SiteKind::NetherBridge, 320, 64, 100, 16, 56, 64, 56, 40, ANY_SLOPE, {}},
};
static_assert(std::size(RULES) == std::size_t(SITE_KINDS));

constexpr int SEARCH = 4096;   // blocks
constexpr int BRIDGE = 40;     // from its middle to the towers at its ends
constexpr int ROCK_ABOVE = 2;  // between the highest cell of a place below ground and the land above

const Rule& RuleOf(SiteKind kind) { return RULES[int(kind)]; }
// Rounds down where plain division rounds towards zero: with a side of 64, blocks -64 to -1 lie in
// region -1.
int FloorDiv(int a, int b) { return a / b - (a % b < 0); }

// Boxes that merely touch do not overlap. A dungeon with its floor at 40 takes up heights 37 to 49
// and a village at 70 those from 58 on, so one may lie under the other.
bool Overlap(const Site& a, const Site& b) {
  const int room = a.Reach + b.Reach;
  return std::abs(a.X - b.X) < room && std::abs(a.Z - b.Z) < room &&
         a.Y - RuleOf(a.Kind).Below < b.Y + RuleOf(b.Kind).Above &&
         b.Y - RuleOf(b.Kind).Below < a.Y + RuleOf(a.Kind).Above;
}

}  // namespace

Sites::Sites(const TerrainOptions& options)
    : _seed(HashOf(uint32_t(options.Seed), uint32_t(options.Seed >> 32), 0)),
      _lakes{options.UseWaterLakes, options.UseLavaLakes},
      _isFlat(options.WorldType == KitloCore::WorldType::Flat) {
  // The order counts: one option first sets all kinds, to none in a flat world, then villages
  // follow their own option even there, and bridges are always on.
  _isBuilt.fill(options.UseDungeons && !_isFlat);
  _isBuilt[int(SiteKind::Village)] = options.UseVillages;
  _isBuilt[int(SiteKind::NetherBridge)] = true;
}

const char* NameOf(SiteKind kind) {
  constexpr const char* NAMES[] = {"Village",  "WoodlandMansion", "Stronghold", "DesertPyramid", "JunglePyramid",
                                   "SwampHut", "Igloo",           "Mineshaft",  "Dungeon",       "NetherBridge"};
  static_assert(std::size(NAMES) == SITE_KINDS);
  return NAMES[int(kind)];
}

int Sites::Region(SiteKind kind) { return RuleOf(kind).Region; }

bool Sites::Suits(Site& site) const {
  const Rule& rule = RuleOf(site.Kind);
  if (_isFlat) {
    site.Y = FLAT_GROUND, site.Biome = Flat;
    return true;
  }
  const Outlook land = Survey(_seed, site.X, site.Z, float(site.Reach));
  site.Biome = Classify(land.Middle);
  // A place below ground needs cover: a mineshaft at 30 gives 30 + 16 + 2 = 48, which must be
  // under the lowest land within reach. The cap of 20 is for kinds that claim all the height above
  // them.
  if (rule.Highest) return float(site.Y + std::min(rule.Above, 20) + ROCK_ABOVE) < land.Lowest;
  if (land.Highest - land.Lowest > rule.Slope || land.Lowest < SEA_LEVEL + 1) return false;
  if (std::find(rule.Biomes.begin(), rule.Biomes.end(), site.Biome) == rule.Biomes.end()) return false;
  // IsFree() compares heights, so Y has to be set before it is asked.
  site.Y = int(land.Middle.Height);
  return !HasLake(_seed, _lakes, site.X, site.Z, site.Reach);
}

// Whether a site keeps clear of all kinds before its own. Kinds are asked in their order, so this ends.
bool Sites::IsFree(const Site& site) const {
  for (int i = 0; i < int(site.Kind); ++i) {
    const auto kind = SiteKind(i);
    const int side = Region(kind), room = site.Reach;
    // As no site leaves its region, one that overlaps must lie in a region that this site's own
    // square touches.
    for (int x = FloorDiv(site.X - room, side); x <= FloorDiv(site.X + room, side); ++x)
      for (int z = FloorDiv(site.Z - room, side); z <= FloorDiv(site.Z + room, side); ++z)
        if (const auto other = In(kind, x, z); other && Overlap(site, *other)) return false;
  }
  return true;
}

std::optional<Site> Sites::Find(SiteKind kind, int regionX, int regionZ) const {
  const Rule& rule = RuleOf(kind);
  const uint32_t first = HashOf(_seed + 211 + uint32_t(kind), uint32_t(regionX), uint32_t(regionZ));
  if (int(first % 100) >= rule.Percent) return {};
  std::optional<Site> widest;  // the widest site over the lava
  int most = -1;
  for (int i = 0; i < rule.Tries; ++i) {
    const uint32_t hash = HashOf(first, uint32_t(i), 0);
    // Sites lie in the middle of a column, so that a circuit finds room in one; and none leaves its region.
    const int rim = (rule.Reach + 7) / COLUMN_WIDTH, free = rule.Region / COLUMN_WIDTH - 2 * rim;
    // Scales 12 bits of the hash to the free columns. A village has a rim of 63 / 16 = 3 columns
    // and 24 - 6 = 18 free ones, so its middle lies 56 to 328 blocks into the region, and a reach
    // of 56 just fits into 384.
    auto spot = [&](int region, int shift) {
      return region * rule.Region + (rim + int(hash >> shift & 0xFFF) * free / 0x1000) * COLUMN_WIDTH + 8;
    };
    const int x = spot(regionX, 7), z = spot(regionZ, 19);
    const int y = rule.Highest ? rule.Lowest + int(hash % uint32_t(rule.Highest - rule.Lowest)) : 0;
    Site site{kind, x, y, z, rule.Reach, Default};
    if (kind == SiteKind::NetherBridge) {
      const int span = std::max(SpanAlong(_seed, x, z, BRIDGE, false), SpanAlong(_seed, x, z, BRIDGE, true));
      // All tries are scored and the first of the best is kept. A span is at least 0 and `most`
      // starts at -1, so each region gets a bridge.
      if (span > most) most = span, widest = site;
    } else if (Suits(site) && IsFree(site)) {
      return site;
    }
  }
  return widest;
}

std::optional<Site> Sites::In(SiteKind kind, int regionX, int regionZ) const {
  if (!_isBuilt[std::size_t(kind)]) return {};
  // Find() may ask for other sites while this entry is made, but those are of earlier kinds and so
  // in other memories.
  return *_found[std::size_t(kind)].Get(regionX, regionZ,
                                        [&](std::optional<Site>& site) { site = Find(kind, regionX, regionZ); });
}

std::optional<Site> Sites::At(SiteKind kind, int x, int z) const {
  const int side = Region(kind);
  // Sides are multiples of 16, so a column lies in a single region, and no site from another can
  // reach it.
  auto site = In(kind, FloorDiv(x, side), FloorDiv(z, side));
  if (site && !site->Meets(x, z)) site.reset();
  return site;
}

std::optional<Site> Sites::Nearest(SiteKind kind, int x, int z, int radius) const {
  const int side = Region(kind), middleX = FloorDiv(x, side), middleZ = FloorDiv(z, side);
  // One more than the square, so that a site at exactly the radius still counts.
  int64_t nearest = int64_t(std::clamp(radius, 0, SEARCH)) * std::clamp(radius, 0, SEARCH) + 1;
  std::optional<Site> found;
  // Regions in ring n are at least n - 1 sides away, which ends the search; rings 0 and 1 are
  // needed in any case. With a side of 384 and a radius of 500, ring 2 is searched if nothing
  // nearer was found (147456 < 250001), ring 3 (589824) is not. Unless dx is at a side of the
  // ring, dz jumps between its two ends.
  for (int ring = 0; int64_t(ring - 1) * side * (ring - 1) * side < nearest || ring < 2; ++ring)
    for (int dx = -ring; dx <= ring; ++dx)
      for (int dz = -ring; dz <= ring; dz += std::abs(dx) == ring ? 1 : 2 * ring) {
        auto site = In(kind, middleX + dx, middleZ + dz);
        if (!site) continue;
        int64_t awayX = int64_t(site->X) - x, awayZ = int64_t(site->Z) - z, away = awayX * awayX + awayZ * awayZ;
        if (away < nearest) nearest = away, found = site;
      }
  return found;
}

}  // namespace Qel::Native
