// Shares the present world with friends, or joins the world of another player. Lives as long as the program; a shared
// game lasts from StartServer or StartClient to Stop. Main thread.
//
//   manager.SetShared(true);        // friends can find and join this world
//   manager.Join(world);            // in the menu: a world that LanWorldsController has found
//   manager.Join("192.168.0.7");    // the host's address, or his invitation
//
// The host decides everything that concerns the whole world; see GameRules.
#pragma once

#include <functional>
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
class EntityCallbacks;
class GameData;
class GlobalCallbacks;
class IPlayerController;
class IServiceLocator;
class ReconnectTaskBase;
class ServerCallbacks;
class TileEntityCallbacks;
struct LanWorldData;

class Peer2PeerManager {
 public:
  using DevicePerformance = KitloCore::DevicePerformance;
  using Proxies = std::vector<std::shared_ptr<NetworkPlayerProxy>>;

  explicit Peer2PeerManager(IServiceLocator& container);
  ~Peer2PeerManager();
  Peer2PeerManager(const Peer2PeerManager&) = delete;

  // --- Starting and ending. While a shared game runs, another start does nothing.
  void SetShared(bool isShared);   // shares the present world, or ends that
  bool MayShare() const;           // only a creative world of this device, from its upper dimension
  std::string Invitation() const;  // text with which friends can join; empty: they cannot
  // Both forms of Join show an advert first, where there are any.
  void Join(const LanWorldData& world);
  // False if the text is neither an address nor, if friends meet on a relay, an invitation. Tells whoever has got one,
  // and plays without a relay, how to start the game.
  bool Join(std::string_view text);

  void StartServer(bool remote);
  void StartClient(const std::string& roomId, bool remote);  // std::invalid_argument if `roomId` is invalid
  void Stop();
  void OnGameLost();       // brings a guest back to the menu, and leaves a host alone in his world
  void Reconnect();        // for two minutes: a host opens his room again, and a guest in his menu joins it again
  void ForceDisconnect();  // the guest does not want to wait for that
  void TellOfLoss();       // in the menu, until the guest has read it
  // Makes the objects that hear the events of a shared game, in the present role, and removes them.
  void RecreateCallbacks();
  void DestroyCallbacks();

  // True after the game was started from an invitation link. The game does not use this value.
  void SetPeer2PeerGame(bool enable) { _isPeer2PeerGameEnabled = enable; }
  bool IsPeer2PeerGameEnabled() const { return _isPeer2PeerGameEnabled; }

  bool IsJoining() const { return _isJoining; }  // a guest waits for the record of the world
  // Whether it was only the line that this guest has lost: the host has not gone, and the relay has not sent him away.
  bool MayComeBack() const { return _mayComeBack; }
  void Enter(std::shared_ptr<GameData> game, KitloCore::LevelDifficulty difficulty);  // with the received record

  Engine::Event<> Peer2PeerStarted, Peer2PeerStoped;
  Engine::Event<> Opened;  // friends can join from now on
  bool IsRunning() const { return _isRunning; }
  bool IsHost() const { return _isRunning && _isHost; }
  bool IsGuest() const { return _isRunning && !_isHost; }
  bool IsRemote() const { return _isRemote; }  // the relay is not in a player's game
  const std::string& RoomId() const { return _roomId; }

  // --- Events of this device. Null in the other role, while no game is shared, and between two attempts to reconnect.
  ServerCallbacks* ServerRpc() const { return _serverRpc.get(); }
  ClientCallbacks* ClientRpc() const { return _clientRpc.get(); }
  GlobalCallbacks* Rpc() const;  // the one that is not null
  TileEntityCallbacks* TileEntityRpc() const;
  EntityCallbacks* EntityRpc() const;
  Peer2PeerHelper& Helper() { return _helper; }
  TesselNetwork& Network();

