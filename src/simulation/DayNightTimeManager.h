// The time of day and what the sky gives at it. 24000 ticks make a day: the sun rises at 0, stands highest at 6000 and
// sets at 12000. Follows the tick as soon as the world has a player. Main thread, except Now() and IsNight().
#pragma once

#include <atomic>
#include <cstdint>

#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"

namespace Qel::Quarvo {

class INetworkPlayer;
class IServiceLocator;

enum class DayNightInterval : int32_t { Day, Night, Dawn, Dusk };

class DayNightTimeManager {
 public:
  // Ticks of the day.
  static constexpr int64_t DayLength = 24000;
  static constexpr int64_t DawnBegin = 23775, Dawn = 0, DawnEnd = 225, Sunrise = 225;
  static constexpr int64_t DuskBegin = 11775, Dusk = 12000, DuskEnd = 12225, Sunset = 12225;
  static constexpr float DaySkyLightLevel = 15, NightSkyLightLevel = 3, MinSkyLightLevel = 0, MaxSkyLightLevel = 15;

  explicit DayNightTimeManager(IServiceLocator& container);
  ~DayNightTimeManager();
  DayNightTimeManager(const DayNightTimeManager&) = delete;

  DayNightInterval State() const { return _state; }
  float StateProgress() const { return _stateProgress; }                    // 0..1, in dawn and dusk only
  bool IsDayTime() const;                                                   // dawn included
  bool IsNight() const { return CheckNight(Now()); }                        // dawn included; any thread
  int64_t Now() const { return _dayTick.load(std::memory_order_relaxed); }  // any thread
  int64_t TimeToSunset() const;
  int64_t ShownTime() const;  // of the sky that is seen: noon while a picture of the land is taken

  float SkyLightLevel() const { return _skyLightLevel; }  // 0..15
  float SkyLightLevelNormalized() const { return _skyLightLevel / MaxSkyLightLevel; }
  // As it is shown: full in the second dimension, and while a picture of the land is taken. Not for rules.
  float VisualSkyLightLevel() const { return _visualSkyLightLevel; }

  void ChangeAlwaysDay(bool value);     // in creative worlds
  void ChangeAlwaysDayTmp(bool value);  // while a picture of the land is taken: only what is seen changes
  void ChangeAlwaysNight(bool value);   // in creative worlds
  void EnableAlwaysDay();               // the kind of game wants it, whatever the settings say

  void FallAsleep();   // every frame while the player does: it gets darker
  void CancelSleep();  // restores the light, and raises DayHasStarted or NightHasStarted once more

  // The sky as it is shown.
  Engine::Event<float> DawnInProgress, DuskInProgress;  // every tick, with 0..1
  Engine::Event<> DayHasStarted, NightHasStarted;       // again when the time, dimension or a light setting changes
  Engine::Event<float> SkyLightLevelChanged;            // 0..15

  static constexpr bool CheckNight(int64_t time) { return time < DawnEnd || time >= DuskEnd; }
  static DayNightInterval GetDayNightInterval(int64_t time);  // of any tick
  // Times of the day; an interval may go on over midnight. The end is outside.
  static constexpr bool IsInInterval(int64_t value, int64_t start, int64_t end) {
    return start <= end ? value >= start && value < end : value >= start || value < end;
  }
  static constexpr int64_t IntervalLength(int64_t start, int64_t end) {
    return end >= start ? end - start : end + DayLength - start;
  }

 private:
  void OnTick(int64_t tick);
  void Evaluate();  // brings state and light up to date with the present tick
  void AnnounceSky();
  void SetSkyLightLevel(float value, bool makeDay);   // adds the player's brightness setting at night
  void ShowSkyLightLevel(float value, bool makeDay);  // without the player's brightness setting
  void UpdateNightSkyLightLevel(float brightness);
  void OnLightMultiplierChanged();
  void OnPlayerRegistered(INetworkPlayer& player);
  void OnEjectedGame();
  bool IsCreative() const;

  IServiceLocator& _container;
  std::atomic<int64_t> _dayTick = 0;
  DayNightInterval _state = DayNightInterval::Day;
  float _stateProgress = 0, _skyLightLevel = 0, _visualSkyLightLevel = 0;
  bool _nightStarted = false, _dayStarted = false;
  bool _alwaysDayMode = false, _alwaysNightMode = false, _alwaysDayEnabled = false, _alwaysDayEnabledTmp = false;
  bool _makeDay = false;  // light is full, whatever the time
  bool _isFollowing = false;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
