// Places that are kept for buildings: where, and how much room, by the seed alone.
#pragma once

#include <cstdint>
#include <optional>

namespace Qel::Native {

enum class SiteKind : uint8_t {
  Village,
  DesertPyramid,
  JunglePyramid,
  Igloo,
  SwampHut,
  WoodlandMansion,
  Stronghold,
  Mineshaft,
  Dungeon,
  COUNT,
};

struct Site {
  SiteKind Kind;
  int X, Y, Z;  // the middle of its floor
  int Reach;    // blocks from there to each side
};

// The world is divided into square regions, with at most one site of each kind in each.
int SiteRegion(SiteKind kind);  // their side in blocks
std::optional<Site> SiteIn(uint32_t seed, SiteKind kind, int regionX, int regionZ);

// The one that needs room in the column at that corner.
std::optional<Site> SiteAt(uint32_t seed, SiteKind kind, int x, int z);

// The nearest one no further than `radius` from there, and never further than a few thousand blocks.
std::optional<Site> NearestSite(uint32_t seed, SiteKind kind, int x, int z, int radius);

}  // namespace Qel::Native
