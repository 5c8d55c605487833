/*
 * Turns the running tick into a time of day, an interval, a light level and events for the sky.
 * The first registered player connects it to the tick; from then on OnTick() chooses the time,
 * stores it, sets the light and announces the sky, in that order. Day and night do this once,
 * guarded by two flags, while dawn and dusk do it each tick. Code that needs the light renewed
 * clears both flags and lets OnTick() run again. The modes for constant day or night replace the
 * time itself, whereas the temporary day changes only what is shown.
 */
#include "simulation/DayNightTimeManager.h"

#include <algorithm>

#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Globals.h"
#include "helpers/values/ShaderProperties.h"
#include "kitlo/records/PlayerData.h"
#include "shell/EventManager.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

using Engine::Lerp;
using Self = DayNightTimeManager;

namespace {

constexpr int64_t NOON = 6000;
// Has to equal the length of both dawn (23775 over midnight to 225) and dusk (11775 to 12225), or
// the progress would not run from 0 to 1.
constexpr float TRANSITION = 450;  // ticks

DayNightInterval IntervalOf(int64_t t) {
  // Dawn lies across midnight, so it is two ranges joined by "or": 23900 and 100 both belong to
  // it. With it out of the way, the later tests need only one bound each.
  if (t < Self::DawnEnd || t >= Self::DawnBegin) return DayNightInterval::Dawn;
  if (t >= Self::DuskEnd) return DayNightInterval::Night;
  return t >= Self::DuskBegin ? DayNightInterval::Dusk : DayNightInterval::Day;
}

}  // namespace

DayNightTimeManager::DayNightTimeManager(IServiceLocator& container) : _container(container) {
  _subscriptions.Add<&Self::OnEjectedGame>(_container.EjectedGame, this);
  _subscriptions.Add<&Self::OnPlayerRegistered>(_container.EventManager()->PlayerRegistered, this);
}

DayNightTimeManager::~DayNightTimeManager() = default;

void DayNightTimeManager::OnPlayerRegistered(INetworkPlayer&) {
  // Later players return here, so the handlers are not subscribed a second time.
  if (std::exchange(_isFollowing, true)) return;
  _nightStarted = _dayStarted = false;
  _subscriptions.Add<&Self::OnTick>(_container.VantorEvents()->OnTick, this);
  _subscriptions.Add<&Self::OnLightMultiplierChanged>(_container.EventManager()->LightMultiplierChanged, this);
  IGameSettings& settings = *_container.GameSettings();
  _subscriptions.Add<&Self::ChangeAlwaysDay>(settings.OnAlwaysDayChange, this);
  _subscriptions.Add<&Self::ChangeAlwaysNight>(settings.OnAlwaysNightChange, this);
  _subscriptions.Add<&Self::UpdateNightSkyLightLevel>(settings.OnBrightnessChange, this);
  // The settings events tell only of changes, so the world's own value is read once here.
  _alwaysDayMode = _alwaysDayEnabled || (_container.GameData()->WorldData.AlwaysDay && IsCreative());
}

void DayNightTimeManager::OnEjectedGame() { _subscriptions.Clear(); }

bool DayNightTimeManager::IsCreative() const { return _container.GameData() && _container.GameData()->IsCreative(); }

// --- The time

DayNightInterval DayNightTimeManager::GetDayNightInterval(int64_t time) { return IntervalOf(time % DayLength); }

bool DayNightTimeManager::IsDayTime() const {
  return _state == DayNightInterval::Day || _state == DayNightInterval::Dawn;
}

int64_t DayNightTimeManager::ShownTime() const { return _alwaysDayEnabledTmp ? NOON : Now(); }

// At 6000 this gives 6225; at 13000 the sunset of today is past, so a day is added: 12225 - 13000
// + 24000 = 23225. Exactly at sunset it is 0.
int64_t DayNightTimeManager::TimeToSunset() const { return Sunset - Now() + (Now() > Sunset ? DayLength : 0); }

void DayNightTimeManager::Evaluate() {
  if (_container.VantorEvents()) OnTick(_container.VantorEvents()->Time());
}

