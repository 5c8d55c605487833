// The third step of making land: buildings. A column copies its own share of each piece that reaches into it, and tells
// what the game has to register there; it never asks its neighbours.
#pragma once

#include <memory>
#include <vector>

#include "native/Terrain.h"
#include "native/places/Plan.h"
#include "native/terrain/Decorate.h"
#include "native/terrain/Memory.h"
#include "native/terrain/Sites.h"

namespace Qel::Native {

using Plans = std::vector<std::shared_ptr<const Plan>>;

bool IsBuilt(SiteKind kind);

class Places {  // any thread
 public:
  explicit Places(const TerrainOptions& options) : _sites(options) {}

  const Sites& Where() const { return _sites; }
  std::shared_ptr<const Plan> PlanOf(const Site& site) const;
  Plans Near(KitloCore::DimensionType dimension, int x, int z) const;  // those that need room in that column

 private:
  Sites _sites;
  mutable Memory<Plan, 96> _plans;
};

// `shapes`: of the land around, or null where there is none to know and never any snow.
void Build(const Plans& plans, KitloCore::DimensionType dimension, int x, int z, const Surroundings* shapes,
           GeneratedColumn& column);

}  // namespace Qel::Native
