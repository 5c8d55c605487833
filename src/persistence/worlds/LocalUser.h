// Who the player at this device is: to his worlds, and to other players. Main thread.
//
// His id is that of his account, and before he has one, a short one made on this device. No device takes over the id of
// another, because two games with one id cannot play together. So a world belongs to whoever opens it on his own
// device: the owner's record, which is the first one, becomes his, with all tame animals. Brought back, it becomes that
// of its former owner again.
#pragma once

#include <string>

#include "core/signals/Subscriptions.h"
#include "shell/settings/PrefComponent.h"

namespace Qel::KitloCore {
struct PlayerData;
}

namespace Qel::Quarvo {

class GameData;
class IServiceLocator;

class LocalUser {
 public:
  LocalUser();

  const std::string& Id() const { return _id; }
  const std::string& OfflineId() const { return _offlineId; }  // owner of his tamed creatures

  // The owner of a tame animal in the loaded world, for the one with which it was saved: the player, unless he is a
  // guest there. Empty: it is wild.
  std::string OwnerOfAnimal(const std::string& saved, const GameData& world) const;

  // Before he enters a world: makes the owner's record his. What he had there as a guest waits under an id that nobody
  // has, until the world has another owner.
  void Adopt(GameData& game) const;

  // Another game has his id, as when its folder was copied: he gets a new one, and a new name, which he is asked for
  // before he next plays with others. False: he has an account, and keeps both.
  bool BecomeSomebodyElse(IServiceLocator& container);

 private:
  void OnAccountChanged(const std::string& publicKey);
  void Remember(const std::string& id);
  std::shared_ptr<KitloCore::PlayerData> FindRecord(const GameData& game) const;

  std::string _id, _offlineId;
  StringPrefComponent _formerIds{"FormerUserIds", {}, PrefStorage::Protected};  // separated by spaces
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
