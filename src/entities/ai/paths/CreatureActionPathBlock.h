// The way that a creature walks: straight to one point, or along a route that a worker has found. Main thread.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "entities/ai/paths/Pathfinder.h"

namespace Qel::Quarvo {

class LivingCreature;

class CreatureActionPathBlock {
 public:
  bool IsValid = false;  // what CreateValidTarget found

  bool WaitingForPath() const { return _search.IsRunning(); }
  Vector3i FinalPosition() const { return _finalPosition; }
  std::span<const Vector3i> Path() const { return _path; }  // blocks, from the start on; none: straight to the end
  bool HasPath() const { return !_path.empty(); }
  int CurrentPathPoint() const { return _currentPathPoint; }  // -1: none
  bool NoNextPoint() const { return _currentPathPoint < 0 || _currentPathPoint >= int(_path.size()); }

  // A new request cancels the one under way. `tempTarget`: heads straight for the target meanwhile.
  void SetOnePointPath(LivingCreature& creature, Vector3i position);
  void CreateNewPathAsync(LivingCreature& creature, LivingCreature& target, bool tempTarget);
  void CreateNewPathAsync(LivingCreature& creature, Vector3i targetPos);
  void CreateNewFishPathAsync(LivingCreature& creature, LivingCreature& target, bool tempTarget);
  void SetReversePath(const CreatureActionPathBlock& other);
  void CreateNewRandomNearTarget(LivingCreature& creature);
  void CreateNewRandomNearTarget(LivingCreature& creature, LivingCreature& owner);
  void CreateValidTarget(LivingCreature& creature);
  void Reset();

  Vector3i GetFollowPoint();  // to steer to now; moves on along the route

 private:
  PathSearch _search;
  std::vector<Vector3i> _path;
  Vector3i _finalPosition;
  int _currentPathPoint = -1;
  uint8_t _failedPathCount = 0;
};

}  // namespace Qel::Quarvo
