// Achievements, scores and reminders at the services of the player's system. Without them nothing is counted. Main
// thread.
//
// In worlds that were ever in creative mode nothing counts: pass WorldData::WasCreative.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "engine/base/Event.h"
#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

QEL_ENUM(AchievementName, int32_t, CollectWood, CreateCraftTable, CreateAxe, CreatePickaxe, DigDiamond)

enum class NotificationType : int32_t {
  DailyReward,
  PushNotification1,
  PushNotification2,
  PushNotification3,
  PushNotification4,
  PushNotification5,
  PushNotification6,
  PushNotification7
};

class IGameServicesController {
 public:
  virtual ~IGameServicesController() = default;

  virtual bool IsAvailable() const { return false; }  // false: its buttons are not shown
  virtual bool Authenticated() const { return false; }
  virtual std::string PlayerId() const { return {}; }
  virtual bool ShouldBeSignedIn() const { return false; }  // he was, and did not sign out
  virtual void SignIn(bool /*mayAsk*/) {}
  virtual void SignOut() {}
  Engine::Event<bool> OnConnect;  // signed in, or out

  virtual void UnlockAchievement(AchievementName, bool /*isCreative*/) {}
  virtual void ShowAchievements() {}

  virtual void UpdateDigScore(bool /*isCreative*/) {}    // one more block dug
  virtual void UpdateBuildScore(bool /*isCreative*/) {}  // placed
  virtual void UpdateKillScore(bool /*isCreative*/) {}
  virtual void UpdateExpirience(int64_t /*level*/, bool /*isCreative*/) {}
  virtual void UpdateChangedScores() {}  // sends them; once a minute of play
  virtual void ShowLeaderboards() {}

  // A notice of the system, so many seconds from now; replaces the last of its type.
  virtual void ScheduleNotification(NotificationType, double /*delaySeconds*/, const std::string& /*addition*/) {}
};

}  // namespace Qel::Quarvo
