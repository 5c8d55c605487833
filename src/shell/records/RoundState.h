// A round as this device knows it, for screens that open while it runs. It is up to date when an event tells of a
// change. Main thread.
#pragma once

#include <map>
#include <vector>

#include "shell/records/SpectatorData.h"

namespace Qel::Quarvo {

struct RoundState {
  KitloCore::WorldState State = KitloCore::WorldState::Pending;
  int64_t PlayerId = 0;                      // of the player at this device
  uint8_t RoomSize = 0, TeamsCount = 0;      // 0: the server has not told them yet
  std::map<int64_t, SpectatorData> Members;  // who is still in the game, this device's player too
  float Health = 20, MaxHealth = 20;
  int Armor = 0, MaxArmor = 20;
  int Oxygen = 20, MaxOxygen = 20;
  std::vector<PlayerResultData> Results;  // of a round that has ended, in the order of places
};

}  // namespace Qel::Quarvo
