// What stands on one site, and where. A plan follows from the seed, the options and the smooth fields of the land
// alone, so that all columns which a place reaches into agree on it.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "native/places/Sketch.h"
#include "native/terrain/Canvas.h"
#include "native/terrain/Grid.h"
#include "native/terrain/Levels.h"
#include "native/terrain/Sites.h"

namespace Qel::Native {

struct Plan {
  struct Part {
    std::shared_ptr<const Model> What;
    int X, Y, Z;  // its corner in the world
  };

  std::optional<Site> Where;
  std::vector<Part> Parts;       // later ones go over earlier ones
  std::optional<Levels> Ground;  // above ground only
  std::optional<KitloCore::Vector3i> Heart;

  void Add(std::shared_ptr<const Model> what, int x, int y, int z) { Parts.push_back({std::move(what), x, y, z}); }
  void Add(const Sketch& what, int x, int y, int z) { Add(what.Finish(), x, y, z); }
  void AddSealed(const Sketch& what, int x, int y, int z) { Add(what.Sealed(), x - 1, y - 1, z - 1); }

  // Levels the ground for a building with that floor: the highest cell of ground.
  void Level(int x, int z, int toX, int toZ, int y);

  bool IsTaken(int x, int y, int z, int room) const;  // by a part, or closer to one than that many blocks
};

// What a planner may know of the land.
class Setting {
 public:
  Setting(const Sites& sites, const Native::Site& site);

  const Native::Site Site;
  Dice Chance;  // its own for each site

  bool IsDry(int x, int z) { return Height(x, z) >= LowestGround; }
  const int LowestGround;  // what lies lower is under water

  // The highest cell of ground, as it is meant to be; true land differs by some blocks where it is rough. Lakes and the
  // sea are below it.
  int Height(int x, int z);
  bool IsDry(int x, int z, int reach);   // no sea and no lake within so many blocks
  bool SpansNorthward(int reach) const;  // in the second dimension: a bridge spans better than from west to east

 private:
  struct Tile {
    int X, Z;
    Sheet Heights;
  };
  const Sites& _sites;
  std::vector<std::unique_ptr<Tile>> _tiles;
};

// Planners: one for each kind of place, in a file of its own.
using Planner = void(Setting& setting, Plan& plan);
Planner PlanDesertPyramid, PlanDungeon, PlanIgloo, PlanJunglePyramid, PlanMansion, PlanMineshaft, PlanNetherBridge,
    PlanStronghold, PlanSwampHut, PlanVillage;

}  // namespace Qel::Native
