/*
 * Translates the game's achievements into the ids of the game service and reports progress there.
 * Nothing is reported before Init, in creative mode, or for an achievement without an id.
 */
#include "services/games/AchievementsController.h"

#include "engine/frame/Application.h"
#include "engine/platform/ports/IGameServices.h"
#include "engine/platform/ports/SystemPorts.h"

namespace Qel::Quarvo {

AchievementsController::AchievementsController(const OnlineSettings& settings) {
  // Names in the settings that match no achievement are skipped.
  for (const auto& [name, id] : settings.GameServices.Achievements)
    if (const auto achievement = KitloCore::FromName<AchievementName>(name)) _achievements[*achievement] = {id};
}

void AchievementsController::UnlockAchievement(AchievementName name, bool isCreative, int increment) {
  const auto found = _achievements.find(name);
  if (isCreative || !_isInitialized || found == _achievements.end() || found->second.CurrentId.empty()) return;
  // Achievements reached in steps report the given increment, others report 100 whatever the
  // increment is.
  const double progress = found->second.Incremental ? increment : 100;
  Engine::Application::Current().Ports().GameServices->ReportProgress(found->second.CurrentId, progress);
}

void AchievementsController::Show() const { Engine::Application::Current().Ports().GameServices->ShowAchievements(); }

}  // namespace Qel::Quarvo
