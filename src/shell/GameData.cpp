/*
 * Looks players up by id in a list that copies of the world share through a pointer. Changes to a
 * record or to the list therefore show in those copies too, except in what CopyFor makes, which
 * gets a list, records and diffs of its own.
 */
#include "shell/GameData.h"

#include <algorithm>

#include "kitlo/records/PlayerData.h"
#include "shell/records/DiffController.h"

namespace Qel::Quarvo {

GameData::GameData() : Diffs(std::make_shared<DiffController>()), _players(std::make_shared<PlayerList>()) {}

std::shared_ptr<PlayerData> GameData::GetPlayerData(std::string_view playerId, bool* isNewPlayer) {
  for (const auto& player : *_players)
    if (player->PlayerId == playerId) {
      if (isNewPlayer) *isNewPlayer = false;
      return player;
    }
  // The list and the caller get the same record, so later changes by the caller need no second
  // SetPlayerData.
  auto player = std::make_shared<PlayerData>(5);
  player->PlayerId = playerId;
  player->FoodLevel = 20;
  player->SaturationLevel = 5;
  player->HealthLevel = 20;
  player->OxygenLevel = 20;
  SetPlayerData(player);
  if (isNewPlayer) *isNewPlayer = true;
  return player;
}

void GameData::SetPlayerData(std::shared_ptr<PlayerData> player) {
  // Searched from the back, so that among records with equal ids the last is replaced. The new
  // record takes over the place in the list, which matters because UpdateWorldOwner goes by
  // position.
  for (auto known = _players->rbegin(); known != _players->rend(); ++known)
    if ((*known)->PlayerId == player->PlayerId) {
      *known = std::move(player);
      return;
    }
  if (player->PlayerId.empty()) player->PlayerId = LocalPlayerId;
  _players->push_back(std::move(player));
}

void GameData::RemovePlayerData(std::string_view playerId) {
  auto player = std::ranges::find_if(*_players, [&](const auto& known) { return known->PlayerId == playerId; });
  if (player != _players->end()) _players->erase(player);
}

GameData GameData::CopyFor(std::string_view playerId) const {
  GameData copy = *this;
  // The plain copy still points to this world's diffs and players. Both pointers are replaced
  // rather than their contents cleared, which would empty them for this world as well.
  copy.Diffs = std::make_shared<DiffController>();
  copy.WaitingBlueprints.clear();
  for (PortalData& portal : copy.WorldData.Portals) portal.Entities.clear();  // only the host lets these creatures out
  copy._players = std::make_shared<PlayerList>();
  // The record is cloned, so changes on either side stay there. If nobody has this id, the copy
  // has no players.
  for (const auto& player : *_players)
    if (player->PlayerId == playerId) copy._players->push_back(std::make_shared<PlayerData>(*player));
  return copy;
}

void GameData::UpdatePlayerId(std::string_view oldId, std::string_view newId) {
  for (const auto& player : *_players)
    if (player->PlayerId == oldId) player->PlayerId = newId;
}

// The owner is whoever stands first in the list, whatever his id was; without players nothing
// happens.
void GameData::UpdateWorldOwner(std::string_view playerId) {
  if (!_players->empty()) _players->front()->PlayerId = playerId;
}

}  // namespace Qel::Quarvo
