// The player's account at the game service of his system; see IGameServicesController.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/frame/Life.h"
#include "engine/platform/ports/IGameServices.h"
#include "services/games/AchievementsController.h"
#include "services/games/LeaderboardController.h"
#include "services/games/NotificationController.h"

namespace Qel::Quarvo {

// Joins the sign-in with three controllers, to which most calls are passed on. Achievements and
// scores depend on the sign-in, while notifications work without it.
class GameServices final : public IGameServicesController {
 public:
  explicit GameServices(IServiceLocator& container);

  bool IsAvailable() const override;
  // Asks the system for an id each time, whereas `_isConnected` follows the answers to sign-in
  // requests, so the two can differ for a while.
  bool Authenticated() const override { return !PlayerId().empty(); }
  std::string PlayerId() const override;
  bool ShouldBeSignedIn() const override;
  void SignIn(bool mayAsk) override;
  void SignOut() override;

  void UnlockAchievement(AchievementName achievement, bool isCreative) override {
    _achievements.UnlockAchievement(achievement, isCreative);
  }
  void ShowAchievements() override { _achievements.Show(); }

  void UpdateDigScore(bool isCreative) override { _leaderboards.Add(LeaderboardName::TopDigger, isCreative); }
  void UpdateBuildScore(bool isCreative) override { _leaderboards.Add(LeaderboardName::TopBuilder, isCreative); }
  void UpdateKillScore(bool isCreative) override { _leaderboards.Add(LeaderboardName::TopHunter, isCreative); }
  // Takes the level reached and keeps the highest, unlike the three scores above, which grow by
  // one with each call.
  void UpdateExpirience(int64_t level, bool isCreative) override { _leaderboards.UpdateExpirience(level, isCreative); }
  void UpdateChangedScores() override { _leaderboards.UpdateChangedScores(); }
  void ShowLeaderboards() override { _leaderboards.Show(); }

  void ScheduleNotification(NotificationType type, double delaySeconds, const std::string& addition) override {
    // With -1 the type serves as the id, so a new notice takes the place of a waiting one of the
    // same type.
    _notifications.ScheduleNotification(type, delaySeconds, -1, addition);
  }

 private:
  // The public overload leads here: true becomes Always, false becomes Once.
  void SignIn(Engine::IGameServices::Asking asking);
  void AuthenticateUser();  // on systems that sign players in by themselves
  // Unlike OnSignedIn, leaves the stored wish of the player as it is.
  void OnAuthFinished(bool success);
  void OnSignedIn(Engine::IGameServices::SignInResult result);
  void WaitForConnection();
  void OnInternetConnectionStatusChanged(bool connected);
  void OnPlayerConnected();
  void OnPlayerDisconnected();

  IServiceLocator& _container;
  AchievementsController _achievements;
  LeaderboardController _leaderboards;
  NotificationController _notifications;
  // Keeps SignIn and AuthenticateUser from starting again while the player is connected.
  bool _isConnected = false;
  Core::Subscriptions _waiting;  // for the internet connection to come back
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
