/*
 * Passes the night for sleeping players with one timed routine at a time. The first sleeper pauses
 * the events clock and starts the routine, which announces the sleep, waits on and then moves the
 * clock to the next day. Stop ends routine and pause together, and every way out of the night goes
 * through it.
 */
#include "player/life/SleepManager.h"

#include <algorithm>
#include <stdexcept>

#include "engine/frame/Application.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "simulation/DayNightTimeManager.h"

namespace Qel::Quarvo {

SleepManager::SleepManager(IServiceLocator& container) : _container(container) {
  _subscriptions.Add<&SleepManager::OnPlayerRemoved>(container.Network()->PlayerManager().OnPlayerRemoved, this);
}

// The routine works on this object and must not outlive it.
SleepManager::~SleepManager() { Stop(); }

void SleepManager::Sleep(IPlayerController& player) {
  if (std::ranges::find(_sleepers, &player) == _sleepers.end()) _sleepers.push_back(&player);
  CheckSleeping();
}

void SleepManager::CheckSleeping() {
  // A player who lies down during a running night joins it without a new wait: if he comes after 1
  // second, OnSleepStart follows 1 second later.
  if (_sleepers.empty() || _night.IsRunning()) return;
  _pause = _container.VantorEvents()->Pause("sleep");
  _night = Engine::Application::Current().Routines().Start(Night());
}

Engine::Routine SleepManager::Night() {
  co_await Engine::Seconds(CanGetUpTime);
  OnSleepStart.Raise();
  co_await Engine::Seconds(4);
  FinishSleep();
}

void SleepManager::FinishSleep() {
  IVantorEvents& clock = *_container.VantorEvents();
  const int64_t now = clock.Time() % DayNightTimeManager::DayLength;
  _sleepers.clear();
  Stop();
  // Fills up the current day. If DayLength were 24000 and the time 42000, now would be 18000 and
  // 6000 would be added, giving 48000. Exactly at a day's start nothing is added.
  clock.AddTime(now == 0 ? 0 : DayNightTimeManager::DayLength - now);
  // Raised last, so listeners find the new time and no sleepers.
  OnSleepFinish.Raise(true);
}

// One player who gets up ends the night for all.
void SleepManager::CancelSleep(IPlayerController& player) {
  std::erase(_sleepers, &player);
  Stop();
  OnSleepFinish.Raise(false);
}

void SleepManager::Stop() {
  _night.Stop();
  _pause.Release();
}

void SleepManager::OnPlayerRemoved(INetworkPlayer& player) {
  std::erase_if(_sleepers, [&](IPlayerController* sleeper) { return sleeper == &player; });
  // While others still sleep, a running night goes on undisturbed.
  if (_sleepers.empty()) Stop();
  CheckSleeping();
}

bool SleepManager::IsPlayerSleeping(const std::string& playerId) const {
  return std::ranges::any_of(_sleepers, [&](IPlayerController* sleeper) { return sleeper->PlayerId() == playerId; });
}

std::string SleepManager::GetTextForSleepFailReason(SleepingFail reason) {
  const auto text = [](UIElement element) {
    return IServiceLocator::Instance->LocalizationController()->GetDescription(element);
  };
  switch (reason) {
    case SleepingFail::Time:
      return text(UIElement::CantSleepTime);
    case SleepingFail::Enemies:
      return text(UIElement::CantSleepEnemies);
    case SleepingFail::Position:
      return text(UIElement::CantSleepPosition);
    case SleepingFail::Fire:
      return text(UIElement::CantSleepFire);
    case SleepingFail::Busy:
      return text(UIElement::CantSleepBusy);
    default:
      // A value without a text is a caller's error.
      throw std::invalid_argument("fail");
  }
}

}  // namespace Qel::Quarvo
