/*
 * Each call takes or gives back at most one step of air, by comparing the world's tick time with a
 * stored start tick. After a step that tick moves on by one interval, not to the present, so that
 * leftover ticks count towards the next step.
 */
#include "player/life/BreatheController.h"

#include "entities/effects/IEffectManager.h"
#include "entities/movement/MovementController.h"
#include "input/body/PlayerMob.h"
#include "player/stats/IPlayerStats.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IPlayerController.h"

namespace Qel::Quarvo {

constexpr int FULL = 20;

BreatheController::BreatheController(IServiceLocator& container, IPlayerController& player)
    : _container(container), _player(player) {
  _subscriptions.Add<&BreatheController::OnTimeShift>(container.VantorEvents()->OnTimeShift, this);
}

// When the world's clock jumps, the stored tick jumps with it, so the time already counted stays
// the same. The marker -1 is no time and must not be shifted.
void BreatheController::OnTimeShift(int64_t ticks) {
  if (_underwaterLostBreatheTick >= 0) _underwaterLostBreatheTick += ticks;
}

void BreatheController::BreathInWater() {
  IPlayerStats& stats = *_player.PlayerStats();
  PlayerMob& body = *_player.PlayerMob();
  const IEffectManager& effects = *body.Effects();
  const int64_t now = _container.VantorEvents()->Time();
  int64_t& since = _underwaterLostBreatheTick;
  if (stats.IsDead()) {
    since = -1;  // after death the player has all his air
    return;
  }
  if (body.MovementController()->IsHeadInLiquid() && !effects.IsStopOxygenConsumption()) {
    if (since < 0) since = now;
    // Effects lengthen the interval: with 30 extra ticks it is 45, and one point goes once more
    // than 45 ticks have passed.
    const int interval = effects.UnderwaterBreathingTime() + OxygenTickCount;
    if (now - since <= interval) return;
    stats.SetOxygen(stats.Oxygen() + OxygenDecrease);
    since += interval;
  } else if ((since >= 0 || stats.Oxygen() < FULL) && now - since > OxygenTickCount) {
    // With 18 points left the step asks for 21; the lines below then set exactly 20 and end the
    // count.
    stats.SetOxygen(stats.Oxygen() + OxygenIncrease);
    if (since >= 0) since += OxygenTickCount;  // -1 stays: the next dive starts the count
    if (stats.Oxygen() < FULL) return;
    stats.SetOxygen(FULL);
    since = -1;
  }
}

}  // namespace Qel::Quarvo
