// The player's achievements, which are sent to the game service of his system. Main thread.
#pragma once

#include <map>
#include <string>

#include "shell/ports/IGameServicesController.h"
#include "shell/records/OnlineSettings.h"

namespace Qel::Quarvo {

struct Achievement {
  std::string CurrentId;     // at the game service; empty: the service does not have it
  bool Incremental = false;  // reached in steps; else at once
};

class AchievementsController {
 public:
  explicit AchievementsController(const OnlineSettings& settings);

  void Init() { _isInitialized = true; }  // the player is signed in
  void Reset() { _isInitialized = false; }
  bool Initialized() const { return _isInitialized; }
  void UnlockAchievement(AchievementName name, bool isCreative, int increment = 0);
  void Show() const;

 private:
  std::map<AchievementName, Achievement> _achievements;
  bool _isInitialized = false;
};

}  // namespace Qel::Quarvo
