#include "network/NetworkContainer.h"

#include "content/rounds/MapsController.h"
#include "engine/frame/Application.h"
#include "network/chat/ChatEventController.h"
#include "network/chat/ChatManager.h"
#include "network/link/RelayLink.h"
#include "network/link/TesselNetwork.h"
#include "network/session/Peer2PeerManager.h"
#include "services/benchmark/BenchmarkRunner.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/ISaveManager.h"
#include "shell/settings/Developer.h"

namespace Qel::Quarvo {

NetworkContainer::NetworkContainer(IServiceLocator& container)
    : _container(container),
      _players(container),
      _lanWorlds(container),
      _maps(std::make_unique<MapsController>(container)) {
  _peer2Peer = std::make_unique<Quarvo::Peer2PeerManager>(container);
  _subscriptions.Add<&NetworkContainer::StartChat>(_peer2Peer->Peer2PeerStarted, this);
  _subscriptions.Add<&NetworkContainer::EndChat>(_peer2Peer->Peer2PeerStoped, this);
  _subscriptions.Add<&NetworkContainer::EndChat>(container.EjectedGame, this);
}

NetworkContainer::~NetworkContainer() = default;

RelayLink& NetworkContainer::RelayLink() {
  if (!_relayLink) {
    _relayLink = std::make_unique<Quarvo::RelayLink>(Engine::Application::Current().Frames());
    const INetRoot* net = _container.NetRoot();
    if (auto relay = ReadRelaySettings(net ? net->Settings().Relay : "")) _relayLink->SetNetworkSettings(*relay);
  }
  return *_relayLink;
}

TesselNetwork& NetworkContainer::TesselNetwork() {
  if (!_tesselNetwork) {
    _tesselNetwork = std::make_unique<Quarvo::TesselNetwork>(RelayLink(), Engine::Application::Current().Frames());
    _playerLeft = _tesselNetwork->PlayerLeft.Subscribe([this](int64_t) { _lanWorlds.DeleteCurrentWorld(); });
  }
  return *_tesselNetwork;
}

PregeneratedBlueprintsController* NetworkContainer::PregeneratedBlueprints() {
  return _container.NetRoot() ? _container.NetRoot()->PregeneratedBlueprints() : nullptr;
}

BenchmarkController* NetworkContainer::BenchmarkController() {
  if (!_benchmark && Developer::IsOn) _benchmark = std::make_unique<BenchmarkRunner>(_container);
  return _benchmark.get();
}

FurnitureBundleController* NetworkContainer::FurnitureBundleController() {
  return _container.NetRoot() ? _container.NetRoot()->FurnitureBundleController() : nullptr;
}

void NetworkContainer::SetMultiplayerManager(IMultiplayerMode* mode) {
  _mode = mode;
  mode ? StartChat() : EndChat();
}

void NetworkContainer::StartChat() {
  _friendsChat.reset();
  _chat = std::make_unique<Quarvo::ChatManager>(_container);
  if (_peer2Peer->IsRunning()) _friendsChat = std::make_unique<ChatEventController>(*_peer2Peer, *_chat);
  ChatChanged.Raise();
}

void NetworkContainer::EndChat() {
  if (!_chat) return;
  _friendsChat.reset();
  _chat.reset();
  ChatChanged.Raise();
}

void NetworkContainer::CreateWorld(GameData& gameData) {
  gameData.WorldData.SharedInfo.SharingType = SharedWorldSortType::None;
  if (_container.SaveManager()) _container.SaveManager()->SerializeWorld(gameData);
  _container.LoadGame();
}

}  // namespace Qel::Quarvo
