// Makes the world in which a guest visits another player's game. It is never saved.
#pragma once

#include <memory>
#include <string>

namespace Qel::Quarvo {

class GameData;

namespace Peer2PeerGameCreator {

// The id is below -1, which no saved world has, and no folder has it. The other values are replaced with the host's.
std::shared_ptr<GameData> CreateMockGameData(const std::string& playerId);

// Deletes files that such worlds have left. Only for the menu.
void RemoveCopies();

}  // namespace Peer2PeerGameCreator
}  // namespace Qel::Quarvo
