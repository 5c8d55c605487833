#include "native/terrain/Sites.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

#include "native/terrain/Biomes.h"
#include "native/terrain/Noise.h"

namespace Qel::Native {
namespace {

using enum BiomeId;

struct Rule {
  SiteKind Kind;
  int Region, Reach;
  int Percent;                      // of regions that try
  int Lowest, Highest;              // height of the floor; 0 = on the ground
  float Slope;                      // how much the ground may rise within reach
  std::span<const BiomeId> Biomes;  // none = any
};

constexpr BiomeId OPEN[] = {plains, mutated_plains, Savanna,   savanna_rock, HotGrassDesert,
                            Desert, Tundra,         ice_flats, Taiga};
constexpr BiomeId SANDS[] = {Desert, desert_hills};
constexpr BiomeId JUNGLES[] = {jungle, jungle_hills};
constexpr BiomeId SNOWS[] = {Tundra, ice_flats, taiga_cold};
constexpr BiomeId MARSHES[] = {Swamp};
constexpr BiomeId DARK_WOODS[] = {roofed_forest};

constexpr Rule RULES[] = {
    {SiteKind::Village, 448, 40, 75, 0, 0, 9, OPEN},
    {SiteKind::DesertPyramid, 512, 12, 60, 0, 0, 6, SANDS},
    {SiteKind::JunglePyramid, 512, 8, 60, 0, 0, 6, JUNGLES},
    {SiteKind::Igloo, 512, 5, 60, 0, 0, 3, SNOWS},
    {SiteKind::SwampHut, 400, 5, 60, 0, 0, 4, MARSHES},
    {SiteKind::WoodlandMansion, 1280, 30, 80, 0, 0, 10, DARK_WOODS},
    {SiteKind::Stronghold, 1536, 48, 100, 12, 24, 1000, {}},
    {SiteKind::Mineshaft, 224, 48, 35, 16, 36, 1000, {}},
    {SiteKind::Dungeon, 64, 5, 60, 10, 44, 1000, {}},
};
static_assert(std::size(RULES) == std::size_t(SiteKind::COUNT));

constexpr int SEARCH = 4096;  // blocks

int FloorDiv(int a, int b) { return a / b - (a % b < 0); }

bool Overlap(const Site& a, const Site& b) {
  int room = a.Reach + b.Reach;
  return std::abs(a.X - b.X) < room && std::abs(a.Z - b.Z) < room;
}

// Where a site would be; whether the land suits it is another question.
std::optional<Site> Propose(uint32_t seed, const Rule& rule, int regionX, int regionZ) {
  uint32_t hash = HashOf(seed + 211 + uint32_t(rule.Kind), uint32_t(regionX), uint32_t(regionZ));
  if (int(hash % 100) >= rule.Percent) return {};
  int free = rule.Region - 2 * rule.Reach;  // a site never leaves its region
  int x = regionX * rule.Region + rule.Reach + int(hash >> 7 & 0xFFF) * free / 0x1000;
  int z = regionZ * rule.Region + rule.Reach + int(hash >> 19 & 0xFFF) * free / 0x1000;
  int y = rule.Highest ? rule.Lowest + int(hash >> 13) % (rule.Highest - rule.Lowest) : 0;
  return Site{rule.Kind, x, y, z, rule.Reach};
}

bool Suits(uint32_t seed, const Rule& rule, Site& site) {
  Outlook land = Survey(seed, site.X, site.Z, float(rule.Reach));
  if (rule.Highest) return float(site.Y) < land.Lowest - 12;
  if (land.Highest - land.Lowest > rule.Slope || land.Lowest < SEA_LEVEL + 1) return false;
  if (std::find(rule.Biomes.begin(), rule.Biomes.end(), Classify(land.Middle)) == rule.Biomes.end()) return false;
  site.Y = int((land.Lowest + land.Highest) / 2);
  if (rule.Kind == SiteKind::Village) return true;
  int side = SiteRegion(SiteKind::Village), room = rule.Reach;  // villages come first
  for (int x = FloorDiv(site.X - room, side); x <= FloorDiv(site.X + room, side); ++x)
    for (int z = FloorDiv(site.Z - room, side); z <= FloorDiv(site.Z + room, side); ++z)
      if (auto village = SiteIn(seed, SiteKind::Village, x, z); village && Overlap(site, *village)) return false;
  return true;
}

}  // namespace

int SiteRegion(SiteKind kind) { return RULES[int(kind)].Region; }

std::optional<Site> SiteIn(uint32_t seed, SiteKind kind, int regionX, int regionZ) {
  auto site = Propose(seed, RULES[int(kind)], regionX, regionZ);
  if (site && !Suits(seed, RULES[int(kind)], *site)) site.reset();
  return site;
}

std::optional<Site> SiteAt(uint32_t seed, SiteKind kind, int x, int z) {
  const Rule& rule = RULES[int(kind)];
  const Site column{{}, x + 8, 0, z + 8, 8};
  auto site = Propose(seed, rule, FloorDiv(x, rule.Region), FloorDiv(z, rule.Region));
  if (site && !(Overlap(*site, column) && Suits(seed, rule, *site))) site.reset();
  return site;
}

std::optional<Site> NearestSite(uint32_t seed, SiteKind kind, int x, int z, int radius) {
  int side = SiteRegion(kind), middleX = FloorDiv(x, side), middleZ = FloorDiv(z, side);
  int64_t nearest = int64_t(std::clamp(radius, 0, SEARCH)) * std::clamp(radius, 0, SEARCH) + 1;
  std::optional<Site> found;
  for (int ring = 0; int64_t(ring - 1) * side * (ring - 1) * side < nearest || ring < 2; ++ring)
    for (int dx = -ring; dx <= ring; ++dx)
      for (int dz = -ring; dz <= ring; dz += std::abs(dx) == ring ? 1 : 2 * ring) {
        auto site = SiteIn(seed, kind, middleX + dx, middleZ + dz);
        if (!site) continue;
        int64_t awayX = int64_t(site->X) - x, awayZ = int64_t(site->Z) - z, away = awayX * awayX + awayZ * awayZ;
        if (away < nearest) nearest = away, found = site;
      }
  return found;
}

}  // namespace Qel::Native
