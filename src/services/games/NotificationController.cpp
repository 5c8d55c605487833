/*
 * Schedules notices at the system and works out how long to wait for a given day and hour. The
 * constructor first reports the notice that opened the game, then registers the channel and
 * cancels what is still scheduled. The two delay functions use only their arguments, so their
 * results can be passed on to ScheduleNotification.
 */
#include "services/games/NotificationController.h"

#include "engine/frame/Application.h"
#include "engine/platform/Device.h"
#include "engine/platform/ports/INotifications.h"
#include "engine/platform/ports/SystemPorts.h"
#include "helpers/values/Constants.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAnalyticsReporter.h"

namespace Qel::Quarvo {

using namespace std::chrono;

namespace {

constexpr int FIRST_PUSH_TEXT = 550;  // plus the number of the type

Engine::INotifications& Port() { return *Engine::Application::Current().Ports().Notifications; }

// Fractions of an hour count, those of a second are dropped: 1.5 gives 5400 seconds.
seconds Hours(double hours) { return seconds(int64_t(hours * 3600)); }

}  // namespace

NotificationController::NotificationController(IServiceLocator& container) : _container(container) {
  if (!Port().IsAvailable()) return;
  if (const auto launcher = Port().LaunchedFrom())
    _container.AnalyticsReporter()->SendAppOpenedFromNotification(std::to_string(launcher->Id), launcher->Data);
  Port().Register({Engine::Device::Info().PackageId, std::string(Constants::GAME_NAME), "Generic notifications", 4});
  Port().CancelAll();
}

void NotificationController::ScheduleNotification(NotificationType type, double delaySecs, int id,
                                                  const std::string& messageAddition,
                                                  std::optional<seconds> repeatInterval) {
  if (delaySecs < 1 || !Port().IsAvailable()) return;
  const ILocalizationController& texts = *_container.LocalizationController();
  const bool isGift = type == NotificationType::DailyReward;
  // The daily gift has its own text; a type with the value 2 uses text 552.
  const auto text = isGift ? UIElement::DailyRewardMessage : UIElement(FIRST_PUSH_TEXT + int(type));
  Engine::Notice notice{.Id = id == -1 ? int(type) : id, .SmallIcon = SmallIconId, .LargeIcon = LargeIconId};
  notice.Title = isGift ? texts.GetDescription(UIElement::DailyRewardTitle) : std::string(Constants::GAME_NAME);
  notice.Text = texts.GetDescription(text) + messageAddition;
  // Comes back as the launcher's data when the notice opens the game, and is then reported by the
  // constructor.
  notice.Data = KitloCore::ToString(texts.SystemLanguage());
  notice.Delay = delaySecs;
  if (repeatInterval) notice.RepeatInterval = double(repeatInterval->count());
  // A waiting notice with the same id has to go before the new one is scheduled.
  Port().Cancel(notice.Id);
  Port().Schedule(notice);
}

seconds NotificationController::GetDelayUntilNextDay(weekday day, double hour, Time now) {
  // Starts with today and moves on by whole days. On a Wednesday at 20:00, asking for Wednesday at
  // 19 gives next week, 6 days and 23 hours away.
  Time then = floor<days>(now) + Hours(hour);
  while (weekday(floor<days>(then)) != day || then <= now) then += days(1);
  return then - now;
}
seconds NotificationController::GetDelayAfterDays(double afterDays, double hour, std::optional<weekday> day, Time now) {
  // Counted from midnight: at 20:00, 2 days and hour 19 give 67 - 20 = 47 hours. With 0 days and
  // an hour that has passed the result is negative, and ScheduleNotification ignores it.
  if (!day) return floor<days>(now) + Hours(afterDays * 24 + hour) - now;
  const seconds delay = GetDelayUntilNextDay(*day, hour, now);
  // Half a day of tolerance. On a Wednesday at 20:00, with 3 days and hour 19, Friday is 47 hours
  // away, less than 60, so it moves a week on; Saturday with 71 hours stays.
  return delay < Hours((afterDays - 0.5) * 24) ? delay + days(7) : delay;
}

}  // namespace Qel::Quarvo
