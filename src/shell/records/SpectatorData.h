// Another player of a visited world or a round, as screens and chat know him.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "kitlo/messages/MinigameRecords.h"

namespace Qel::Quarvo {

struct SpectatorData {
  std::string NickName;
  uint8_t Gender = 0;  // 1: boy
  uint8_t Skin = 0;
  std::optional<MinigameItem> Helmet, Chestplate, Leggings, Boots, ItemInHand;
  KitloCore::Team Team = KitloCore::Team::None;
  bool Active = false;    // his looks are known
  bool IsPlayer = false;  // this device's own player, in the lists that hold him, too
};

}  // namespace Qel::Quarvo
