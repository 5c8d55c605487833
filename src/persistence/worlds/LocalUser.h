// Who the player at this device is: to his worlds, and to other players. Main thread.
//
// His id is that of his account, and before he has one, a short one made on this device. A world may still know him by
// an id that he had when he last played it. When the settings are lost, so is the short id: he then gets it back from
// the worlds that only he has played. While any of his worlds knows him he keeps his id, and those of such worlds,
// which come from another device of his, join the former ones.
#pragma once

#include <string>

#include "core/signals/Subscriptions.h"
#include "shell/settings/PrefComponent.h"

namespace Qel::Quarvo {

class DataCache;
class GameData;

class LocalUser {
 public:
  LocalUser();

  const std::string& Id() const { return _id; }
  const std::string& OfflineId() const { return _offlineId; }  // owner of his tamed creatures

  // The short id for one that he had before; any other id as it is. Tamed creatures may still bear a former one. Who
  // plays in the world under such an id is a friend from whom he once got a world.
  std::string PresentId(const std::string& id, const GameData& world) const;

  // Before he enters a world: makes the record of a former id that of the present one, unless it has one. `worlds`: all
  // that he has; null: none of them knows him.
  void Adopt(GameData& game, DataCache* worlds);

 private:
  void OnAccountChanged(const std::string& publicKey);
  void Remember(const std::string& id);

  std::string _id, _offlineId;
  StringPrefComponent _formerIds{"FormerUserIds", {}, PrefStorage::Protected};  // separated by spaces
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
