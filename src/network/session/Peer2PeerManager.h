// A world that friends share: opens the one that is played here, or joins another one's; and ends both. It lives as
// long as the program; a shared game lasts from StartServer or StartClient to Stop. Main thread.
//
//   manager.SetShared(true);                 // friends find this world, and may come
//   manager.Join(world);                     // in the menu: one of LanWorldsController
//   manager.Join("192.168.0.7");             // or what the host has told: his address, or an invitation
//
// Who is host decides on everything that is one for all: see GameRules.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/frame/Hold.h"
#include "engine/frame/Life.h"
#include "engine/frame/RoutineRunner.h"
#include "kitlo/enums/DevicePerformance.h"
#include "kitlo/enums/WorldTypes.h"
#include "network/link/TesselNetwork.h"
#include "network/players/NetworkPlayerProxy.h"
#include "network/session/Peer2PeerHelper.h"

namespace Qel::Quarvo {

class ClientCallbacks;
class GameData;
class GlobalCallbacks;
class IPlayerController;
class IServiceLocator;
class ReconnectTaskBase;
class ServerCallbacks;
struct LanWorldData;

class Peer2PeerManager {
 public:
  using DevicePerformance = KitloCore::DevicePerformance;
  using Proxies = std::vector<std::shared_ptr<NetworkPlayerProxy>>;

  explicit Peer2PeerManager(IServiceLocator& container);
  ~Peer2PeerManager();
  Peer2PeerManager(const Peer2PeerManager&) = delete;

  // --- Beginning and end. While a shared game runs, a second start does nothing.
  void SetShared(bool isShared);   // the world that is played here
  bool MayShare() const;           // it is a creative one of this device, and its player is in the upper dimension
  std::string Invitation() const;  // what friends may type to come; empty while they cannot
  void Join(const LanWorldData& world);
  // False when the text is neither an address nor, where friends meet on a relay, an invitation.
  bool Join(std::string_view text);

  void StartServer(bool remote);
  void StartClient(const std::string& roomId, bool remote);  // std::invalid_argument when that is no room
  void Stop();
  void OnGameLost();       // soon a guest finds himself in the menu, a host alone in his world
  void Reconnect();        // tries for two minutes to get the line back
  void ForceDisconnect();  // a guest has had enough of that

  // A link has opened this game. Nobody asks for it yet.
  void SetPeer2PeerGame(bool enable) { _isPeer2PeerGameEnabled = enable; }
  bool IsPeer2PeerGameEnabled() const { return _isPeer2PeerGameEnabled; }

  bool IsJoining() const { return _isJoining; }  // a guest waits for the record of the world
  void Enter(std::shared_ptr<GameData> game, KitloCore::LevelDifficulty difficulty);  // he has it

  Engine::Event<> Peer2PeerStarted, Peer2PeerStoped;
  Engine::Event<> Opened;  // friends can come now
  bool IsRunning() const { return _isRunning; }
  bool IsHost() const { return _isRunning && _serverRpc; }
  bool IsGuest() const { return _isRunning && _clientRpc; }
  bool IsRemote() const { return _isRemote; }  // over a relay elsewhere
  const std::string& RoomId() const { return _roomId; }

  // --- Who speaks for this device. Null in the other role, and while nothing is shared.
  ServerCallbacks* ServerRpc() const { return _serverRpc.get(); }
  ClientCallbacks* ClientRpc() const { return _clientRpc.get(); }
  GlobalCallbacks* Rpc() const;  // whichever there is
  Peer2PeerHelper& Helper() { return _helper; }
  TesselNetwork& Network();

  // --- Who plays. Proxies are shared, since their players and objects come and go by themselves.
  std::shared_ptr<NetworkPlayerProxy> CreateServerPlayer();
  std::shared_ptr<NetworkPlayerProxy> CreateClientPlayer(const std::string& playerId);
  std::shared_ptr<NetworkPlayerProxy> CreateDummyPlayer(const std::string& playerId) {
    return CreateClientPlayer(playerId);
  }
  std::shared_ptr<NetworkPlayerProxy> FindPlayer(std::string_view playerId) const;
  NetworkPlayerProxy* GetPlayer(std::string_view playerId) const { return FindPlayer(playerId).get(); }
  const Proxies& GetPlayers() const { return _players; }
  void RemovePlayer(NetworkPlayerProxy& proxy);
  // A body for a player elsewhere, as soon as there are bodies in this world.
  void InitializeDummyPlayer(std::shared_ptr<NetworkPlayerProxy> proxy, const std::string& playerName, int gender,
                             int skin);
  bool TryCreateOwnEntity(bool isWorldOwner);  // of the player here, for the others

  DevicePerformance ClientsPerformance() const;  // of the slowest device in the game
  int MaxEntitiesToSpawn() const;
  void UpdateLimits();  // somebody has come or gone

  IServiceLocator& Container() const { return _container; }
  IPlayerController* LocalPlayer() const;
  const std::string& UserId() const;

 private:
  struct Newcomer {
    std::weak_ptr<NetworkPlayerProxy> Proxy;
    std::string Name;
    int Gender = 0, Skin = 0;
  };
  static constexpr int LONGEST_SOLITUDE = 120;   // s that a host waits for guests
  static constexpr double LONGEST_JOINING = 30;  // s

  bool MayStart() const { return !_isRunning && !_isStopping; }
  void Begin();
  void RecreateCallbacks(bool isHost);
  void DestroyCallbacks();
  // Whoever is called by a shared game must not end it inside the call.
  void Later(void (Peer2PeerManager::*act)());
  void OnLost(LinkLoss loss);
  void OnPlayerLeft(int64_t userId);
  void EndLostGame();
  void OnInjectedGame();
  void OnPrefabsLoaded();
  bool CancelJoining();
  void EndJoining(bool isDone);
  Engine::Routine WaitForWorld();
  Engine::Routine StopLumvexWithoutActivityRoutine();
  void OnInjectedMenu();

  IServiceLocator& _container;
  TesselNetwork* _network = nullptr;  // null: nobody has played with friends yet
  std::shared_ptr<ServerCallbacks> _serverRpc;
  std::shared_ptr<ClientCallbacks> _clientRpc;
  Proxies _players;
  std::vector<Newcomer> _newcomers;
  std::string _roomId;
  bool _isRunning = false, _isStopping = false, _isRemote = false, _isJoining = false;
  bool _isPeer2PeerGameEnabled = false;
  bool _hasLostGame = false;  // which the player has not read yet
  Peer2PeerHelper _helper{*this};
  std::unique_ptr<ReconnectTaskBase> _reconnecting;
  Engine::Hold _runInBackground;
  Engine::Life _life;
  Engine::Life _game{false};  // of the routines of one shared game
  Core::Subscriptions _subscriptions, _dummies;
};

}  // namespace Qel::Quarvo
