#include "network/session/GameDataEventController.h"

#include "network/session/Peer2PeerGameCreator.h"
#include "network/session/Peer2PeerManager.h"
#include "persistence/records/WorldSerializer.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

void GameDataEventController::Send(int64_t connectionId, const std::string& playerId) {
  const IServiceLocator& container = _manager.Container();
  GameData copy = container.GameData()->CopyFor(playerId);
  copy.WorldData.Time = container.VantorEvents()->Time();
  auto evnt = GameDataEvent::Create(connectionId);
  evnt.Data = WorldSerializer::Serialize(copy);
  evnt.Difficulty = container.GameSettings()->Difficulty();
  evnt.Send(_manager.Network());
}

void GameDataEventController::OnEvent(const GameDataEvent& evnt) {
  if (!_manager.IsJoining()) return;  // once
  const std::shared_ptr<GameData> game = Peer2PeerGameCreator::CreateMockGameData(_manager.UserId());
  const int id = game->WorldData.WorldId;
  WorldSerializer::Deserialize(evnt.Data, *game);
  if (!game->IsCreative() || game->WorldData.MultiplayerType != MultiplayerType::None)
    throw KitloCore::RecordError("a world that cannot be shared");
  game->WorldData.WorldId = id;
  game->WorldData.IsNew = false;
  game->WorldData.SharedInfo = {};  // where the host has it from is his business
  game->IsPeer2PeerClient = true;
  game->IsPeer2PeerServer = game->IsPeer2PeerEnabled = false;
  if (game->Peer2PeerId.empty()) game->Peer2PeerId = _manager.RoomId();
  _manager.Enter(game, evnt.Difficulty);
}

}  // namespace Qel::Quarvo
