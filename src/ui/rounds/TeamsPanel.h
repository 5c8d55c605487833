// Who plays in a round, team by team. It begins with those who are there already. As long as the round waits for
// another team, it says so. Main thread.
#pragma once

#include <unordered_map>
#include <vector>

#include "kitlo/enums/MinigameTypes.h"
#include "render/objects/WorldObjectNames.h"
#include "shell/records/SpectatorData.h"
#include "ui/framework/Panel.h"
#include "ui/widgets/PooledBanner.h"

namespace Qel::Quarvo {

class IServiceLocator;

class TeammateBanner final : public Engine::Component {
 public:
  static constexpr GameObject KIND = GameObject::TeammateBanner;
  static constexpr const char* CONTAINER = "TeammateBannersContainer";

  int64_t UserId() const { return _userId; }
  void Init(int64_t userId, const std::string& nickname, bool isPlayer);
  void UpdateNickname(const std::string& nickname);

 private:
  int64_t _userId = 0;
};

// The switch of a team, which folds the list of its members.
class TeamRosterBanner final : public Engine::Component {
 public:
  bool PlayerTeam() const { return _isPlayerTeam; }
  bool HasMembers() const { return !_teammates.empty(); }
  void Init(Team team, int membersInTeam);
  void ActivatePlayerTeam(bool playerTeam);
  void Add(int64_t userId, const SpectatorData& data);  // or changes the member's name
  void Remove(int64_t userId);
  void Clear();
  void UpdateNickname(int64_t userId, const std::string& nickname);
  bool ContainsUser(int64_t userId) const { return Find(userId) != nullptr; }

 protected:
  void OnCreate() override;

 private:
  TeammateBanner* Find(int64_t userId) const;
  void SelectTeam(bool state);
  void ShowCounter();

  Engine::ObjectRef _bannersParent;
  std::vector<Core::Pooled<PooledBanner<TeammateBanner>>> _teammates;
  int _membersInTeam = 0;
  bool _isPlayerTeam = false;
  Engine::Subscription _switch;
};

class TeamsPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::TeamsPanel;
  explicit TeamsPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  bool IsInnerPanel() const override { return true; }

 protected:
  void OnCreate() override;

 private:
  void OnRoomInitialized(int roomSize, int teamsCount);
  void OnPlayerConnected(int64_t userId, const std::string& userName, Team userTeam);
  void AddSpectator(int64_t userId, const SpectatorData& data);
  void OnSpectatorDisconnected(int64_t userId);
  void Clear();
  void ShowWaiting();
  TeamRosterBanner* GetRosterPanel(Team team);  // null: it has none

  IServiceLocator& _container;
  std::unordered_map<Team, Engine::Ref<TeamRosterBanner>> _teams;  // teams that have had a member
  int _membersInTeam = 4;
  bool _isPending = true;  // the round has not begun
};

}  // namespace Qel::Quarvo
