/*
 * Turns marked places into a dense path and moves this object along it, one step a frame.
 * StartMove chooses the way, prepares its look targets, builds _slicedWaypoints and calls Restart,
 * which puts the object at the beginning and starts the routine. The routine goes through the path
 * by index, while the position and rotation caches carry the movement from frame to frame. Restart
 * and StopMove raise _flights, and a routine that wakes to a number other than its own ends
 * without touching the path again.
 */
#include "player/WaypointController.h"

#include "engine/frame/Routine.h"
#include "engine/frame/RoutineRunner.h"
#include "engine/frame/Time.h"
#include "engine/scene/SceneObject.h"
#include "helpers/values/VectorExtension.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr const char* TARGET = "WaypointTarget";
constexpr float NEAR = 0.1f;  // squared blocks: a marked place this near counts as reached

// Gives start at t = 0 and end at t = 1; the outer points only bend the curve between them. At t =
// 0.5 the weights are -0.0625, 0.5625, 0.5625 and -0.0625.
Vec3 CatmullRom(Vec3 previous, Vec3 start, Vec3 end, Vec3 next, float t) {
  const float t2 = t * t, t3 = t2 * t;
  return previous * (-0.5f * t3 + t2 - 0.5f * t) + start * (1.5f * t3 - 2.5f * t2 + 1) +
         end * (-1.5f * t3 + 2 * t2 + 0.5f * t) + next * (0.5f * t3 - 0.5f * t2);
}

}  // namespace

// With 3 points and 5 slices an open curve has 1 + 2 * 6 = 13 points, a closed one 1 + 3 * 6 = 19.
// Fewer than two points give an empty curve.
std::vector<Vec3> Interpolate::NewCatmullRom(const std::vector<Vec3>& points, int slices, bool loop) {
  if (points.size() < 2) return {};
  std::vector<Vec3> way{points.front()};
  const size_t last = points.size() - 1;
  for (size_t current = 0; current < points.size() - (loop ? 0 : 1); ++current) {
    // An open curve has no neighbour beyond its ends, so the end point itself stands in; a closed
    // one wraps around.
    const size_t previous = current > 0 ? current - 1 : loop ? last : 0;
    const size_t end = current == last ? 0 : current + 1;
    const size_t next = end != last ? end + 1 : loop ? 0 : last;
    // Begins at 1 because the start is already in the list; the last step lands on the marked
    // place itself.
    for (int step = 1; step <= slices + 1; ++step)
      way.push_back(
          CatmullRom(points[previous], points[current], points[end], points[next], float(step) / float(slices + 1)));
  }
  return way;
}

// --- Places

WaypointsData& WaypointController::GetWaypointsData(const KitloCore::Guid& id) {
  // Asking for an unknown id also adds it. Only the default way keeps the points that Get
  // delivers.
  if (!_waypoints.ContainsKey(id)) {
    const auto fresh = WaypointsData::Get();
    if (id != DefaultWaypointsTemplateId) fresh->Clear();
    _waypoints.Add(id, fresh);
  }
  return *_waypoints[id];
}

void WaypointController::Init() {
  _currentWaypointTemplateId = DefaultWaypointsTemplateId;
  FillTargets(false);
}

void WaypointController::AddWaypoint(Vec3 position, const Engine::Quat& rotation, std::optional<Vec3> target,
                                     const KitloCore::Guid& id) {
  GetWaypointsData(id).Points.push_back({.Position = position,
                                         .Rotation = rotation,
                                         .Target = {},
                                         .UseTarget = target.has_value(),
                                         .TargetPosition = target.value_or(Vec3(0))});
}

