// What other players may do in a world.
#pragma once

#include <functional>
#include <string>
#include <unordered_set>

#include "kitlo/enums/AccountTypes.h"

namespace Qel::Quarvo {

struct LegacyPlayer {
  std::string Name, PublicKey;
};

struct WorldDataAccess {
  LegacyPlayer Player;
  KitloCore::AccessMode AccessMode{};
};

struct WorldDataAccessPlayerComparer {  // compares by player: a set holds each player once
  bool operator()(const WorldDataAccess& a, const WorldDataAccess& b) const {
    return a.Player.PublicKey == b.Player.PublicKey;
  }
  size_t operator()(const WorldDataAccess& entry) const { return std::hash<std::string>()(entry.Player.PublicKey); }
};
using WorldDataAccesses =
    std::unordered_set<WorldDataAccess, WorldDataAccessPlayerComparer, WorldDataAccessPlayerComparer>;

}  // namespace Qel::Quarvo
