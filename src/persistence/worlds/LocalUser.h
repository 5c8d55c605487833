// Who the player at this device is: to his worlds, and to other players. Main thread.
//
// His id is that of his account, and before he has one, a short one made on this device. A world may still know him by
// an id that he had when he last played it. When the settings are lost, so is the short id: he then gets it back from
// the worlds that only he has played.
#pragma once

#include <string>

#include "core/signals/Subscriptions.h"
#include "shell/settings/PrefComponent.h"

namespace Qel::Quarvo {

class GameData;

class LocalUser {
 public:
  LocalUser();

  const std::string& Id() const { return _id; }
  const std::string& OfflineId() const { return _offlineId; }  // owner of his tamed creatures

  // Before he enters a world: makes the record of a former id that of the present one, unless it has one.
  void Adopt(GameData& game);

 private:
  void OnAccountChanged(const std::string& publicKey);
  void Remember(const std::string& id);

  std::string _id, _offlineId;
  StringPrefComponent _formerIds{"FormerUserIds", {}, PrefStorage::Protected};  // separated by spaces
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
