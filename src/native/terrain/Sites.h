// Places that are kept for buildings: where, and how much room, by the seed alone.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "native/BiomeId.h"
#include "native/Terrain.h"
#include "native/terrain/Land.h"
#include "native/terrain/Memory.h"

namespace Qel::Native {

// Kinds of places. Where two would meet, the one that comes first here stays.
enum class SiteKind : uint8_t {
  Village,
  WoodlandMansion,
  Stronghold,
  DesertPyramid,
  JunglePyramid,
  SwampHut,
  Igloo,
  Mineshaft,
  Dungeon,
  NetherBridge,  // alone in its dimension
  COUNT,
};
inline constexpr int SITE_KINDS = int(SiteKind::COUNT);
const char* NameOf(SiteKind kind);  // in English, for developers

struct Site {
  SiteKind Kind;
  int X, Y, Z;    // the middle of its floor, and of a column; above ground, where the land ends there
  int Reach;      // blocks from there to each side
  BiomeId Biome;  // in the middle

  bool Meets(int x, int z) const {  // the column at that corner
    return x < X + Reach && x + 16 > X - Reach && z < Z + Reach && z + 16 > Z - Reach;
  }
};

// The world is divided into square regions, with at most one site of each kind in each. Any thread.
class Sites {
 public:
  explicit Sites(const TerrainOptions& options);

  static int Region(SiteKind kind);  // side of its regions in blocks
  std::optional<Site> In(SiteKind kind, int regionX, int regionZ) const;
  std::optional<Site> At(SiteKind kind, int x, int z) const;  // the one that needs room in the column at that corner

  // The nearest site no further than `radius` from there, and never further than a few thousand blocks.
  std::optional<Site> Nearest(SiteKind kind, int x, int z, int radius) const;

  uint32_t Seed() const { return _seed; }
  LakeOptions Lakes() const { return _lakes; }
  bool IsFlat() const { return _isFlat; }

 private:
  std::optional<Site> Find(SiteKind kind, int regionX, int regionZ) const;
  bool Suits(Site& site) const;
  bool IsFree(const Site& site) const;

  uint32_t _seed;
  LakeOptions _lakes;
  bool _isFlat;
  std::array<bool, SITE_KINDS> _isBuilt{};
  mutable std::array<Memory<std::optional<Site>, 128>, SITE_KINDS> _found;
};

}  // namespace Qel::Native
