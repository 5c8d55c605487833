// The way that a creature walks: straight to one point, or along a route that a worker has found. Main thread.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/base/Vec.h"
#include "entities/EntityRef.h"
#include "entities/ai/paths/Pathfinder.h"

namespace Qel::Quarvo {

class LivingCreature;

// Whether the walk to a place leads into lava or fire: straight, and along the walls in its way. Out of them every way
// is good.
bool LeadsIntoFlames(const LivingCreature& creature, Engine::Vec3 end);

class CreatureActionPathBlock {
 public:
  CreatureActionPathBlock() = default;
  CreatureActionPathBlock(const CreatureActionPathBlock&) = delete;  // the search that runs refers to this object

  bool IsValid = false;       // what CreateValidTarget found
  bool AvoidsFlames = false;  // as in the settings of its searches

  bool WaitingForPath() const { return _waitingForPath; }  // it stands still until the answer comes
  Vector3i FinalPosition() const { return _finalPosition; }
  std::span<const Vector3i> Path() const { return _path; }  // blocks, from the start on; none: straight to the end
  bool HasPath() const { return !_path.empty(); }
  int CurrentPathPoint() const { return _currentPathPoint; }  // -1: none
  bool NoNextPoint() const { return _currentPathPoint < 0 || _currentPathPoint >= int(_path.size()); }

  // A new request cancels the one under way. `tempTarget`: heads straight for the target meanwhile.
  void SetOnePointPath(LivingCreature& creature, Vector3i position);
  void SetFlight(LivingCreature& creature, Vector3i position);  // elsewhere if that way LeadsAstray
  void CreateNewPathAsync(LivingCreature& creature, LivingCreature& target, bool tempTarget);
  void CreateNewPathAsync(LivingCreature& creature, Vector3i targetPos);
  void CreateNewFishPathAsync(LivingCreature& creature, LivingCreature& target, bool tempTarget);
  void SetReversePath(const CreatureActionPathBlock& other);
  void CreateNewRandomNearTarget(LivingCreature& creature);
  void CreateNewRandomNearTarget(LivingCreature& creature, LivingCreature& owner);
  void CreateValidTarget(LivingCreature& creature);  // a random one; IsValid: no hazard lies on the way there
  void Reset();                                      // also cancels a running search

  // Whether the straight way leads into lava, fire or a portal, or along a cactus. Out of them every way is good.
  bool LeadsAstray(const LivingCreature& creature) const;
  Vector3i GetFollowPoint();         // to steer to now; moves on along the route
  bool IsNextPointInFlames() const;  // lava and fire may have come after the search

 private:
  void Begin(LivingCreature& creature, bool isSearch);
  void Search(const PathfindingSettings& settings, EntityRef<LivingCreature> target, bool endsAtTarget);
  void OnCalcPathFinished(const Pathfinder::Path& points, bool isFish, LivingCreature* target);
  void ConstrainFinalPosition(const LivingCreature& creature);

  EntityRef<LivingCreature> _creature;
  PathSearch _search;
  std::vector<Vector3i> _path;
  Vector3i _finalPosition;
  int _currentPathPoint = -1;
  uint8_t _failedPathCount = 0;  // how many searches for a path to a creature have failed in a row
  bool _waitingForPath = false;
};

}  // namespace Qel::Quarvo
