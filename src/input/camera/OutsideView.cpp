#include "input/camera/OutsideView.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraHelper.h"
#include "shell/IServiceLocator.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr float FARTHEST = 5, LEAST_WAY = 1.5f;                    // blocks from him
constexpr float BELOW_CEILING = 0.2f, HIGH_CEILING = 3;            // blocks
constexpr float IN_HEAD = 0.55f, TOO_NEAR = 1, FAR_ENOUGH = 1.3f;  // blocks from his eyes
constexpr float AROUND = 0.3f;    // blocks before and behind the camera that a trunk has to leave free
constexpr float PASSING = 0.5f;   // s, for which a trunk may hide him
constexpr float PATIENCE = 0.5f;  // s

float Share(float inFrame) { return 1 - std::pow(1 - inFrame, 60 * Engine::Time::Delta()); }

}  // namespace

Vec3 OutsideView::Follow(const PlayerMob& body, const Engine::Camera& camera, Vec3 eye, Vec3 away, bool isBehind) {
  const auto roomFrom = [&](Vec3 start, Vec3 way, float length, bool passesPosts = false) {
    Vec3 desired = start + way * length;
    const float room = CameraHelper::FixCameraPosition(camera, desired, start, *body.Container().World(),
                                                       body.Dimension(), passesPosts);
    return room < 0 ? length : room;
  };
  Vec3 from = eye;
  float farthest = FARTHEST;
  if (isBehind) {
    FindHeadroom(body, eye);
    // The steeper he looks down, the higher it stands, so that he sees the block before his feet. Below a low ceiling
    // it rather looks through him than that it comes too near.
    const float down = std::max(away.y, 0.0f);
    const float rise = std::min(0.6f + 0.8f * down, _headroom - BELOW_CEILING - LEAST_WAY * down);
    from.y += rise > 0 ? roomFrom(eye, {0, 1, 0}, rise) : rise;
    farthest = std::min(FARTHEST, 1 + 2 * _headroom);
  }

  float room = roomFrom(from, away, FARTHEST);
  const bool isHidden = room < _distance;
  if (isHidden && _hiddenTime < PASSING && roomFrom(from, away, FARTHEST, true) >= _distance &&
      roomFrom(from + away * (_distance - AROUND), away, 2 * AROUND) == 2 * AROUND)
    room = _distance;  // he walks past a trunk
  _hiddenTime = isHidden ? _hiddenTime + Engine::Time::Delta() : 0;

  // Walls pull it in at once; else it glides within half a second.
  const float steady = _room.Follow(room), wanted = std::min(steady, farthest);
  _distance = _isNew ? wanted : std::min(room, _distance + (wanted - _distance) * Share(0.1f));
  const Vec3 way = from + away * steady - eye;
  Judge(isBehind ? Engine::Length(Vec3(way.x, std::max(way.y, 0.0f), way.z)) : steady);  // below his eyes is his body
  if (_isTooNarrow) _distance = std::min(_distance, FAR_ENOUGH);  // it leaves his eyes behind his head
  _isNew = false;
  return from + away * _distance;
}

// It looks steady both when the camera rises and falls with him and when it stays at its height. Beyond that it glides.
void OutsideView::FindHeadroom(const PlayerMob& body, Vec3 eye) {
  const float room = CameraHelper::RoomAbove(*body.Container().World(), body.Dimension(), eye, HIGH_CEILING);
  const float staying = _headroom + std::exchange(_eyeHeight, eye.y) - eye.y;
  _headroom = _isNew ? room : std::clamp(room, std::min(_headroom, staying), std::max(_headroom, staying));
  _headroom += (room - _headroom) * Share(room < _headroom ? 0.2f : 0.05f);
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

void OutsideView::Judge(float room) {
  const bool isOtherBetter = _isTooNarrow ? room > FAR_ENOUGH : room < TOO_NEAR;
  _judgedTime = isOtherBetter ? _judgedTime + Engine::Time::Delta() : 0;
  if (room < IN_HEAD)
    _isTooNarrow = true;
  else if (isOtherBetter && (_isNew || _judgedTime >= PATIENCE))
    _isTooNarrow = !_isTooNarrow;
}

}  // namespace Qel::Quarvo
