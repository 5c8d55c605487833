// The world that a guest's game holds while he visits another one's. Nothing of it is ever saved.
#pragma once

#include <memory>
#include <string>

namespace Qel::Quarvo {

class GameData;

namespace Peer2PeerGameCreator {

// Its id is below -1, as that of no world of one's own, and no folder has it. The host's record replaces all the rest.
std::shared_ptr<GameData> CreateMockGameData(const std::string& playerId);

// In the menu: what is left of such worlds on disk.
void RemoveCopies();

}  // namespace Peer2PeerGameCreator
}  // namespace Qel::Quarvo
