/*
 * Turns frames into ticks and keeps the tick count of a guest near that of its host. Update sits
 * in the Tick slot of the frame loop: it runs the frame list and, when a tick is due, plans the
 * next one, corrects or announces the count and fires OnTick. A guest far ahead of its host ticks
 * more slowly; one that is behind jumps forward.
 */
#include "shell/VantorEvents.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/frame/FrameLoop.h"
#include "engine/frame/Time.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

using Engine::Delegate;

VantorEvents::VantorEvents(IServiceLocator& container, Engine::FrameLoop& frames)
    : _container(container), _frames(frames), _now(Engine::Time::Now()), _nextTick(_now + TickInterval) {
  if (const GameData* game = _container.GameData()) _time = game->WorldData.Time;
  if (IsGuest()) _serverTime = _time;  // a guest begins with the time of his host's world
  _frames.SetSlot(Engine::Slot::Tick, Delegate<>::Bind<&VantorEvents::Update>(this));
  _frames.SetSlot(Engine::Slot::Late, Delegate<>::Bind<&VantorEvents::LateUpdate>(this));
}

VantorEvents::~VantorEvents() {
  // The loop holds delegates to this object, so both slots are emptied before it goes.
  _frames.SetSlot(Engine::Slot::Tick, {});
  _frames.SetSlot(Engine::Slot::Late, {});
}

bool VantorEvents::IsGuest() const { return !RulesOf(_container).DecidesTimeAndDifficulty; }
bool VantorEvents::IsHost() const { return RulesOf(_container).AnnouncesTimeAndDifficulty; }

Engine::Hold VantorEvents::Pause(std::string why) {
  return RulesOf(_container).MayPauseClock ? _pauses->Take(std::move(why)) : Engine::Hold();
}

void VantorEvents::Update() {
  _now = Engine::Time::Now();
  _delta = Engine::Time::Delta();
  if (Paused()) return;
  OnUpdate.Run();
  if (_now < _nextTick) return;

  // A slow frame drops the ticks it missed; short ones keep the beat.
  const double interval = Interval();
  // With an interval of 0.05 s, a tick due at 10.00 and run at 10.01 puts the next at 10.05, not
  // 10.06. After a frame of 0.2 s that ends at 10.20, the next is at 10.25.
  _nextTick = (_delta > interval ? _now : _nextTick) + interval;
  if (IsGuest()) CatchUpWithHost();
  if (IsHost()) TellGuests();
  OnTick.FireGuarded(++_time);
}

void VantorEvents::LateUpdate() {
  if (!Paused()) OnLateUpdate.Run();
}

double VantorEvents::Interval() const {
  constexpr double BASE = 1.0 / TicksInSecondsVar;
  const int64_t ahead = _time - _serverTime;
  if (!IsGuest() || ahead <= TICKS_TO_SYNC / 2) return BASE;
  // Twice TICKS_TO_SYNC ahead doubles the interval; the clamp keeps the factor between 1 and 10.
  return BASE * double(std::clamp(ahead, TICKS_TO_SYNC, TICKS_TO_SYNC * 10)) / TICKS_TO_SYNC;
}

void VantorEvents::CatchUpWithHost() {
  const int64_t behind = _serverTime - _time;
  // Three times TICKS_TO_SYNC behind adds 3 + 1 = 4 ticks, besides the one that Update counts
  // itself.
  if (behind > TICKS_TO_SYNC / 2) AddTime(std::clamp<int64_t>(behind / TICKS_TO_SYNC + 1, 1, 10));
}

void VantorEvents::TellGuests() {
  // On a host, _serverTime is the count last announced, so small differences are not sent.
  if (std::abs(_time - _serverTime) < TICKS_TO_SYNC) return;
  _serverTime = _time;
  SyncTimeSent.Raise(_time);
}

int64_t VantorEvents::AddTime(int64_t timeSpan) {
  _time += timeSpan;
  RaiseTimeShift(timeSpan);
  return _time;
}

// Listeners hear the difference when _time already holds the new value: going from 100 to 130
// raises 30.
void VantorEvents::SetTime(int64_t time) { RaiseTimeShift(time - std::exchange(_time, time)); }

void VantorEvents::RaiseTimeShift(int64_t step) {
  if (step != 0) OnTimeShift.Raise(step);
}

void VantorEvents::StopEvents() {
  _isStopped = true;
  // Raised before it is cleared, so its listeners hear it, but a second call no longer reaches
  // them.
  OnStopEvents.Raise();
  OnStopEvents.Clear();
  OnUpdate.Clear();
  OnLateUpdate.Clear();
  OnTick.Clear();
}

}  // namespace Qel::Quarvo
