/*
 * Drives a coroutine by the ticks of the world. Start takes the first step at once; each later
 * tick checks whether the pending wait is over, and Step then runs on to the next wait and turns
 * it into a count of ticks. Since a step may stop or replace the routine, Step compares its own
 * copy with the member before it touches the shared count.
 */
#include "entities/ai/TickRoutine.h"

#include <cmath>

#include "core/DebugQel.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"

namespace Qel::Quarvo {

using Engine::Routine;
using Engine::Wait;

void TickRoutine::Start(IServiceLocator& container, Routine routine) {
  Stop();
  _routine = std::move(routine);
  // Without a clock only the first step runs, as nothing calls OnTick.
  if (IVantorEvents* clock = container.VantorEvents()) _subscriptions.Add<&TickRoutine::OnTick>(clock->OnTick, this);
  Step();
}

void TickRoutine::Stop() {
  _subscriptions.Clear();
  _routine = {};
}

void TickRoutine::OnTick(int64_t) {
  const Wait* wait = _routine.PendingWait();
  // An Until wait without a test is over at the next tick.
  const bool isDue = !wait || (wait->For == Wait::Kind::Until     ? !wait->Test || wait->Test()
                               : wait->For == Wait::Kind::Routine ? wait->Other.IsDone()
                                                                  : --_ticksLeft <= 0);
  if (isDue) Step();
}

void TickRoutine::Step() {
  const Routine routine = _routine;  // the step may stop or replace it
  try {
    Routine running = routine;
    bool hasMore = running.Step();
    while (hasMore && _routine == routine && !running.PendingWait()) hasMore = running.Step();
    if (_routine != routine) return;
    if (!hasMore) return Stop();
  } catch (...) {
    Core::DebugQel::LogCaught("A routine of a creature failed");
    if (_routine == routine) Stop();
    return;
  }
  // Never null here: the loop above goes on until there is a wait, the routine ends or it is
  // replaced.
  const Wait& wait = *routine.PendingWait();
  _ticksLeft = 1;
  if (wait.For == Wait::Kind::Frames) _ticksLeft = int(wait.Amount);
  // At 0.05 s a tick, 1.5 s become 30. A wait rounded to 0 still lasts until the next tick.
  if (wait.For == Wait::Kind::Seconds || wait.For == Wait::Kind::RealSeconds)
    _ticksLeft = int(std::lround(wait.Amount * IVantorEvents::TicksInSeconds));
}

}  // namespace Qel::Quarvo
