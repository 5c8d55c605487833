// Finds ways for creatures on the grid of blocks, on a worker, out of the cells that the land had when it was asked.
// Main thread.
#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "core/jobs/IThreadTask.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class IWorld;
class LivingCreature;

struct PathfindingSettings {
  KitloCore::DimensionType Dimension = DimensionType::Upper;
  Vector3i Start, End;              // at most 32 blocks apart
  int Height = 1, Width = 1;        // of the creature, blocks
  int StepUp = 1;                   // how many it climbs at once
  float MaxAllowedPenalty = 0;      // for falls: blocks beyond the first three of each
  bool IsPlayer = false;            // makes no difference to the way
  bool IsFish = false;              // only through water, at the height where it starts
  bool AvoidsFlames = false;        // fire bars the way as lava does, and no straight walk cuts a corner of either
  std::vector<ItemId> ExcludeList;  // blocks that do not stop it, such as doors
};

// One search. Dropping it cancels it: its answer then reaches nobody.
class PathSearch {
 public:
  PathSearch() = default;
  explicit PathSearch(Core::JobRef job) : _job(std::move(job)) {}
  PathSearch(PathSearch&& other) noexcept : _job(std::exchange(other._job, {})) {}
  PathSearch& operator=(PathSearch&& other) noexcept {
    Cancel();
    _job = std::exchange(other._job, {});
    return *this;
  }
  ~PathSearch() { Cancel(); }

  void Cancel() { std::exchange(_job, {}).Cancel(); }

 private:
  Core::JobRef _job;
};

namespace Pathfinder {

// Cells from the start to the end, each beside the one before it, or only those two for a straight walk. None: no way.
using Path = std::vector<Vector3i>;

[[nodiscard]] PathSearch CalculatePathAsync(const PathfindingSettings& settings, IWorld& world,
                                            std::function<void(const Path&)> onFound);

// A place to stroll to; the origin itself when nothing is found.
Vector3i GetRandomNearTarget(IWorld& world, Vector3i origin, LivingCreature& creature);  // on dry land
Vector3i GetRandomNearFishTarget(IWorld& world, DimensionType dimension, Vector3i origin);

// Single steps that lead from one to the other, along each axis in turn.
std::vector<Vector3i> CalculatePathRelative(Vector3i begin, Vector3i end);

}  // namespace Pathfinder
}  // namespace Qel::Quarvo
