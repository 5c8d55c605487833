#include "input/devices/BuildRhythm.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "blocks/Is.h"
#include "building/BuildManager.h"
#include "engine/frame/Time.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "items/Item.h"
#include "shell/ports/IClientPlayerController.h"
#include "world/AABBRaycastResult.h"

namespace Qel::Quarvo {

using Engine::Vec2;
using Engine::Vec3;

namespace {

constexpr float PAUSE = 0.2f;    // s between two blocks
constexpr float WALKING = 4.3f;  // blocks a second, up to which it is as long

}  // namespace

void BuildRhythm::Follow() {
  constexpr float MEMORY = 0.35f;  // s; a short tap of a key makes nobody fast
  constexpr float FAR = 3;         // blocks in a frame: he did not go there, but was put there
  const PlayerMob& body = *_player.PlayerMob();
  Vec3 way = body.Position() - std::exchange(_body, body.Position());
  if (!body.InSoarState()) way.y = 0;
  if (glm::length(way) > FAR) way = Vec3(0);
  _velocity = _velocity * std::exp(-Engine::Time::Delta() / MEMORY) + way / MEMORY;
}

void BuildRhythm::Press() {
  _pressedFrom = _body;
  _wait = 0;
}

void BuildRhythm::Place(Vec2 screen) {
  const AABBRaycastResult hit = _player.BuildManager()->GetNearestNonLiquid(screen, true);
  _against = hit.SurroundingBlock.Position();
  _last = _against + ToV3i(hit.Normal);
}

bool BuildRhythm::IsNext(Vec2 screen, float held) {
  if (MayBeClick(held)) return false;
  _wait -= Engine::Time::Delta() * std::max(glm::length(_velocity) / WALKING, 1.0f);
  if (_wait > 0 || IsOnLastBlock(screen)) return false;
  _wait = std::max(_wait, -PAUSE / 2) + PAUSE;
  return true;
}

// Whoever has moved on since the press lays a row, but not of torches.
bool BuildRhythm::MayBeClick(float held) const {
  constexpr float CLICK = 0.6f, CLICK_ON_THE_WAY = 0.3f;  // s
  constexpr float AWAY = 1.5f;                            // blocks
  const ItemPtr item = _player.ItemInHand();
  const bool laysRow = glm::length(_body - _pressedFrom) >= AWAY && !(item && Is::Torch(item->ItemId));
  return held < (laysRow ? CLICK_ON_THE_WAY : CLICK);
}

// Whether somebody on his way has not got past his last block: the next one belongs beside it, and not onto it. But a
// bridge grows in the direction in which he goes.
bool BuildRhythm::IsOnLastBlock(Vec2 screen) const {
  constexpr float SLOW = WALKING / 2;
  const float speed = glm::length(_velocity);
  if (speed < SLOW) return false;
  const AABBRaycastResult hit = _player.BuildManager()->GetNearestNonLiquid(screen, true);
  const Vector3i place = hit.SurroundingBlock.Position();
  return (place == _last || place == _against) && glm::dot(hit.Normal, _velocity) < speed / 2;
}

}  // namespace Qel::Quarvo