void WaypointController::DeleteWaypoint(const KitloCore::Guid& id) {
  if (!_waypoints.ContainsKey(id) || _waypoints[id]->Points.empty()) return;
  std::vector<WaypointData>& points = _waypoints[id]->Points;
  // The name tells targets made by FillTargets from other objects, which stay in the scene.
  if (const Engine::ObjectRef target = points.back().Target; target && target->Name == TARGET) Engine::Destroy(target);
  points.pop_back();
  // Without its entry, the default way comes from WaypointsData::Get again when next asked for.
  if (points.empty() && id == DefaultWaypointsTemplateId) _waypoints.Remove(id);
}

void WaypointController::DeleteAllWaypoints(const KitloCore::Guid& id) {
  if (!_waypoints.ContainsKey(id)) return;
  _waypoints[id]->Dispose();
  if (id != DefaultWaypointsTemplateId) _waypoints.Remove(id);
}

void WaypointController::FillTargets(bool reverseTargetCheck) {
  for (WaypointData& point : GetWaypointsData(_currentWaypointTemplateId).Points) {
    if (!point.UseTarget) continue;
    // Here the object's present place is written into the point; otherwise the stored place moves
    // the object.
    if (reverseTargetCheck && point.Target) {
      point.TargetPosition = point.Target->Pose.Position();
      continue;
    }
    // Only targets made here enter the list, so StopMove destroys no others.
    if (!point.Target) _wayPointsTargets.push_back(point.Target = Engine::SceneObject::Create(TARGET));
    point.Target->Pose.SetPosition(point.TargetPosition);
  }
}

// --- The flight

bool WaypointController::StartMove(const Flight& flight, const KitloCore::Guid& id) {
  _running = GetWaypointsData(id).Points.size() >= 2;
  if (!_running) return false;
  // The id and the flight must be set first, since the steps below read them.
  _currentWaypointTemplateId = id;
  _flight = flight;
  // Set here and not in Restart, so that slow motion carries over from lap to lap.
  _currentCameraSpeed = flight.CustomSpeed.value_or(MaxMoveSpeed);
  FillTargets(flight.ReverseTargetCheck);
  GenerateSlicedWaypoints();
  Restart();
  return true;
}

void WaypointController::StopMove() {
  ++_flights;
  _running = false;
  // The list is emptied first, so a second call, as from OnDestroy, finds nothing to destroy.
  for (const Engine::ObjectRef& target : std::exchange(_wayPointsTargets, {})) Engine::Destroy(target);
  _slicedWaypoints.clear();
}

void WaypointController::GenerateSlicedWaypoints() {
  std::vector<Vec3> places;
  for (const WaypointData& point : GetWaypointsData(_currentWaypointTemplateId).Points)
    places.push_back(point.Position);
  std::vector<Vec3> way = Interpolate::NewCatmullRom(places, SliceNumber, _flight.Loop);
  // A closed curve repeats its first point at the end; without this the index would meet that
  // place twice.
  if (_flight.Loop) way.pop_back();
  _slicedWaypoints.clear();
  const size_t count = way.size();
  for (size_t i = 0; i < count; ++i) {
    const bool isLast = i == count - 1 && !_flight.Loop;
    // Looks from the point before to the point after, which smooths the turns. The last point of
    // an open way has none after it and copies the rotation before it.
    const size_t before = i > 0 ? i - 1 : _flight.Loop ? count - 1 : 0;
    const Engine::Quat look =
        isLast ? _slicedWaypoints.back().Rotation : Engine::LookRotation(way[(i + 1) % count] - way[before]);
    _slicedWaypoints.push_back({.Position = way[i], .Rotation = look, .Target = {}});
  }
}

void WaypointController::Restart() {
  ++_flights;
  _currentWaypointIndex = 0;
  _positionCache = _slicedWaypoints.front().Position;
  const WaypointData& first = GetWaypointsData(_currentWaypointTemplateId).Points.front();
  _rotationCache =
      first.UseTarget ? Engine::LookRotation(first.TargetPosition - _positionCache) : _slicedWaypoints.front().Rotation;
  UpdatePosition();
  StartRoutine(MoveOverWaypoints());
}

