/*
 * Owns the network services and ties their lifetimes to the events of the game. The peer-to-peer
 * manager is made at once, and its start and stop, like the ejection of a game, open and close the
 * chat. The relay link and the event network on top of it are made on the first request. A mode
 * for worlds on a server is owned by _ownMode, while _mode is the plain pointer handed to others;
 * setting it starts or ends the chat as well. Blueprints and furniture are passed on from the net
 * root and are null while there is none.
 */
#include "network/NetworkContainer.h"

#include <stdexcept>

#include "content/rounds/MapsController.h"
#include "core/DebugQel.h"
#include "engine/frame/Application.h"
#include "network/chat/ChatEventController.h"
#include "network/chat/ChatManager.h"
#include "network/link/RelayLink.h"
#include "network/link/TesselNetwork.h"
#include "network/modes/MakeMultiplayerComponents.h"
#include "network/session/Peer2PeerManager.h"
#include "services/benchmark/BenchmarkRunner.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IMultiplayerMode.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/ISaveManager.h"
#include "shell/settings/Developer.h"

namespace Qel::Quarvo {

NetworkContainer::NetworkContainer(IServiceLocator& container)
    : _container(container), _players(container), _lanWorlds(container) {
  // Made before the subscriptions, because two of them attach to its events.
  _peer2Peer = std::make_unique<Quarvo::Peer2PeerManager>(container);
  _subscriptions.Add<&NetworkContainer::StartChat>(_peer2Peer->Peer2PeerStarted, this);
  _subscriptions.Add<&NetworkContainer::EndChat>(_peer2Peer->Peer2PeerStoped, this);
  // Several of these events may come for one ending: EndChat returns early when there is no chat.
  _subscriptions.Add<&NetworkContainer::EndChat>(container.EjectedGame, this);
  _subscriptions.Add<&NetworkContainer::Dispose>(container.ApplicationClosed, this);
}

NetworkContainer::~NetworkContainer() = default;

// --- Online services

void NetworkContainer::SetNetRoot(INetRoot* root) {
  Core::DebugQel::Log("NetworkContainer.NetRoot setting started...");
  // Checked before the assignment, so that a refused call leaves the former root in place.
  if (!root) throw std::invalid_argument("NetRoot is not set!");
  _netRoot = root;
  InitializeAndStart();
}

// The controllers of shared plans and furniture belong to the root, which makes them when they are needed.
void NetworkContainer::InitializeAndStart() {
  _maps = std::make_unique<MapsController>(_container);
  Core::DebugQel::Log("NetworkServiceLocatorInstance.SetNetRoot from save Done.");
}

bool NetworkContainer::IsRenderOff() const { return _netRoot && _netRoot->IsRenderOff(); }

// The relay setting is read only when the link is made, so the root must be known before the first
// call if its relay is to be used. If ReadRelaySettings yields nothing, the link keeps the
// settings it was made with.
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
    // RelayLink() makes the link first if necessary. The network is declared after the link in the
    // class and so is destroyed before it.
    _tesselNetwork = std::make_unique<Quarvo::TesselNetwork>(RelayLink(), Engine::Application::Current().Frames());
    _playerLeft = _tesselNetwork->PlayerLeft.Subscribe([this](int64_t) { _lanWorlds.DeleteCurrentWorld(); });
  }
  return *_tesselNetwork;
}

PregeneratedBlueprintsController* NetworkContainer::PregeneratedBlueprints() {
  return _netRoot ? _netRoot->PregeneratedBlueprints() : nullptr;
}

BenchmarkController* NetworkContainer::BenchmarkController() {
  // The developer switch matters only until the runner exists; switching it off later does not
  // take the runner away.
  if (!_benchmark && Developer::IsOn) _benchmark = std::make_unique<BenchmarkRunner>(_container);
  return _benchmark.get();
}

FurnitureBundleController* NetworkContainer::FurnitureBundleController() {
  return _netRoot ? _netRoot->FurnitureBundleController() : nullptr;
}

// --- Worlds on a server, and the chat

void NetworkContainer::SetMultiplayerManager(IMultiplayerMode* mode) {
  // Stored before the chat starts, because the constructor of ChatManager asks for the current
  // mode and subscribes to its events.
  _mode = mode;
  mode ? StartChat() : EndChat();
}

// A shared game gets no mode here; its chat begins with Peer2PeerStarted.
void NetworkContainer::RegisterMultiplayerComponents(MultiplayerType type, bool peer2peer) {
  if (peer2peer) return;
  _ownMode = MakeMultiplayerMode(_container, type);
  if (!_ownMode) return;
  _lanWorlds.NickName();  // gives the player a name if he has none
  SetMultiplayerManager(_ownMode.get());
}

void NetworkContainer::RemoveMultiplayerComponents() {
  if (!_ownMode) return;
  // The chat is subscribed to events of the mode, so it has to end before the mode is destroyed.
  SetMultiplayerManager(nullptr);
  _ownMode.reset();
}

void NetworkContainer::StartChat() {
  // Holds a reference to the chat, so it must go before the old chat is replaced.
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
  // Set before saving, so that the world is written with this value. Without a save manager the
  // game is loaded all the same.
  gameData.WorldData.SharedInfo.SharingType = SharedWorldSortType::None;
  if (_container.SaveManager()) _container.SaveManager()->SerializeWorld(gameData);
  _container.LoadGame();
}

}  // namespace Qel::Quarvo
