/*
 * Counts ticks down to repeat Moved with an unchanged position, while Update plays the idle
 * animation only if Set asked for it.
 */
#include "entities/ai/actions/SimpleActions.h"

#include "entities/LivingCreature.h"
#include "entities/ai/CreatureBrains.h"

namespace Qel::Quarvo {

CreatureAction::TickResult IdleCreatureAction::Tick() {
  // Starting from 0, the first tick reports at once.
  if (--_timeToUpdate > 0) return TickResult::Yield;
  _timeToUpdate = UpdateDelayInTicks;
  Creature().Moved(Creature().Position(), true);
  return TickResult::Yield;
}

void IdleCreatureAction::Update() {
  if (_playIdle) Creature().PlayAnimation(AnimantionType::Idle);
}

}  // namespace Qel::Quarvo
