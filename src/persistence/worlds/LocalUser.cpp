#include "persistence/worlds/LocalUser.h"

#include <algorithm>
#include <ranges>

#include "core/RandomManager.h"
#include "engine/base/Words.h"
#include "helpers/game/PlayerCodes.h"
#include "kitlo/records/PlayerData.h"
#include "persistence/worlds/DataCache.h"
#include "shell/GameData.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

namespace {

std::string MakeOfflineId() {
  std::string id;
  do {
    id.clear();
    while (id.size() < 6)
      id += Core::RandomManager::Next(0, 2) == 1 ? char(Core::RandomManager::Next('a', 'z' + 1))
                                                 : char(Core::RandomManager::Next('0', '9' + 1));
  } while (CodePlayerId(id) == 0);  // that number means nobody
  return id;
}

bool IsOfflineId(const std::string& id) {
  return id.size() == 6 &&
         std::ranges::all_of(id, [](char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9'); });
}

bool HasPlayer(const GameData& game, std::string_view id) {
  return std::ranges::any_of(game.GetPlayers(), [&](const auto& player) { return player->PlayerId == id; });
}

// Whether the player made this world himself.
bool IsOwnWorld(const GameData& game) {
  return !game.IsPeer2PeerClient && !game.WorldData.SharedInfo.IsDownloaded &&
         game.WorldData.MultiplayerType == KitloCore::MultiplayerType::None;
}

}  // namespace

LocalUser::LocalUser() {
  StringPrefComponent& stored = PrefsManager::I().PlayerOfflineId;
  if (stored.Get().empty()) stored.Set(MakeOfflineId());
  _offlineId = stored.Get();
  OnAccountChanged(PrefsManager::I().PublicKey.Get());
  _subscriptions.Add<&LocalUser::OnAccountChanged>(PrefsManager::I().PublicKey.ValueChanged, this);
}

void LocalUser::OnAccountChanged(const std::string& publicKey) {
  _id = publicKey.empty() ? _offlineId : publicKey;
  GameData::LocalPlayerId = _id;
  if (!publicKey.empty()) Remember(publicKey);
}

void LocalUser::Remember(const std::string& id) {
  const std::string known = " " + _formerIds.Get() + " ";
  if (known.find(" " + id + " ") == std::string::npos)
    _formerIds.Set(_formerIds.Get() + (_formerIds.Get().empty() ? "" : " ") + id);
}

std::string LocalUser::PresentId(const std::string& id, const GameData& world) const {
  if (id.empty() || id == _id) return id;
  const bool isFormer = (" " + _formerIds.Get() + " ").find(" " + id + " ") != std::string::npos;
  return isFormer && !HasPlayer(world, id) ? _offlineId : id;
}

void LocalUser::Adopt(GameData& game, DataCache* worlds) {
  const GameData::PlayerList players = game.GetPlayers();
  if (HasPlayer(game, _id)) return;
  const std::string former = _formerIds.Get() + " " + _offlineId;
  for (std::string_view id : Engine::Words(former))
    if (HasPlayer(game, id)) return game.UpdatePlayerId(id, _id);
  if (players.size() != 1 || !IsOfflineId(players.front()->PlayerId) || !IsOwnWorld(game)) return;
  const std::string id = players.front()->PlayerId;
  const auto knowsHim = [this](const GameData& world) { return HasPlayer(world, _id) || HasPlayer(world, _offlineId); };
  if (worlds && !worlds->GetGameDatas(knowsHim).empty()) {
    Remember(id);
  } else {
    Remember(_offlineId);  // shared worlds still know the player by this id
    _offlineId = id;
    PrefsManager::I().PlayerOfflineId.Set(_offlineId);
    OnAccountChanged(PrefsManager::I().PublicKey.Get());
  }
  game.UpdatePlayerId(id, _id);
}

}  // namespace Qel::Quarvo