  // --- Players. Proxies are shared, because the objects of a player come and go at different times.
  std::shared_ptr<NetworkPlayerProxy> CreateServerPlayer();
  std::shared_ptr<NetworkPlayerProxy> CreateClientPlayer(const std::string& playerId);
  std::shared_ptr<NetworkPlayerProxy> CreateDummyPlayer(const std::string& playerId);
  std::shared_ptr<NetworkPlayerProxy> FindPlayer(std::string_view playerId) const;
  NetworkPlayerProxy* GetPlayer(std::string_view playerId) const { return FindPlayer(playerId).get(); }
  const Proxies& GetPlayers() const { return _players; }
  void RemovePlayer(NetworkPlayerProxy& proxy);
  // Makes the body of another player as soon as bodies are loaded.
  void InitializeDummyPlayer(std::shared_ptr<NetworkPlayerProxy> proxy, const std::string& playerName, int gender,
                             int skin);
  bool CreateEntity(bool isWorldOwner);  // the body that others see of the player at this device

  DevicePerformance ClientsPerformance() const;  // that of the slowest device
  int MaxEntitiesToSpawn() const;
  void UpdateLimits();  // after a player has come, got his body or left

  IServiceLocator& Container() const { return _container; }
  IPlayerController* LocalPlayer() const;
  const std::string& UserId() const;

 private:
  static constexpr int LONGEST_SOLITUDE = 120;   // s that a host waits for guests
  static constexpr double LONGEST_JOINING = 30;  // s that a guest waits for the world

  DevicePerformance PerformanceOf(const NetworkPlayerProxy& proxy) const;
  bool MayStart() const { return !_isRunning && !_isStopping; }
  void AfterAdvert(std::function<void()> join);
  void Begin();
  // Calls `act` in the next frame, because events of a shared game must not end it within their call.
  void Later(void (Peer2PeerManager::*act)());
  void OnLost(LinkLoss loss);
  void OnPlayerLeft(int64_t userId);
  void OnIdTaken();
  void OnWorldBuilded();
  void RemoveNewcomer(NetworkPlayerProxy* proxy);
  void EndLostGame();
  bool IsComingBack() const;  // a guest who has lost his line joins again and again
  void OnInjectedGame();
  std::shared_ptr<NetworkPlayerProxy> CreatePlayer(const std::string& playerId, INetworkPlayer* player);
  void CheckInitialization() const;
  void AwaitBodies();
  void EnableDummyInitialization() { _isDummyInitializationEnabled = true; }  // bodies are loaded
  Engine::Routine PostponeInitializeDummyPlayerRoutine(std::weak_ptr<NetworkPlayerProxy> proxy, std::string playerName,
                                                       int gender, int skin);
  bool Cancel();
  void EndJoining(bool isDone);
  Engine::Routine WaitForWorld();
  Engine::Routine StopLumvexWithoutActivityRoutine();
  void OnInjectedMenu();

  IServiceLocator& _container;
  TesselNetwork* _network = nullptr;  // null before the first shared game
  std::shared_ptr<ServerCallbacks> _serverRpc;
  std::shared_ptr<ClientCallbacks> _clientRpc;
  Proxies _players;
  std::string _roomId;
  bool _isRunning = false, _isStopping = false, _isHost = false, _isRemote = false, _isJoining = false;
  bool _isDummyInitializationEnabled = false;  // other players can get their bodies
  bool _isPeer2PeerGameEnabled = false;
  bool _isGameLost = false;   // EndLostGame comes in the next frame
  bool _hasLostGame = false;  // the player has not been told that he lost the game
  bool _mayComeBack = false;
  bool _hasNewName = false;  // drawn with a new id, and the player has not been told
  Peer2PeerHelper _helper{*this};
  std::unique_ptr<ReconnectTaskBase> _reconnecting;
  Engine::Hold _runInBackground;
  Engine::Life _life;
  Engine::Life _game{false};                        // for routines of one shared game
  Core::Subscriptions _subscriptions, _gameEvents;  // the latter during one shared game
};

}  // namespace Qel::Quarvo
