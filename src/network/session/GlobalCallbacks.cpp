#include "network/session/GlobalCallbacks.h"

#include "helpers/game/PlayerCodes.h"
#include "kitlo/records/PlayerData.h"
#include "network/chat/ChatManager.h"
#include "network/session/Peer2PeerManager.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

GlobalCallbacks::GlobalCallbacks(Peer2PeerManager& manager)
    : GameData(manager), Chunk(manager), World(manager), TileEntity(manager), Entity(manager), Manager(manager) {
  manager.Network().RegisterEventListener<ShowAdEvent>(this);
}

bool GlobalCallbacks::IsFromHost(const LumvexMessageEvent& evnt) const {
  return evnt.RaisedBy != 0 && evnt.RaisedBy == Manager.Network().HostId();
}

void GlobalCallbacks::OnEvent(ShowAdEvent& evnt) {
  if (evnt.Delay == 0 && IsFromHost(evnt))
    Manager.Container().AdvertisingController()->ShowWithTimeCheckInterstitial(true, {});
}

// --- The host

ServerCallbacks::ServerCallbacks(Peer2PeerManager& manager) : GlobalCallbacks(manager) {
  manager.Network().RegisterEventListeners<HandshakeEvent, RequestChunkEvent, WorldChangeEvent>(this);
  const IServiceLocator& container = manager.Container();
  Subscriptions.Add<&ServerCallbacks::SendSyncTime>(container.VantorEvents()->SyncTimeSent, this);
  Subscriptions.Add<&ServerCallbacks::SendUpdateGameSettings>(container.GameSettings()->PeerSettingsSent, this);
  if (container.AdvertisingController())
    Subscriptions.Add<&ServerCallbacks::SendShowAd>(container.AdvertisingController()->CommercialBreakComes, this);
  Chunk.KeepLand();
  World.Begin();
  TileEntity.Begin();
  Entity.Begin();
}

void ServerCallbacks::Connected(int64_t) { Manager.TryCreateOwnEntity(true); }

void ServerCallbacks::SendSyncTime(int64_t time) {
  if (!Manager.Network().IsConnected()) return;
  auto evnt = SyncTimeEvent::Create(GlobalTargets::AllClients, ReliabilityModes::Unreliable);
  evnt.Time = time;
  evnt.Send(Manager.Network());
}

void ServerCallbacks::SendUpdateGameSettings() {
  const IGameSettings& settings = *Manager.Container().GameSettings();
  auto evnt = GameSettingsChangeEvent::Create(GlobalTargets::AllClients, ReliabilityModes::Unreliable);
  evnt.AlwaysDay = settings.AlwaysDay();
  evnt.Difficulty = settings.Difficulty();
  evnt.Send(Manager.Network());
}

void ServerCallbacks::SendShowAd(int delayInSeconds) {
  auto evnt = ShowAdEvent::Create(GlobalTargets::Everyone, ReliabilityModes::ReliableOrdered);
  evnt.Delay = delayInSeconds;
  evnt.Send(Manager.Network());
  constexpr int LONGEST = 60;  // s that players are told of
  ChatManager* chat = Manager.Container().Network()->ChatManager();
  if (chat && delayInSeconds >= 0 && delayInSeconds <= LONGEST)
    chat->Announce(delayInSeconds == 0 ? "Ads started..." : "Ads in " + std::to_string(delayInSeconds) + " seconds");
}

// Whoever is new here gets a record of his own, and comes in where everybody did.
void ServerCallbacks::OnEvent(HandshakeEvent& evnt) {
  if (CodePlayerId(evnt.UserId) != evnt.RaisedBy || evnt.UserId == Manager.UserId())
    throw KitloCore::RecordError("somebody else's greeting");
  Quarvo::GameData& game = *Manager.Container().GameData();
  bool isNew = false;
  const auto record = game.GetPlayerData(evnt.UserId, &isNew);
  if (isNew) record->SpawnPosition = record->RespawnPosition = game.WorldData.WorldSpawnPosition;
  Manager.CreateClientPlayer(evnt.UserId)->Performance = evnt.Performance;
  GameData.Send(evnt.RaisedBy, evnt.UserId);
}

// --- A guest

ClientCallbacks::ClientCallbacks(Peer2PeerManager& manager) : GlobalCallbacks(manager) {
  manager.Network()
      .RegisterEventListeners<GameDataEvent, ResponseChunkEvent, ChunkDataEvent, WorldChangeEvent, SyncTimeEvent,
                              GameSettingsChangeEvent>(this);
}

void ClientCallbacks::Connected(int64_t) {
  auto evnt = HandshakeEvent::Create(GlobalTargets::OnlyServer);
  evnt.UserId = Manager.UserId();
  evnt.Performance = Manager.Container().GameSettings()->GetPerformance();
  evnt.Send(Manager.Network());
}

void ClientCallbacks::OnInjectedGame() {
  Subscriptions.Add<&ClientCallbacks::OnTick>(Manager.Container().VantorEvents()->OnTick, this);
  World.Begin();
  TileEntity.Begin();
  Entity.Begin();
}

void ClientCallbacks::OnEvent(GameDataEvent& evnt) {
  if (IsFromHost(evnt)) GameData.OnEvent(evnt);
}

void ClientCallbacks::OnEvent(ChunkDataEvent& evnt) {
  if (IsFromHost(evnt) && Manager.Container().GameInjected()) Chunk.SaveChunk(evnt.Data);
}

void ClientCallbacks::OnEvent(SyncTimeEvent& evnt) {
  IVantorEvents* clock = Manager.Container().VantorEvents();
  if (clock && IsFromHost(evnt)) clock->SetServerTime(evnt.Time);
}

void ClientCallbacks::OnEvent(GameSettingsChangeEvent& evnt) {
  if (!IsFromHost(evnt)) return;
  IGameSettings& settings = *Manager.Container().GameSettings();
  settings.SetAlwaysDay(evnt.AlwaysDay);
  settings.SetDifficulty(evnt.Difficulty);
}

void ClientCallbacks::OnTick(int64_t tick) {
  if (tick % TICKS_BETWEEN_SAVES == 0) SavePlayer();
}

void ClientCallbacks::SavePlayer() {
  IPlayerController* player = Manager.LocalPlayer();
  NetworkPlayerProxy* proxy = Manager.GetPlayer(Manager.UserId());
  if (!player || !proxy) return;
  player->SavePlayer();
  proxy->Entity.UpdateStatePlayerData(player->PlayerData());
}

}  // namespace Qel::Quarvo
