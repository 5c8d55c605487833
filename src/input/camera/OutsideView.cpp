#include "input/camera/OutsideView.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "entities/movement/MovementController.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraHelper.h"
#include "shell/IServiceLocator.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr float FARTHEST = 5;             // blocks
constexpr float LOW = 0.6f, HIGHEST = 2;  // blocks above his eyes; in a jump below a ceiling LOW below them
constexpr float COVERED = 0.3f;           // blocks above his eyes; lower, his head covers the crosshair
constexpr float BELOW_CEILING = 0.2f;     // blocks
constexpr float HEADROOM = 0.8f;          // blocks below a ceiling, in a jump: as much as in a room three blocks high
constexpr float IN_HEAD = 0.55f, TOO_NEAR = 0.8f, FAR_ENOUGH = 1;  // blocks from his eyes
constexpr float PASSING = 0.5f;                                    // s, for which a trunk may hide him
constexpr float PATIENCE = 0.7f;                                   // s; a jump is shorter

float Share(float inFrame) { return 1 - std::pow(1 - inFrame, 60 * Engine::Time::Delta()); }

// How high above his eyes the line to the crosshair passes his hair. The steeper he looks, the more his head gets
// between; at last he looks at his own feet, where nothing helps. `level`: cosine of the pitch.
float OverHead(float level) { return std::clamp(std::min(0.72f / level - 0.35f, 5 * level), LOW, HIGHEST); }

}  // namespace

Vec3 OutsideView::Follow(const PlayerMob& body, const Engine::Camera& camera, Vec3 eye, Vec3 away, bool isBehind) {
  if (isBehind) Rise(body, eye, OverHead(std::hypot(away.x, away.z)));
  const Vec3 from = eye + Vec3(0, _rise, 0);
  const float room = Withdraw(body, camera, from, away);
  const Vec3 way = from + away * room - eye;  // below his eyes is his body
  Judge(isBehind ? Engine::Length(Vec3(way.x, std::max(way.y, 0.0f), way.z)) : room, isBehind && _rise < COVERED);
  if (_isTooNarrow) _distance = std::min(_distance, FAR_ENOUGH);  // it leaves his eyes behind his head
  _isNew = false;
  return from + away * _distance;
}

void OutsideView::Rise(const PlayerMob& body, Vec3 eye, float overHead) {
  const StateKind state = body.MovementController()->State();
  const bool isInAir = !body.Vehicle() && (state == StateKind::Jump || state == StateKind::Falling);
  const float ceiling = CameraHelper::RoomAbove(*body.Container().World(), body.Dimension(), eye, HIGHEST + HEADROOM);
  const float highest = std::min(ceiling - BELOW_CEILING, overHead);
  const float standing = highest < COVERED ? 0 : highest;  // in a doorway it sees farther from lower down
  const float wanted = isInAir ? std::clamp(ceiling - HEADROOM, -LOW, overHead) : standing;
  // It looks steady when it rises and falls with him, when it stays at its height, and when it follows his look. Beyond
  // that it glides.
  const float staying = _rise + std::exchange(_eyeHeight, eye.y) - eye.y;
  const float turning = _rise + overHead - std::exchange(_overHead, overHead);
  _rise =
      _isNew ? wanted : std::clamp(wanted, std::min({_rise, staying, turning}), std::max({_rise, staying, turning}));
  _rise += (wanted - _rise) * Share(wanted < _rise ? 0.2f : 0.05f);
  _rise = std::min(_rise, highest);
}

// Moves the camera away from there: in at once, out within half a second. Returns how far it could be.
float OutsideView::Withdraw(const PlayerMob& body, const Engine::Camera& camera, Vec3 from, Vec3 away) {
  constexpr float AROUND = 0.3f;  // blocks before and behind the camera that a trunk has to leave free
  const auto roomFrom = [&](Vec3 start, float farthest, bool passesPosts) {
    Vec3 desired = start + away * farthest;
    const float room = CameraHelper::FixCameraPosition(camera, desired, start, *body.Container().World(),
                                                       body.Dimension(), passesPosts);
    return room < 0 ? farthest : room;
  };
  float room = roomFrom(from, FARTHEST, false);
  const bool isHidden = room < _distance;
  if (isHidden && _hiddenTime < PASSING && roomFrom(from, FARTHEST, true) >= _distance &&
      roomFrom(from + away * (_distance - AROUND), 2 * AROUND, false) == 2 * AROUND)
    room = _distance;  // he walks past a trunk
  _hiddenTime = isHidden ? _hiddenTime + Engine::Time::Delta() : 0;
  const float steady = _room.Follow(room);
  _distance = _isNew ? room : std::min(room, _distance + (steady - _distance) * Share(0.1f));
  return room;
}

float OutsideView::RecentLeast::Follow(float value) {
  constexpr float HALF = 0.2f;  // s
  _now = std::min(_now, value);
  _time += Engine::Time::Delta();
  const float least = std::min(_before, _now);
  if (_time < HALF) return least;
  _time = 0;
  _before = std::exchange(_now, value);
  return least;
}

void OutsideView::Judge(float room, bool isCovered) {
  const bool isOtherBetter = _isTooNarrow ? room > FAR_ENOUGH && !isCovered : room < TOO_NEAR || isCovered;
  _judgedTime = isOtherBetter ? _judgedTime + Engine::Time::Delta() : 0;
  if (room < IN_HEAD)
    _isTooNarrow = true;
  else if (isOtherBetter && (_isNew || _judgedTime >= PATIENCE))
    _isTooNarrow = !_isTooNarrow;
}

}  // namespace Qel::Quarvo
