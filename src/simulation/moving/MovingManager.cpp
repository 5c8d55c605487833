/*
 * Counts how often each cell is held and by whom. One owner may hold a cell several times, while
 * another is refused. After each change UpdateHold ties the delay of timed saves to whether the
 * map is empty.
 */
#include "simulation/moving/MovingManager.h"

#include <algorithm>

#include "shell/IServiceLocator.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

bool MovingManager::RegisterPoints(std::span<const Vector3iD> positions, Id id) {
  const bool isTaken = std::ranges::any_of(positions, [&](const Vector3iD& pos) {
    const auto at = _points.find(pos);
    return at != _points.end() && at->second.Owner != id;
  });
  // Checked for all cells before the first is written, so a refusal reserves nothing.
  if (isTaken) return false;
  for (const Vector3iD& pos : positions) {
    Value& value = _points[pos];
    value.Owner = id;
    ++value.Count;
  }
  UpdateHold();
  return true;
}

void MovingManager::UnRegisterPoints(std::span<const Vector3iD> positions) {
  for (const Vector3iD& pos : positions) {
    const auto at = _points.find(pos);
    // Cells that nobody holds are passed over.
    if (at != _points.end() && --at->second.Count == 0) _points.erase(at);
  }
  UpdateHold();
}

void MovingManager::ResetId(Id id) {
  for (auto at = _points.begin(); at != _points.end();)
    at = at->second.Owner == id && --at->second.Count == 0 ? _points.erase(at) : std::next(at);
  UpdateHold();
}

void MovingManager::UpdateHold() {
  if (_points.empty()) {
    // Assigning an empty Hold gives up the old one.
    _saves = {};
  } else if (!_saves) {
    _saves = _container.World()->HoldTimedSaves(IWorld::SaveHold::MovingBlocks);
  }
}

}  // namespace Qel::Quarvo
