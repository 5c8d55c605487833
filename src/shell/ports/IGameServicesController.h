// Achievements and scores at the game service of the player's system. As it stands here there is no such service, and
// nothing is counted. Main thread.
//
// In worlds that were ever in creative mode nothing counts: pass WorldData::WasCreative.
#pragma once

#include <cstdint>
#include <string>

#include "engine/base/Event.h"

namespace Qel::Quarvo {

enum class AchievementName { CollectWood, CreateCraftTable, CreateAxe, CreatePickaxe, DigDiamond };

class IGameServicesController {
 public:
  virtual ~IGameServicesController() = default;

  virtual bool IsAvailable() const { return false; }  // false: its buttons are not shown
  virtual bool Authenticated() const { return false; }
  virtual std::string PlayerId() const { return {}; }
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
};

}  // namespace Qel::Quarvo
