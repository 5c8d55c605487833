// Notices of the player's system that remind him of the game while it does not run. The constructor removes all that
// are scheduled. Main thread.
#pragma once

#include <chrono>
#include <optional>
#include <string>

#include "shell/ports/IGameServicesController.h"

namespace Qel::Quarvo {

class IServiceLocator;

class NotificationController {
 public:
  using Time = std::chrono::local_seconds;
  static constexpr const char *SmallIconId = "small_icon", *LargeIconId = "large_icon";

  explicit NotificationController(IServiceLocator& container);

  // An `id` of -1 means the usual one of this type. Does nothing if the delay is below a second.
  void ScheduleNotification(NotificationType type, double delaySecs, int id, const std::string& messageAddition,
                            std::optional<std::chrono::seconds> repeatInterval = {});

  static void ScheduleNextDailyNotification(int64_t /*seconds*/) {}  // the menu's bar reminds of the next gift
  static std::chrono::seconds GetDelayUntilNextDay(std::chrono::weekday day, double hour, Time now);
  static std::chrono::seconds GetDelayAfterDays(double days, double hour, std::optional<std::chrono::weekday> day,
                                                Time now);

 private:
  IServiceLocator& _container;
};

}  // namespace Qel::Quarvo
