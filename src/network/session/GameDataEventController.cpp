#include "network/session/GameDataEventController.h"

#include <algorithm>

#include "content/transfer/OnWorker.h"
#include "core/DebugQel.h"
#include "engine/assets/Bitmap.h"
#include "engine/frame/Application.h"
#include "engine/platform/Files.h"
#include "furniture/FurnitureInfo.h"
#include "furniture/FurnitureSerializer.h"
#include "helpers/game/PlayerCodes.h"
#include "helpers/io/GZipHelper.h"
#include "items/Item.h"
#include "network/session/GlobalCallbacks.h"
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
  Engine::RunRef& icons = _sending[connectionId];
  icons.Stop();
  icons = Engine::Application::Current().Routines().Start(SendFurnitureIcons(connectionId), _life.Ref());
}

std::vector<uint8_t> GameDataEventController::GetBinaryGameData(const std::string& playerId) const {
  const IServiceLocator& container = _manager.Container();
  GameData copy = container.GameData()->CopyFor(playerId);
  copy.WorldData.Time = container.VantorEvents()->Time();
  return WorldSerializer::Serialize(copy);
}

std::vector<uint8_t> GameDataEventController::GetFurnitureInfo() const {
  const IFurnitureManager* furniture = _manager.Container().FurnitureManager();
  if (!furniture || furniture->FurnitureItems().empty()) return {};
  ByteWriter models;
  for (const auto& item : furniture->FurnitureItems())
    if (const FurnitureInfo* info = furniture->GetFurnitureInfo(*item)) {
      models(uint8_t(info->Id));
      info->Serialize(models);
    }
  const std::vector<uint8_t> bytes = models.Take();
  const auto packed = GZipHelper::Compress(std::as_bytes(std::span(bytes)));
  const auto* first = reinterpret_cast<const uint8_t*>(packed.data());
  return {first, first + packed.size()};
}

namespace {

std::vector<FurnitureIcon> GetFurnitureIcons(const std::map<uint8_t, PathHelper::Path>& files) {
  constexpr int SIZE = GameDataEventController::ICON_SIZE;
  std::vector<FurnitureIcon> icons;
  for (const auto& [id, file] : files) {
    const auto found = Engine::Files::Exists(file) ? Engine::Files::Read(file) : std::nullopt;
    const auto picture = found ? DecodeFurniturePicture(*found) : std::nullopt;
    if (!picture) continue;
    const std::vector<std::byte> png = picture->Resize(SIZE, SIZE).EncodePng(true);
    const auto* first = reinterpret_cast<const uint8_t*>(png.data());
    icons.push_back({id, {first, first + png.size()}});
  }
  return icons;
}

}  // namespace

// Sends the pictures one by one, while the guest waits for no land. All 256 weigh 2 MB: sent at once, they would keep a
// connection of 1 Mbit/s busy for twenty seconds, in which the guest gets no land and sees nobody move.
Engine::Routine GameDataEventController::SendFurnitureIcons(int64_t connectionId) {
  const std::string playerId = DecodePlayerId(connectionId);
  constexpr double SPEED = 60'000;  // bytes a second
  std::map<uint8_t, PathHelper::Path> files;
  if (const IFurnitureManager* furniture = _manager.Container().FurnitureManager())
    for (const auto& item : furniture->FurnitureItems()) files[item->DecorId] = furniture->GetIconPath(item->DecorId);
  const auto icons = std::make_shared<std::vector<FurnitureIcon>>();
  const Engine::Async<bool> read = RunOnWorker([icons, files] { *icons = GetFurnitureIcons(files); });
  co_await read;
  for (FurnitureIcon& icon : *icons) {
    co_await Engine::Until(
        [this, &playerId] { return !_manager.GetPlayer(playerId) || _manager.ServerRpc()->Chunk.HasLand(playerId); });
    if (!_manager.GetPlayer(playerId)) co_return;
    auto evnt = GameDataEvent::Create(connectionId);
    evnt.FurnitureIcons.push_back(std::move(icon));
    evnt.Send(_manager.Network());
    co_await Engine::RealSeconds(evnt.GetPayloadSize() / SPEED);
  }
}

// Writes the furniture into the folder in which the world looks for it. Nothing else of a guest's world is on disk.
void GameDataEventController::SetFurniture(int worldId, std::span<const uint8_t> packed) {
  constexpr size_t MOST_BYTES = 64 << 20;
  if (packed.empty()) return;
  const auto bytes = GZipHelper::Decompress(std::as_bytes(packed), MOST_BYTES);
  ByteReader in({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
  FurnitureSerializer files(PathHelper::GetFurnitureSavePath(worldId));
  std::vector<uint8_t> ids;
  while (in.Position() < bytes.size()) {
    const auto id = in.Read<uint8_t>();
    FurnitureInfo info;
    info.Deserialize(in);
    info.Id = id;
    if (std::ranges::count(ids, id)) throw KitloCore::RecordError("a model of furniture twice");
    files.SaveInfo(info);
    ids.push_back(id);
  }
  files.SaveIds(ids);
}

// Keeps the first picture of each model. Throws RecordError for one that is none.
void GameDataEventController::SetFurnitureIcons(std::span<const FurnitureIcon> icons) {
  if (!_manager.Container().GameInjected()) return;
  IFurnitureManager& furniture = *_manager.Container().FurnitureManager();
  for (const FurnitureIcon& icon : icons) {
    const auto item = std::ranges::find(furniture.FurnitureItems(), icon.Id, [](const auto& i) { return i->DecorId; });
    if (item == furniture.FurnitureItems().end() || Engine::Files::Exists(furniture.GetIconPath(icon.Id))) continue;
    const auto picture = DecodeFurniturePicture(std::as_bytes(std::span(icon.Png)));
    if (!picture || picture->Width() != ICON_SIZE || picture->Height() != ICON_SIZE)
      throw KitloCore::RecordError("a wrong picture of furniture");
    furniture.UpdateIcon(**item, *picture);
  }
}

void GameDataEventController::OnEvent(const GameDataEvent& evnt) {
  Core::DebugQel::Log("GameDataEventController.OnEvent", Core::DebugQel::LogCategory::Multiplayer);
  if (!evnt.FurnitureIcons.empty()) return SetFurnitureIcons(evnt.FurnitureIcons);
  if (!_manager.IsJoining()) return;  // only the first one counts
  const std::shared_ptr<GameData> game = DeserializeGameData(evnt.Data);
  SetFurniture(game->WorldData.WorldId, evnt.FurnitureInfo);
  _manager.Enter(game, evnt.Difficulty);
}

std::shared_ptr<GameData> GameDataEventController::DeserializeGameData(std::span<const uint8_t> data) const {
  std::shared_ptr<GameData> game = Peer2PeerGameCreator::CreateMockGameData(_manager.UserId());
  const int id = game->WorldData.WorldId;
  WorldSerializer::Deserialize(data, *game);
  if (!game->IsCreative() || game->WorldData.MultiplayerType != MultiplayerType::None)
    throw KitloCore::RecordError("a world that cannot be shared");
  game->WorldData.WorldId = id;
  game->WorldData.IsNew = false;
  game->WorldData.SharedInfo = {};  // a guest does not learn where the host got the world from
  game->IsPeer2PeerClient = true;
  game->IsPeer2PeerServer = game->IsPeer2PeerEnabled = false;
  if (game->Peer2PeerId.empty()) game->Peer2PeerId = _manager.RoomId();
  return game;
}

}  // namespace Qel::Quarvo