void DayNightTimeManager::OnTick(int64_t tick) {
  int64_t t = tick % DayLength;
  bool makeDay = _alwaysDayEnabledTmp;
  if (_alwaysDayMode) {
    t = NOON;
    // Now() still holds the time of the previous tick, so this must come before the store below.
    // It is true for the first tick of the mode only; the change of makeDay then clears the flags
    // and the light is set afresh.
    makeDay |= Now() != NOON;
  } else if (_alwaysNightMode) {
    t = DuskEnd;
  }
  // Stored before any event is raised, so handlers that ask Now() get the present time. Relaxed
  // order is enough for a single number.
  _dayTick.store(t, std::memory_order_relaxed);
  IPlayerController* player = _container.Network() ? _container.Network()->PlayerManager().GetLocalPlayer() : nullptr;
  if (player && player->PlayerData().DimensionType == DimensionType::Nether) makeDay = true;
  if (makeDay != _makeDay) {
    _makeDay = makeDay;
    _nightStarted = _dayStarted = false;
  }

  _state = IntervalOf(t);
  switch (_state) {
    case DayNightInterval::Dawn:
      // Ticks after midnight are moved behind those before it: 23900 gives 125 / 450, about 0.28,
      // and 100 gives 24100 - 23775 = 325, about 0.72.
      _stateProgress = float((t < DawnBegin ? t + DayLength : t) - DawnBegin) / TRANSITION;
      SetSkyLightLevel(Lerp(NightSkyLightLevel, DaySkyLightLevel, _stateProgress), makeDay);
      _nightStarted = _dayStarted = false;  // so that DayHasStarted and NightHasStarted are raised again
      break;
    case DayNightInterval::Dusk:
      _stateProgress = float(t - DuskBegin) / TRANSITION;
      SetSkyLightLevel(Lerp(DaySkyLightLevel, NightSkyLightLevel, _stateProgress), makeDay);
      _dayStarted = false;
      break;
    case DayNightInterval::Day:
      if (_dayStarted) return;
      SetSkyLightLevel(DaySkyLightLevel, makeDay);
      _nightStarted = false;
      _dayStarted = true;
      break;
    case DayNightInterval::Night:
      // Besides saving work, this return leaves the level lowered by FallAsleep() alone; otherwise
      // each tick would brighten it again.
      if (_nightStarted) return;
      SetSkyLightLevel(NightSkyLightLevel, makeDay);
      _nightStarted = true;
      _dayStarted = false;
      break;
  }
  AnnounceSky();
}

void DayNightTimeManager::AnnounceSky() {
  switch (_alwaysDayEnabledTmp ? DayNightInterval::Day : _state) {
    case DayNightInterval::Dawn:
      return DawnInProgress.Raise(_stateProgress);
    case DayNightInterval::Dusk:
      return DuskInProgress.Raise(_stateProgress);
    case DayNightInterval::Day:
      return DayHasStarted.Raise();
    case DayNightInterval::Night:
      return NightHasStarted.Raise();
  }
}

// --- The light

void DayNightTimeManager::SetSkyLightLevel(float value, bool makeDay) {
  // The share of night by which the brightness setting counts, taken from the state and progress
  // that OnTick() has just set. With a setting of 0.5 the night level 3 becomes 3 + 0.5 * 3 * 1 =
  // 4.5, while full day stays at 15.
  const float atNight = _state == DayNightInterval::Night  ? 1
                        : _state == DayNightInterval::Dusk ? _stateProgress
                        : _state == DayNightInterval::Dawn ? 1 - _stateProgress
                                                           : 0;
  ShowSkyLightLevel(value + _container.GameSettings()->Brightness() * value * atNight, makeDay);
}

void DayNightTimeManager::ShowSkyLightLevel(float value, bool makeDay) {
  // The clamp stops a high setting at 15 and falling asleep at 0. The level for rules is kept
  // apart from the shown one, which makeDay lifts to the maximum.
  _skyLightLevel = std::clamp(value, MinSkyLightLevel, MaxSkyLightLevel);
  _visualSkyLightLevel = makeDay ? MaxSkyLightLevel : _skyLightLevel;
  Engine::Globals::Set(Constants::GlobalSkyLightPropId, _visualSkyLightLevel / MaxSkyLightLevel);
  SkyLightLevelChanged.Raise(_visualSkyLightLevel);
}

void DayNightTimeManager::UpdateNightSkyLightLevel(float) {
  // Dawn and dusk take up a new setting with their next tick, and by day it has no weight.
  if (_state == DayNightInterval::Night) SetSkyLightLevel(NightSkyLightLevel, _makeDay);
}

void DayNightTimeManager::OnLightMultiplierChanged() {
  if (_state == DayNightInterval::Night || _state == DayNightInterval::Day) AnnounceSky();
}

// The level has been brightened already. Doing that again in each frame would turn night into day.
void DayNightTimeManager::FallAsleep() { ShowSkyLightLevel(_skyLightLevel - Engine::Time::Delta(), false); }

void DayNightTimeManager::CancelSleep() {
  // Without this, a night already started would return early in OnTick() and stay dark.
  _nightStarted = _dayStarted = false;
  Evaluate();
}

// --- Time that stands still

void DayNightTimeManager::ChangeAlwaysDay(bool value) {
  _alwaysDayMode = _alwaysDayEnabled || (value && IsCreative());
  Evaluate();
}

void DayNightTimeManager::ChangeAlwaysDayTmp(bool value) {
  _alwaysDayEnabledTmp = value;
  Evaluate();
}

// Unlike the day modes that evaluate at once, this shows from the next tick on.
void DayNightTimeManager::ChangeAlwaysNight(bool value) { _alwaysNightMode = value && IsCreative(); }

// Both flags are set, so a later ChangeAlwaysDay(false) cannot end the mode.
void DayNightTimeManager::EnableAlwaysDay() { _alwaysDayMode = _alwaysDayEnabled = true; }

}  // namespace Qel::Quarvo
