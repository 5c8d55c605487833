/*
 * Hands a shared world from the host to a guest who joins. The sending side packs a copy of the
 * game data, the furniture models and the difficulty into one event for one connection. The
 * receiving side unpacks the world first, then stores the furniture under the guest's local world
 * id, and only then enters the world. A record that is refused throws before the world is entered.
 */
#include "network/session/GameDataEventController.h"

#include <algorithm>
#include <utility>

#include "core/DebugQel.h"
#include "furniture/FurnitureInfo.h"
#include "furniture/FurnitureSerializer.h"
#include "helpers/io/GZipHelper.h"
#include "network/session/Peer2PeerGameCreator.h"
#include "network/session/Peer2PeerManager.h"
#include "persistence/records/WorldSerializer.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IFurnitureManager.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

void GameDataEventController::Send(int64_t connectionId, const std::string& playerId) {
  Core::DebugQel::Log("GameDataEventController.Send", Core::DebugQel::LogCategory::Multiplayer);
  auto evnt = GameDataEvent::Create(connectionId);
  evnt.Data = GetBinaryGameData(playerId);
  evnt.FurnitureInfo = GetFurnitureInfo();
  evnt.Difficulty = _manager.Container().GameSettings()->Difficulty();
  evnt.Send(_manager.Network());
}

std::vector<uint8_t> GameDataEventController::GetBinaryGameData(const std::string& playerId) const {
  const IServiceLocator& container = _manager.Container();
  // The current time is put into this copy just before it is packed, because the clock is read
  // from the events service.
  GameData copy = container.GameData()->CopyFor(playerId);
  copy.WorldData.Time = container.VantorEvents()->Time();
  return WorldSerializer::Serialize(copy);
}

// The models of the world's furniture, without pictures, which would take a slow connection a minute.
std::vector<uint8_t> GameDataEventController::GetFurnitureInfo() const {
  const IFurnitureManager* furniture = _manager.Container().FurnitureManager();
  // Empty bytes mean no furniture: SetFurniture then returns before it unpacks or writes.
  if (!furniture || furniture->FurnitureItems().empty()) return {};
  ByteWriter models;
  for (const auto& item : furniture->FurnitureItems())
    if (const FurnitureInfo* info = furniture->GetFurnitureInfo(*item)) {
      // The id goes ahead of its model, as one byte, because SetFurniture reads it first and
      // assigns it after Deserialize.
      models(uint8_t(info->Id));
      info->Serialize(models);
    }
  const std::vector<uint8_t> bytes = models.Take();
  const auto packed = GZipHelper::Compress(std::as_bytes(std::span(bytes)));
  const auto* first = reinterpret_cast<const uint8_t*>(packed.data());
  return {first, first + packed.size()};
}

// Writes the furniture into the folder in which the world looks for it. Nothing else of a guest's world is on disk.
void GameDataEventController::SetFurniture(int worldId, std::span<const uint8_t> packed) {
  // 64 << 20 is 67,108,864 bytes, the limit given to Decompress for the unpacked models.
  constexpr size_t MOST_BYTES = 64 << 20;
  if (packed.empty()) return;
  const auto bytes = GZipHelper::Decompress(std::as_bytes(packed), MOST_BYTES);
  ByteReader in({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
  FurnitureSerializer files(PathHelper::GetFurnitureSavePath(worldId));
  std::vector<uint8_t> ids;
  // No count is sent, so id and model pairs are read until the bytes run out.
  while (in.Position() < bytes.size()) {
    const auto id = in.Read<uint8_t>();
    FurnitureInfo info;
    info.Deserialize(in);
    info.Id = id;
    // Checked before saving, so a repeated id can't replace the model just written; the throw also
    // skips SaveIds.
    if (std::ranges::count(ids, id)) throw KitloCore::RecordError("a model of furniture twice");
    files.SaveInfo(info);
    ids.push_back(id);
  }
  files.SaveIds(ids);
}

void GameDataEventController::OnEvent(const GameDataEvent& evnt) {
  Core::DebugQel::Log("GameDataEventController.OnEvent", Core::DebugQel::LogCategory::Multiplayer);
  if (!_manager.IsJoining()) return;  // a second record of the world is ignored
  const std::shared_ptr<GameData> game = DeserializeGameData(evnt.Data);
  SetFurniture(game->WorldData.WorldId, evnt.FurnitureInfo);
  _manager.Enter(game, evnt.Difficulty);
}

std::shared_ptr<GameData> GameDataEventController::DeserializeGameData(std::span<const uint8_t> data) const {
  std::shared_ptr<GameData> game = Peer2PeerGameCreator::CreateMockGameData(_manager.UserId());
  // Keep the local id now, since Deserialize fills the same object with the host's values.
  const int id = game->WorldData.WorldId;
  WorldSerializer::Deserialize(data, *game);
  if (!game->IsCreative() || game->WorldData.MultiplayerType != MultiplayerType::None)
    throw KitloCore::RecordError("a world that cannot be shared");
  // If the host's id is 7 and the local one 3, HostsWorldId becomes 7 and WorldId returns to 3,
  // which picks the furniture folder.
  game->HostsWorldId = std::exchange(game->WorldData.WorldId, id);
  game->WorldData.IsNew = false;
  game->WorldData.SharedInfo = {};  // a guest does not learn where the host got the world from
  game->IsPeer2PeerClient = true;
  game->IsPeer2PeerServer = game->IsPeer2PeerEnabled = false;
  // The room's id only fills a gap; an id that came with the record is kept.
  if (game->Peer2PeerId.empty()) game->Peer2PeerId = _manager.RoomId();
  return game;
}

}  // namespace Qel::Quarvo
