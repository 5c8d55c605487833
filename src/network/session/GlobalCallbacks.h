// Receives and sends the events of a shared game on this device: ServerCallbacks for the host, ClientCallbacks for a
// guest. Peer2PeerManager makes them for each shared game. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"
#include "network/link/GlobalEventListener.h"
#include "network/session/GameDataEventController.h"
#include "network/session/HandshakeEventController.h"
#include "network/session/HostEventControllers.h"
#include "network/sync/ChunkEventController.h"
#include "network/sync/EntityCallbacks.h"
#include "network/sync/TileEntityCallbacks.h"
#include "network/sync/TileEventController.h"
#include "network/sync/WorldEventController.h"
#include "network/wire/LumvexListeners.h"

namespace Qel::Quarvo {

class Peer2PeerManager;

class GlobalCallbacks : public GlobalEventListener,
                        public IConnectionEventListener,
                        public ILumvexMessageListener<HitPlayerEvent>,
                        public ILumvexMessageListener<ShowAdEvent>,
                        public ILumvexMessageListener<WorldChangeEvent> {
 public:
  explicit GlobalCallbacks(Peer2PeerManager& manager);
  ~GlobalCallbacks() override = default;
  GlobalCallbacks(const GlobalCallbacks&) = delete;

  virtual void OnInjectedGame() {}  // the world was entered on this device
  void ConnectAttempt(const std::string& endpoint) override;
  void ConnectFailed(const std::string& endpoint) override;
  void ConnectRefused(const std::string& endpoint) override;

  HandshakeEventController Handshake;
  GameDataEventController GameData;
  ChunkEventController Chunk;
  WorldEventController World;
  SyncTimeEventController SyncTime;
  ShowAdEventController ShowAd;
  GameSettingsEventController GameSettings;
  Quarvo::TileEventController TileEventController;
  TileEntityCallbacks TileEntity;
  EntityCallbacks Entity;

 protected:
  bool IsFromHost(const LumvexMessageEvent& evnt) const;
  void OnEvent(HitPlayerEvent& evnt) override;
  void OnEvent(ShowAdEvent& evnt) override;
  void OnEvent(WorldChangeEvent& evnt) override { World.OnEvent(evnt); }
  void ListenToWorld();  // must be called after the world was entered

  Peer2PeerManager& Manager;
  Core::Subscriptions Subscriptions;
};

class ServerCallbacks final : public GlobalCallbacks,
                              public ILumvexMessageListener<HandshakeEvent>,
                              public ILumvexMessageListener<RequestChunkEvent> {
 public:
  explicit ServerCallbacks(Peer2PeerManager& manager);

  void Connected(int64_t connectionId) override;
  void SendSyncTime(int64_t time) { SyncTime.Send(time); }
  void SendUpdateGameSettings() { GameSettings.Send(); }
  void SendShowAd(int delayInSeconds) { ShowAd.Send(delayInSeconds); }
  void SendChunkReady() {}  // for a column that has got its light; guests ask for theirs, and need no message

 private:
  void ConnectionFailed() override;  // the host plays on; Peer2PeerManager tries again, or ends the shared game
  void OnEvent(HandshakeEvent& evnt) override {
    Handshake.OnEvent(evnt, GameData);
    Chunk.Expect(evnt.UserId);
  }
  void OnEvent(RequestChunkEvent& evnt) override { Chunk.OnEvent(evnt); }
};

class ClientCallbacks final : public GlobalCallbacks,
                              public ILumvexMessageListener<GameDataEvent>,
                              public ILumvexMessageListener<ResponseChunkEvent>,
                              public ILumvexMessageListener<ChunkDataEvent>,
                              public ILumvexMessageListener<SyncTimeEvent>,
                              public ILumvexMessageListener<GameSettingsChangeEvent> {
 public:
  explicit ClientCallbacks(Peer2PeerManager& manager);

  void Connected(int64_t) override { Handshake.Send(); }
  void OnInjectedGame() override;
  void SendChunkRequest(const Chunk2i& place) { Chunk.SendChunkRequest(place); }
  void SavePlayer();  // puts the guest's data into his state, so that the host saves it

 private:
  static constexpr int TICKS_BETWEEN_SAVES = 20;

  void ConnectionFailed() override;  // ends the shared game
  void OnEvent(GameDataEvent& evnt) override;
  void OnEvent(ResponseChunkEvent&) override {}  // ChunkDataEvent follows with the column
  void OnEvent(ChunkDataEvent& evnt) override;
  void OnEvent(SyncTimeEvent& evnt) override;
  void OnEvent(GameSettingsChangeEvent& evnt) override;
  void OnTick(int64_t tick) { _isToSave |= tick % TICKS_BETWEEN_SAVES == 0; }
  void OnLateUpdate();
  void OnOperationDone(const TileOperation&) { _isToSave = true; }
  void OnBackpackChanged(const std::shared_ptr<Item>&, int, bool) { _isToSave = true; }

  bool _isToSave = false;  // the guest has moved items in this frame, or a second is over
};

}  // namespace Qel::Quarvo
