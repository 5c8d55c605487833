#include "persistence/worlds/LocalUser.h"

#include <algorithm>
#include <ranges>

#include "core/RandomManager.h"
#include "engine/base/Words.h"
#include "helpers/game/PlayerCodes.h"
#include "kitlo/records/PlayerData.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IUserData.h"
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

// No player has such ids.
constexpr const char* ANOTHERS_ANIMAL = "?";
constexpr const char* WAITING = "?";  // stands before the owner's id in the record that he had as a guest

// Whether the player may have come here as a guest. Nobody does to a survival world; and a downloaded one begins with
// the records of those who made it.
bool HasGuests(const WorldData& world) {
  return (world.WasCreative || world.GameType == GameType::Creative) && !world.SharedInfo.IsDownloaded;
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

std::string LocalUser::OwnerOfAnimal(const std::string& saved, const GameData& world) const {
  if (saved.empty()) return saved;
  return world.IsPeer2PeerClient ? ANOTHERS_ANIMAL : _offlineId;
}

std::shared_ptr<PlayerData> LocalUser::FindRecord(const GameData& game) const {
  const GameData::PlayerList players = game.GetPlayers();
  // A guest may be somebody else who has kept the id that they once shared.
  const std::string ids = HasGuests(game.WorldData) ? _id : _id + " " + _offlineId + " " + _formerIds.Get();
  for (std::string_view id : Engine::Words(ids))
    if (const auto found = std::ranges::find(players, id, &PlayerData::PlayerId); found != players.end()) return *found;
  return nullptr;
}

void LocalUser::Adopt(GameData& game) const {
  const GameData::PlayerList players = game.GetPlayers();
  if (game.IsPeer2PeerClient || players.empty()) return;
  PlayerData& owner = *players.front();
  const std::string last = owner.PlayerId;
  const auto own = FindRecord(game);
  if (own && own != players.front()) {
    if (!HasGuests(game.WorldData)) {  // earlier versions gave everybody a record of his own
      own->PlayerId = _id;
      return std::swap(owner, *own);
    }
    own->PlayerId = WAITING + _id;
  }
  game.UpdateWorldOwner(_id);
  if (own != players.front()) game.UpdatePlayerId(WAITING + last, last);
}

bool LocalUser::BecomeSomebodyElse(IServiceLocator& container) {
  if (_id != _offlineId) return false;
  Remember(_offlineId);
  _offlineId = MakeOfflineId();
  PrefsManager::I().PlayerOfflineId.Set(_offlineId);
  OnAccountChanged({});
  PrefsManager::I().NickNameEntered.Set(false);
  PrefsManager::I().MultiplayerLaunchBeforeKey.Set(false);
  // A number, too, because there are few such names, and a whole school class may need one.
  container.UserData()->SetNickName(container.LocalizationController()->GetRandomNickName() + " " +
                                    std::to_string(Core::RandomManager::Next(2, 100)));
  return true;
}

}  // namespace Qel::Quarvo
