#include "network/session/GlobalCallbacks.h"

#include <cmath>

#include "core/DebugQel.h"
#include "input/body/PlayerMob.h"
#include "network/session/Peer2PeerManager.h"
#include "shell/EventManager.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IPlayerController.h"
#include "shell/settings/IGameSettings.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/records/DataMapper.h"

namespace Qel::Quarvo {

using Core::DebugQel::LogCategory;

GlobalCallbacks::GlobalCallbacks(Peer2PeerManager& manager)
    : Handshake(manager),
      GameData(manager),
      Chunk(manager),
      World(manager),
      SyncTime(manager),
      ShowAd(manager),
      GameSettings(manager),
      TileEventController(manager),
      TileEntity(manager),
      Entity(manager),
      Manager(manager) {
  manager.Network().RegisterEventListeners<HitPlayerEvent, ShowAdEvent, WorldChangeEvent>(this);
}

void GlobalCallbacks::ListenToWorld() {
  Chunk.Begin();
  World.Begin();
  TileEntity.Begin();
  Entity.Begin();
  Subscriptions.Add<&HandshakeEventController::StepAside>(Manager.Container().EventManager()->PlayerArrived,
                                                          &Handshake);
}

// --- The connection. The link and Peer2PeerManager::OnLost warn of what went wrong, once for each attempt.

void GlobalCallbacks::ConnectAttempt(const std::string& endpoint) {
  Core::DebugQel::Log("ConnectAttempt " + endpoint, LogCategory::Multiplayer);
}

void GlobalCallbacks::ConnectFailed(const std::string& endpoint) {
  Core::DebugQel::Log("ConnectFailed " + endpoint, LogCategory::Multiplayer);
  ConnectionFailed();
}

void GlobalCallbacks::ConnectRefused(const std::string& endpoint) {
  Core::DebugQel::Log("ConnectRefused " + endpoint, LogCategory::Multiplayer);
  ConnectionFailed();
}

// --- Received events

bool GlobalCallbacks::IsFromHost(const LumvexMessageEvent& evnt) const {
  return evnt.RaisedBy != 0 && evnt.RaisedBy == Manager.Network().HostId();
}

void GlobalCallbacks::OnEvent(ShowAdEvent& evnt) {
  if (IsFromHost(evnt)) ShowAd.OnEvent(evnt);
}

// Hurts or pushes the player at this device. Only the host may do this, who also decides about explosions.
void GlobalCallbacks::OnEvent(HitPlayerEvent& evnt) {
  constexpr float HARDEST = 1000, FARTHEST = 100;  // damage in points; length of the push
  IPlayerController* player = Manager.Container().GameInjected() ? Manager.LocalPlayer() : nullptr;
  const Engine::Vec3 direction = DataMapper::Convert(evnt.Direction);
  const bool isSound = IsFromHost(evnt) && evnt.Damage >= 0 && evnt.Damage <= HARDEST &&
                       Engine::SquaredLength(direction) <= FARTHEST * FARTHEST;
  if (isSound && player && player->PlayerMob())
    player->PlayerMob()->ProduceImpact(evnt.Damage, direction, nullptr, evnt.DamageType, nullptr);
}

// --- ServerCallbacks

ServerCallbacks::ServerCallbacks(Peer2PeerManager& manager) : GlobalCallbacks(manager) {
  manager.Network().RegisterEventListeners<HandshakeEvent, RequestChunkEvent>(this);
  const IServiceLocator& container = manager.Container();
  Subscriptions.Add<&ServerCallbacks::SendSyncTime>(container.VantorEvents()->SyncTimeSent, this);
  Subscriptions.Add<&ServerCallbacks::SendUpdateGameSettings>(container.GameSettings()->PeerSettingsSent, this);
  if (container.AdvertisingController())
    Subscriptions.Add<&ServerCallbacks::SendShowAd>(container.AdvertisingController()->CommercialBreakComes, this);
  Chunk.KeepLand();
  ListenToWorld();
}

void ServerCallbacks::Connected(int64_t) {
  Manager.CreateEntity(true);
  Manager.Opened.Raise();
}

void ServerCallbacks::ConnectionFailed() { Core::DebugQel::Log("ConnectionFailed", LogCategory::Multiplayer); }

// --- ClientCallbacks

ClientCallbacks::ClientCallbacks(Peer2PeerManager& manager) : GlobalCallbacks(manager) {
  manager.Network()
      .RegisterEventListeners<GameDataEvent, ResponseChunkEvent, ChunkDataEvent, SyncTimeEvent,
                              GameSettingsChangeEvent>(this);
}

void ClientCallbacks::ConnectionFailed() {
  Core::DebugQel::Log("ConnectionFailed", LogCategory::Multiplayer);
  Manager.OnGameLost();
}

void ClientCallbacks::OnInjectedGame() {
  const IServiceLocator& container = Manager.Container();
  Subscriptions.Add<&ClientCallbacks::OnTick>(container.VantorEvents()->OnTick, this);
  Subscriptions.Add<&ClientCallbacks::OnOperationDone>(container.TileEntityManager()->OperationDone, this);
  if (IPlayerController* player = Manager.LocalPlayer()) {
    Subscriptions.Add<&ClientCallbacks::OnBackpackChanged>(player->Backpack()->ItemAdded, this);
    Subscriptions.Add<&ClientCallbacks::OnBackpackChanged>(player->Backpack()->ItemRemoved, this);
  }
  // Before the other listeners, because the first one runs last: his state follows the blocks that he has changed.
  Subscriptions.Add<&ClientCallbacks::OnLateUpdate>(container.VantorEvents()->OnLateUpdate, this);
  ListenToWorld();
}

void ClientCallbacks::OnEvent(GameDataEvent& evnt) {
  if (!IsFromHost(evnt)) return;
  try {
    GameData.OnEvent(evnt);
  } catch (...) {
    Manager.OnGameLost();  // the record was invalid, and the host sends no other
    throw;
  }
}

void ClientCallbacks::OnEvent(ChunkDataEvent& evnt) {
  if (IsFromHost(evnt) && Manager.Container().GameInjected()) Chunk.SaveChunk(evnt.Data);
}

void ClientCallbacks::OnEvent(SyncTimeEvent& evnt) {
  if (IsFromHost(evnt)) SyncTime.OnEvent(evnt);
}

void ClientCallbacks::OnEvent(GameSettingsChangeEvent& evnt) {
  if (IsFromHost(evnt)) GameSettings.OnEvent(evnt);
}

// Sends the guest's data to be saved, right behind what he took from a chest or put into one: the host waits for it.
// Not while items lie in an open anvil or enchanting table, because they would be missing if his program ended then.
void ClientCallbacks::OnLateUpdate() {
  if (_isToSave && !Manager.Container().World()->HasFilledSlots()) {
    _isToSave = false;
    SavePlayer();
  }
  if (Manager.Network().HoldsStates()) Manager.Network().SendStates();
}

void ClientCallbacks::SavePlayer() {
  IPlayerController* player = Manager.LocalPlayer();
  NetworkPlayerProxy* proxy = Manager.GetPlayer(Manager.UserId());
  if (!player || !proxy) return;
  Manager.Network().HoldStates();
  player->SavePlayer();
  proxy->Entity.UpdateStatePlayerData(player->PlayerData());
}

}  // namespace Qel::Quarvo
