// Finds ways for creatures on the grid of blocks, on a worker, out of the cells that the land had when it was asked.
// Main thread.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "kitlo/enums/DimensionType.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class IServiceLocator;
class IWorld;
class LivingCreature;

struct PathfindingSettings {
  KitloCore::DimensionType Dimension = DimensionType::Upper;
  Vector3i Start, End;              // at most 32 blocks apart
  int Height = 1, Width = 1;        // of the creature, blocks
  int StepUp = 1;                   // how many it climbs at once
  float MaxAllowedPenalty = 0;      // for falls
  bool IsFish = false;              // only through water
  std::vector<ItemId> ExcludeList;  // that do not stop it, such as doors
};

// One search. Dropping it cancels it: its answer then reaches nobody.
class PathSearch {
 public:
  PathSearch() = default;
  PathSearch(PathSearch&&) = default;
  PathSearch& operator=(PathSearch&&) = default;

  bool IsRunning() const { return _state != nullptr; }
  void Cancel() { _state.reset(); }

 private:
  friend class Pathfinder;
  std::shared_ptr<void> _state;
};

class Pathfinder {
 public:
  using Path = std::vector<Vector3i>;  // from the start to the end; two cells for a straight line, none for no way

  static PathSearch CalculatePathAsync(const PathfindingSettings& settings, IServiceLocator& container,
                                       std::function<void(const Path&)> onFound);
  static Vector3i GetRandomNearTarget(IWorld& world, Vector3i origin, LivingCreature& creature);  // on dry land
  static Vector3i GetRandomNearFishTarget(IWorld& world, DimensionType dimension, Vector3i origin);
  static std::vector<Vector3i> CalculatePathRelative(Vector3i begin, Vector3i end);  // single steps
};

}  // namespace Qel::Quarvo
