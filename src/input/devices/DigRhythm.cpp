#include "input/devices/DigRhythm.h"

#include <utility>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "engine/frame/Time.h"
#include "helpers/values/Conversions.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "world/AABBRaycastResult.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr double FORGET = 0.5;      // s without a block, after which the press waits as a new one does
constexpr double SLOW_PRESS = 0.9;  // s in which the button may be let go after a block

// Whether it takes time to dig, whatever the player holds. Plants, torches and wires break at once.
bool IsSolid(BlockData block) { return block.Block().Hardness() > 0; }

// Whoever holds the button on the way from melon to melon passes their stems, also beside the hole.
bool IsStem(BlockData block) { return Is::OneOf<ItemId::Melon_Stem, ItemId::Pumpkin_Stem>(block.ItemId()); }

}  // namespace

bool DigRhythm::IsNext(const AABBRaycastResult& hit, const Engine::Ray& ray, float firstWait) {
  if (Spares(hit, ray)) {
    SkipFirstWait();  // whoever turns to another block digs on
    return false;
  }
  const double now = Engine::Time::Now(), passed = now - _last;
  if (passed < FORGET) return passed > PAUSE;
  _last = now + firstWait - PAUSE;
  _isWaiting = true;
  return false;
}

void DigRhythm::SkipFirstWait() {
  const double now = Engine::Time::Now();
  if (now - _last > PAUSE) _last = now - (PAUSE + FORGET) / 2;
}

// Where all blocks break at once, a press spares what stands behind its first one, and then digs on. Else each block
// that takes time counts, and sweeping over ripe wheat spares nothing. Neither do rails and snow, which hide nothing.
void DigRhythm::Dig(Vector3i place, BlockData block) {
  _last = Engine::Time::Now();
  _hasDug = true;
  _isWaiting = false;
  const bool isCreative = _container.GameData()->IsCreative();
  if (!isCreative && (!IsSolid(block) || block.GetBoundBox().IsThin())) return;
  if (!isCreative || !_hole) _sparesUntil = _last + SLOW_PRESS;
  _hole = place;
}

// A press that only waited leaves nothing behind: the next one would dig at once.
void DigRhythm::End() {
  _hole.reset();
  _hasDug = false;
  if (std::exchange(_isWaiting, false)) _last = 0;
}

// Whether the block came into view only because the held press has dug the one before it.
bool DigRhythm::Spares(const AABBRaycastResult& hit, const Engine::Ray& ray) const {
  const BlockData block = hit.SurroundingBlock.BlockData();
  const bool breaksAtOnce = _container.GameData()->IsCreative() || !IsSolid(block);
  if (!breaksAtOnce || !_hole || Engine::Time::Now() >= _sparesUntil) return false;
  if (RulesOf(_container).PlayersHarmEachOther) return false;  // there each moment counts
  if (IsStem(block)) return true;
  const std::optional<float> hole = Engine::Bounds::Around(ToV3(*_hole), Vec3(1)).Hit(ray);
  return hole && *hole <= hit.Distance;
}

}  // namespace Qel::Quarvo
