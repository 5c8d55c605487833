/*
 * Keeps the lists of players by team in step with the events of a round. The panel turns each
 * event into calls on a team's roster, which it makes when the first member of that team arrives;
 * the roster takes a pooled row for each member. After subscribing, the panel fills itself from
 * the round already under way. Arrivals and departures end in ShowWaiting, which decides anew
 * whether to show the waiting notice.
 */
#include "ui/rounds/TeamsPanel.h"

#include <algorithm>

#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "shell/IServiceLocator.h"
#include "shell/Tiers.h"
#include "shell/localization/FillText.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/records/RoundState.h"

namespace Qel::Quarvo {

namespace {

// The player of a row. 0: the row's object has gone with the world, while other players still leave it.
int64_t UserOf(const Core::Pooled<PooledBanner<TeammateBanner>>& row) { return row->Get() ? row->Get()->UserId() : 0; }

Engine::ObjectRef PartOf(const Engine::Component& banner, std::string_view name) {
  return Engine::FindPart(Engine::ObjectRef(&banner.Object()), name);
}

}  // namespace

// --- A member

void TeammateBanner::Init(int64_t userId, const std::string& nickname, bool isPlayer) {
  // Sets every part of the row, so it serves both a fresh row and one whose player is already
  // listed.
  _userId = userId;
  PartOf(*this, "Background")->SetActive(isPlayer);
  UpdateNickname(nickname);
}

void TeammateBanner::UpdateNickname(const std::string& nickname) {
  PartOf(*this, "Nickname")->Find<Engine::Label>()->SetPlainText(nickname);
}

// --- A team

void TeamRosterBanner::OnCreate() {
  _bannersParent = PartOf(*this, "Members");
  const auto toggle = PartOf(*this, "Toggle")->Find<Engine::Toggle>();
  _switch = toggle->Changed.Subscribe([this](bool state) { SelectTeam(state); });
  // The toggle reports only changes, so its present state is applied once. _bannersParent has to
  // be set by now.
  SelectTeam(toggle->IsOn());
}

void TeamRosterBanner::SelectTeam(bool state) {
  _bannersParent->SetActive(state);
  PartOf(*this, "Selection")->SetActive(state);
}

void TeamRosterBanner::Init(Team team, int membersInTeam) {
  PartOf(*this, "Colour")->Find<Engine::Image>()->SetTint(ToColor(team));
  _membersInTeam = membersInTeam;
  ShowCounter();
}

void TeamRosterBanner::ActivatePlayerTeam(bool playerTeam) {
  _isPlayerTeam = playerTeam;
  PartOf(*this, "Frame")->SetActive(playerTeam);
}

// A user already listed keeps his row and only gets the new data, so adding him twice doesn't
// raise the counter.
void TeamRosterBanner::Add(int64_t userId, const SpectatorData& data) {
  TeammateBanner* known = Find(userId);
  if (!known) {
    _teammates.push_back(PooledBanner<TeammateBanner>::Take(*IServiceLocator::Instance, _bannersParent));
    known = _teammates.back()->Get().Get();
  }
  known->Init(userId, data.NickName, data.IsPlayer);
  ShowCounter();
}

void TeamRosterBanner::Remove(int64_t userId) {
  std::erase_if(_teammates, [userId](const auto& row) { return UserOf(row) == userId; });
  ShowCounter();
}

void TeamRosterBanner::Clear() {
  _teammates.clear();
  ShowCounter();
}

void TeamRosterBanner::UpdateNickname(int64_t userId, const std::string& nickname) {
  if (TeammateBanner* row = Find(userId)) row->UpdateNickname(nickname);
}

// Null if the user isn't in this team, or if his row's object has gone.
TeammateBanner* TeamRosterBanner::Find(int64_t userId) const {
  const auto row = std::ranges::find(_teammates, userId, &UserOf);
  return row == _teammates.end() ? nullptr : (*row)->Get().Get();
}

void TeamRosterBanner::ShowCounter() {
  const Engine::ObjectRef counter = PartOf(*this, "Counter");
  // Members present against places: with 2 rows and room for 4 it reads 2/4. A roster without a
  // counter is left alone.
  if (counter) counter->Find<Engine::Label>()->SetText(FillText("{0}/{1} ", {int(_teammates.size()), _membersInTeam}));
}

// --- All teams

void TeamsPanel::OnCreate() {
  IMultiplayerMode* mode = _container.Network()->MultiplayerManager();
  if (!mode) return;
  WhileThere(mode->PlayerConnected.Subscribe(
      [this](int64_t user, const std::string& name, Team team) { OnPlayerConnected(user, name, team); }));
  WhileThere(mode->SpectatorConnected.Subscribe(
      [this](int64_t user, const SpectatorData& data) { AddSpectator(user, data); }));
  WhileThere(mode->SpectatorDisconnected.Subscribe([this](int64_t user) { OnSpectatorDisconnected(user); }));
  WhileThere(mode->Reconnect.Subscribe([this](const std::unordered_map<int64_t, SpectatorData>& spectators) {
    // The new list replaces the old one; without clearing, those who left during the break would
    // stay.
    Clear();
    for (const auto& [user, data] : spectators) AddSpectator(user, data);
  }));
  WhileThere(mode->SpectatorStateChanged.Subscribe([this](int64_t user, bool active) {
    // Going inactive counts as leaving. Going active does nothing here.
    if (!active) OnSpectatorDisconnected(user);
  }));
  WhileThere(mode->SpectatorNameChanged.Subscribe([this](int64_t user, const std::string& nickname) {
    // The event doesn't name the team, so all rosters are asked; those without the user ignore it.
    for (auto& [team, roster] : _teams)
      if (roster) roster->UpdateNickname(user, nickname);
  }));
  WhileThere(mode->RoomInitialized.Subscribe(
      [this](uint8_t roomSize, uint8_t teamsCount) { OnRoomInitialized(roomSize, teamsCount); }));

  WhileThere(mode->MinigameStateChanged.Subscribe([this](WorldState state) {
    _isPending = state == WorldState::Pending;
    ShowWaiting();
  }));

  const RoundState* round = mode->Round();
  if (!round) return;
  _isPending = round->State == WorldState::Pending;
  // Comes before the members, because a roster takes its number of places when it is made.
  OnRoomInitialized(round->RoomSize, round->TeamsCount);
  // The player himself goes the other way, as only OnPlayerConnected marks his team's frame.
  for (const auto& [user, data] : round->Members)
    user == round->PlayerId ? OnPlayerConnected(user, data.NickName, data.Team) : AddSpectator(user, data);
}

void TeamsPanel::OnRoomInitialized(int roomSize, int teamsCount) {
  // Whole places for each team: 16 in 4 teams gives 4. A zero in either keeps the earlier number
  // and avoids a division by zero.
  if (teamsCount > 0 && roomSize > 0) _membersInTeam = roomSize / teamsCount;
}

void TeamsPanel::OnPlayerConnected(int64_t userId, const std::string& userName, Team userTeam) {
  // Comes before the loop, since it may create the very roster that the loop has to mark. If the
  // player changes teams, the loop also takes the frame from the old one.
  AddSpectator(userId, {.NickName = userName, .Team = userTeam, .Active = true, .IsPlayer = true});
  for (auto& [team, roster] : _teams)
    if (roster && roster->PlayerTeam() != (team == userTeam)) roster->ActivatePlayerTeam(team == userTeam);
}

void TeamsPanel::AddSpectator(int64_t userId, const SpectatorData& data) {
  // A user who changes teams is taken out of the old one first, so he stands in one roster only.
  for (auto& [team, roster] : _teams)
    if (team != data.Team && roster && roster->ContainsUser(userId)) roster->Remove(userId);
  // A team without a row in the template gives null, and its member isn't listed.
  if (TeamRosterBanner* roster = GetRosterPanel(data.Team)) roster->Add(userId, data);
  ShowWaiting();
}

void TeamsPanel::OnSpectatorDisconnected(int64_t userId) {
  for (auto& [team, roster] : _teams)
    if (roster && roster->ContainsUser(userId)) roster->Remove(userId);
  ShowWaiting();
}

void TeamsPanel::ShowWaiting() {
  const auto teams =
      std::ranges::count_if(_teams, [](const auto& entry) { return entry.second && entry.second->HasMembers(); });
  // Shown only before the start and with members in exactly one team; with none, or with two or
  // more, it is hidden.
  SetShown("Waiting", _isPending && teams == 1);
}

// Only the members go. The rosters stay in _teams and are used again.
void TeamsPanel::Clear() {
  for (auto& [team, roster] : _teams)
    if (roster) roster->Clear();
}

TeamRosterBanner* TeamsPanel::GetRosterPanel(Team team) {
  if (const auto known = _teams.find(team); known != _teams.end()) return known->second.Get();
  // The child's name ends in the team's number: value 3 looks for "Team3". A failed search isn't
  // remembered, so the next member of that team tries again.
  const Engine::ObjectRef row = !Root() ? nullptr : Engine::FindPart(Root(), "Team" + std::to_string(int(team)));
  if (!row) return nullptr;
  const Engine::Ref<TeamRosterBanner> roster = row->Add<TeamRosterBanner>();
  roster->Init(team, _membersInTeam);
  row->SetActive(true);
  return _teams.emplace(team, roster).first->second.Get();
}

}  // namespace Qel::Quarvo
