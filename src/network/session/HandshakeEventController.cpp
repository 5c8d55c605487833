#include "network/session/HandshakeEventController.h"

#include <algorithm>
#include <cstdlib>

#include "blocks/Block.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/game/PlayerCodes.h"
#include "kitlo/records/PlayerData.h"
#include "network/session/GameDataEventController.h"
#include "network/session/Peer2PeerManager.h"
#include "player/life/PlayerTeleportationController.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/INetworkPlayer.h"
#include "shell/settings/IGameSettings.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

void HandshakeEventController::Send() {
  auto evnt = HandshakeEvent::Create(GlobalTargets::OnlyServer);
  evnt.UserId = _manager.UserId();
  evnt.Performance = _manager.Container().GameSettings()->GetPerformance();
  evnt.Send(_manager.Network());
}

void HandshakeEventController::OnEvent(const HandshakeEvent& evnt, GameDataEventController& gameData) {
  // Compared as texts, because many stand for the same number ("b", "ba"): one guest would greet as many players.
  if (evnt.UserId != DecodePlayerId(evnt.RaisedBy) || evnt.UserId == _manager.UserId())
    throw KitloCore::RecordError("somebody else's greeting");
  const bool isNew = AddClientPlayer(evnt.UserId);
  const auto guest = _manager.CreateClientPlayer(evnt.UserId);
  guest->Performance = evnt.Performance;
  guest->IsRecordNew |= isNew;
  _manager.UpdateLimits();
  gameData.Send(evnt.RaisedBy, evnt.UserId);
}

// Makes a record for a new guest, who starts at the world's spawn point. One who was last in another dimension starts
// where he would come back after a death, because only the upper dimension is shared.
bool HandshakeEventController::AddClientPlayer(const std::string& playerId) {
  GameData& game = *_manager.Container().GameData();
  bool isNew = false;
  const auto record = game.GetPlayerData(playerId, &isNew);
  if (isNew) record->RespawnPosition = game.WorldData.WorldSpawnPosition;
  if (isNew || record->DimensionType != DimensionType::Upper) record->SpawnPosition = record->RespawnPosition;
  record->DimensionType = DimensionType::Upper;
  record->SpawnPosition = FreePlace(record->SpawnPosition, playerId);
  return isNew;
}

void HandshakeEventController::StepAside() {
  IClientPlayerController* player = LocalPlayer(_manager.Container());
  if (!player || player->PlayerData().DimensionType != DimensionType::Upper) return;
  const Vector3i place = player->CurrentPosWorld(), free = FreePlace(place, _manager.UserId());
  if (free != place) player->Teleportation()->TeleportTo(free, true);
}

// A place beside `wish` that is not taken by another player, or `wish` itself if there is none.
Vector3i HandshakeEventController::FreePlace(Vector3i wish, const std::string& playerId) const {
  constexpr int FARTHEST = 5, HIGHEST = 2;
  constexpr float APART = 1.9f;  // blocks
  GameData& game = *_manager.Container().GameData();
  const IWorld& world = *_manager.Container().World();
  const auto isTaken = [&](Vector3i place) {
    return std::ranges::any_of(_manager.GetPlayers(), [&](const auto& other) {
      if (other->PlayerId == playerId) return false;
      const Vector3i there = other->Player() ? other->Player()->CurrentPosWorld()
                                             : game.GetPlayerData(other->PlayerId)->SpawnPosition;  // still entering
      return Vector3i::Distance(there, place) < APART;
    });
  };
  const auto isWall = [&](Vector3i place) { return world.GetBlock(DimensionType::Upper, place).Block().IsCollider(); };
  if (!isTaken(wish)) return wish;
  for (int ring = 1; ring <= FARTHEST; ++ring)
    for (int height = 0; height <= HIGHEST; height = height > 0 ? -height : 1 - height)
      for (int x = -ring; x <= ring; ++x)
        for (int z = -ring; z <= ring; ++z) {
          const Vector3i place = wish + Vector3i(x, height, z);
          if (std::max(std::abs(x), std::abs(z)) == ring && isWall(place + Vector3i::Down) && !isWall(place) &&
              !isWall(place + Vector3i::Up) && !isTaken(place))
            return place;
        }
  return wish;
}

}  // namespace Qel::Quarvo
