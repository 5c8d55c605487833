// The implementation of INetworkContainer. For worlds without other players it needs no subclass.
#pragma once

#include <memory>

#include "core/signals/Subscriptions.h"
#include "network/PlayerManager.h"
#include "network/link/lan/LanWorldsController.h"
#include "persistence/worlds/LocalUser.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/records/DeclaredRecords.h"

namespace Qel::Quarvo {

class ChatEventController;
class IServiceLocator;
class RelayLink;
class TesselNetwork;

class NetworkContainer final : public INetworkContainer {
 public:
  explicit NetworkContainer(IServiceLocator& container);
  ~NetworkContainer() override;

  IPlayerManager& PlayerManager() override { return _players; }
  const std::string& UserId() const override { return _user.Id(); }
  LocalUser* User() override { return &_user; }
  LanWorldsController* LanWorlds() override { return &_lanWorlds; }
  INetRoot* NetRoot() override { return _netRoot; }
  void SetNetRoot(INetRoot* root) override;
  bool IsRenderOff() const override;
  IMultiplayerMode* MultiplayerManager() override { return _mode; }
  void SetMultiplayerManager(IMultiplayerMode* mode) override;
  void RegisterMultiplayerComponents(MultiplayerType type, bool peer2peer) override;
  void RemoveMultiplayerComponents() override;
  Quarvo::Peer2PeerManager* Peer2PeerManager() override { return _peer2Peer.get(); }
  PregeneratedWorldsController* PregeneratedWorlds() override { return _maps.get(); }
  PregeneratedBlueprintsController* PregeneratedBlueprints() override;
  Quarvo::BenchmarkController* BenchmarkController() override;
  Quarvo::FurnitureBundleController* FurnitureBundleController() override;

  Quarvo::InfoPanelData* InfoPanelData() override { return &_infoPanelData; }

  void CreateWorld(GameData& gameData) override;
  Quarvo::ChatManager* ChatManager() override { return _chat.get(); }
  void StartChat() override;
  void EndChat() override;

  // The connection to the other players of a shared game, and the events and states that are sent over it. Both are
  // made when they are first needed, and do nothing until a game begins. The address of a relay elsewhere comes from
  // the settings.
  Quarvo::RelayLink& RelayLink();
  Quarvo::TesselNetwork& TesselNetwork();

 private:
  void InitializeAndStart();
  void Dispose() { _netRoot = nullptr; }  // when the program ends

  IServiceLocator& _container;
  LocalUser _user;
  INetRoot* _netRoot = nullptr;
  std::unique_ptr<IMultiplayerMode> _ownMode;
  IMultiplayerMode* _mode = nullptr;
  Quarvo::InfoPanelData _infoPanelData;
  Quarvo::PlayerManager _players;
  LanWorldsController _lanWorlds;
  std::unique_ptr<PregeneratedWorldsController> _maps;
  std::unique_ptr<Quarvo::RelayLink> _relayLink;
  std::unique_ptr<Quarvo::TesselNetwork> _tesselNetwork;
  Engine::Subscription _playerLeft;
  std::unique_ptr<Quarvo::Peer2PeerManager> _peer2Peer;  // destroyed before the connection that it uses
  std::unique_ptr<Quarvo::ChatManager> _chat;
  std::unique_ptr<Quarvo::BenchmarkController> _benchmark;
  std::unique_ptr<ChatEventController> _friendsChat;  // carries the chat of a shared game
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
