/*
 * Keeps the list of players in the running game and searches it by id or distance. Adding the
 * local player also goes through AddPlayer, and removal by id ends in removal by object, so the
 * events are raised in one place each. The list holds plain pointers and never deletes a player.
 */
#include "network/PlayerManager.h"

#include <algorithm>
#include <limits>

#include "kitlo/records/PlayerData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IPlayerController.h"

namespace Qel::Quarvo {

PlayerManager::PlayerManager(IServiceLocator& container) : _container(container) {
  _subscriptions.Add<&PlayerManager::OnInjectedGame>(_container.InjectedGame, this);
  _subscriptions.Add<&PlayerManager::OnEjectedGame>(_container.EjectedGame, this);
}

// Announces all players again, for services that were made after them.
void PlayerManager::OnInjectedGame() {
  // Goes by index and reads the size anew each time, so that a listener may add a player without
  // breaking the loop.
  for (size_t i = 0; i < _players.size(); ++i) OnPlayerAdded.Raise(*_players[i]);
}

// Empties the list without raising OnPlayerRemoved.
void PlayerManager::OnEjectedGame() {
  _players.clear();
  _localPlayer = nullptr;
}

INetworkPlayer* PlayerManager::GetPlayer(std::string_view playerId) const {
  if (playerId.empty()) return nullptr;
  auto found = std::ranges::find(_players, playerId, [](const INetworkPlayer* player) { return player->PlayerId(); });
  return found == _players.end() ? nullptr : *found;
}

INetworkPlayer* PlayerManager::GetNearest(DimensionType dimension, Vector3i place) const {
  INetworkPlayer* nearest = nullptr;
  float least = std::numeric_limits<float>::max();
  for (INetworkPlayer* player : _players) {
    if (player->PlayerData().DimensionType != dimension) continue;
    const float distance = Vector3i::Distance(player->CurrentPosWorld(), place);
    // The first player of the dimension is taken at whatever distance. On a tie the earlier one
    // stays: of distances 5, 3 and 3 the second wins.
    if (nearest && distance >= least) continue;
    nearest = player;
    least = distance;
  }
  return nearest;
}

bool PlayerManager::IsAnyWithin(DimensionType dimension, Vector3i place, float distance) const {
  const INetworkPlayer* nearest = GetNearest(dimension, place);
  // The limit itself is outside: a player at exactly 8 is not within 8.
  return nearest && Vector3i::Distance(nearest->CurrentPosWorld(), place) < distance;
}

void PlayerManager::AddLocalPlayer(IPlayerController& player) {
  // Set before the announcement, so that listeners already find the local player.
  _localPlayer = &player;
  AddPlayer(player);
}

// A known id is not listed twice but is announced all the same, so listeners must bear repetition.
void PlayerManager::AddPlayer(INetworkPlayer& player) {
  if (std::ranges::none_of(_players, [&](const auto* known) { return known->PlayerId() == player.PlayerId(); }))
    _players.push_back(&player);
  OnPlayerAdded.Raise(player);
}

void PlayerManager::RemovePlayer(INetworkPlayer& player) {
  // Compares addresses, not ids. Listeners are told after the removal, and only if the player was
  // listed.
  if (std::erase(_players, &player) > 0) OnPlayerRemoved.Raise(player);
}

void PlayerManager::RemovePlayer(std::string_view playerId) {
  if (INetworkPlayer* player = GetPlayer(playerId)) RemovePlayer(*player);
}

}  // namespace Qel::Quarvo
