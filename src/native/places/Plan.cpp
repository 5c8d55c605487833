/*
 * Does the sums that planners share while they fill a plan. Setting answers questions about the
 * land from the seed and the site, and keeps the height tiles it has worked out. Plan notes
 * levelled ground and finds out whether a spot is free.
 */
#include "native/places/Plan.h"

#include <algorithm>

#include "native/terrain/Noise.h"
#include "native/terrain/Underworld.h"

namespace Qel::Native {

// The first call makes the ground, centred on the site, so Where must be set by then.
void Plan::Level(int x, int z, int toX, int toZ, int y) {
  if (!Ground) {
    const int reach = Where->Reach;
    Ground.emplace(Where->X - reach, Where->Z - reach, 2 * reach, 2 * reach);
  }
  Ground->Set(x, z, toX, toZ, y);
}

// Compares whole boxes, Leave cells included. A part at X 10 that is 5 wide takes x 8 to 16 when
// room is 2.
bool Plan::IsTaken(int x, int y, int z, int room) const {
  return std::ranges::any_of(Parts, [&](const Part& part) {
    const Model& what = *part.What;
    return x >= part.X - room && x < part.X + what.SizeX + room && z >= part.Z - room &&
           z < part.Z + what.SizeZ + room && y >= part.Y - room && y < part.Y + what.SizeY + room;
  });
}

Setting::Setting(const Sites& sites, const Native::Site& site)
    : Site(site),
      Chance(HashOf(sites.Seed() + uint32_t(site.Kind), uint32_t(site.X), uint32_t(site.Z))),
      LowestGround(sites.IsFlat() ? 0 : SEA_LEVEL + 1),
      _sites(sites) {}

int Setting::Height(int x, int z) {
  if (_sites.IsFlat()) return Site.Y;
  // Clearing the low four bits rounds down: -5 belongs to the tile at -16, as its cell 11.
  const int cornerX = x & ~15, cornerZ = z & ~15;
  auto tile = std::ranges::find_if(_tiles, [&](const auto& t) { return t->X == cornerX && t->Z == cornerZ; });
  if (tile == _tiles.end()) {
    const Land land(_sites.Seed(), _sites.Lakes(), cornerX, cornerZ);
    auto made = std::make_unique<Tile>();
    made->X = cornerX, made->Z = cornerZ;
    Spread(land.Height + Land::Index(0, 0), Land::ACROSS, made->Heights);
    tile = _tiles.insert(_tiles.end(), std::move(made));
  }
  return int((*tile)->Heights.Cell(x & 15, z & 15));
}

bool Setting::IsDry(int x, int z, int reach) {
  return Height(x, z) > SEA_LEVEL + 1 && !HasLake(_sites.Seed(), _sites.Lakes(), x, z, reach);
}

bool Setting::SpansNorthward(int reach) const {
  // A tie gives false, hence a bridge from west to east.
  return SpanAlong(_sites.Seed(), Site.X, Site.Z, reach, true) > SpanAlong(_sites.Seed(), Site.X, Site.Z, reach, false);
}

}  // namespace Qel::Native