void WaypointController::UpdatePosition() {
  Pose().SetPosition(_positionCache);
  Pose().SetRotation(_rotationCache);
}

Engine::Routine WaypointController::MoveOverWaypoints() {
  const uint32_t flight = _flights;
  while (true) {
    const size_t count = _slicedWaypoints.size();
    // A loop wraps its index and never gets here, so it raises no LapFinished.
    if (!_flight.Loop && _currentWaypointIndex + 1 >= count) {
      LapFinished.Raise();
      // A listener may have stopped the flight, which empties the path, or begun another with its
      // own routine.
      if (flight != _flights) co_return;
      co_await Engine::Seconds(1);
      if (flight == _flights) Restart();
      co_return;
    }
    const std::vector<WaypointData>& marks = GetWaypointsData(_currentWaypointTemplateId).Points;
    const size_t next = (_currentWaypointIndex + 1) % count;
    // Each marked place covers SliceNumber + 1 path points: with 5 slices, indices 0 to 5 belong
    // to place 0 and 6 to 11 to place 1.
    const size_t mark = std::min(_currentWaypointIndex / size_t(SliceNumber + 1), marks.size() - 1);
    const Engine::ObjectRef target = marks[mark].UseTarget ? marks[mark].Target : Engine::ObjectRef();
    // Copies, because the list of marked places can change while the routine waits for a frame.
    const WaypointData from = FollowPathRotation ? _slicedWaypoints[_currentWaypointIndex] : marks[mark];
    const WaypointData to = FollowPathRotation ? _slicedWaypoints[next] : marks[(mark + 1) % marks.size()];
    const float distance = Engine::SquaredLength(to.Position - from.Position);
    const Vec3 place = _slicedWaypoints[next].Position;
    for (bool isUnderWay = true; isUnderWay;) {  // one step a frame, even if marked places are close together
      isUnderWay = StepTowards(place, from, to, distance, target);
      co_await Engine::NextFrame();
      if (flight != _flights) co_return;
    }
    _currentWaypointIndex = next;
    // On a path of 13 points this runs for points 6 to 12 and takes 2/13 of the speed each time,
    // so 5 falls to about 1.55 in one lap.
    if (_flight.SlowMotion && next >= count / 2) _currentCameraSpeed -= _currentCameraSpeed / float(count) * 2;
  }
}

bool WaypointController::StepTowards(Vec3 toPosition, const WaypointData& from, const WaypointData& to, float distance,
                                     Engine::ObjectRef target) {
  const float delta = Engine::Time::Delta();
  _positionCache = Engine::MoveTowards(_positionCache, toPosition, _currentCameraSpeed * delta);
  // A ratio of squared lengths: halfway gives 0.25, so the turn starts gently. Equal places count
  // as reached, which avoids a division by zero.
  const float share = distance > 0 ? Engine::SquaredLength(from.Position - _positionCache) / distance : 1;
  const Engine::Quat wanted = target ? Engine::LookRotation(target->Pose.Position() - _positionCache)
                                     : Engine::Nlerp(from.Rotation, to.Rotation, share);
  const Engine::Quat turned = Engine::RotateTowards(_rotationCache, wanted, MaxRotationSpeed * delta);
  // With the default values a frame of 0.02 s allows 0.3 degrees, of which inertia lets about 0.06
  // through. Roll is then set to zero to keep the horizon level.
  const Vec3 angles = Engine::ToEuler(Engine::Nlerp(_rotationCache, turned, 1 - RotationInertia));
  _rotationCache = Engine::FromEuler({angles.x, angles.y, 0});
  // True while more than about 0.32 blocks remain. The position does not snap to the point, so the
  // next step goes on from where it is.
  return Engine::SquaredLength(toPosition - _positionCache) > NEAR;
}

Vector3i WaypointController::CurrentPosWorld() const { return RoundToV3i(TrPosition()); }

}  // namespace Qel::Quarvo
