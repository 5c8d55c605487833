#include "network/session/Peer2PeerManager.h"

#include <algorithm>
#include <stdexcept>

#include "content/catalogues/FurnitureBundleManager.h"
#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessorExtentions.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "entities/views/PrefabManager.h"
#include "helpers/game/PlayerCodes.h"
#include "helpers/io/HostAddress.h"
#include "kitlo/records/PlayerData.h"
#include "network/NetworkContainer.h"
#include "network/link/RelayLink.h"
#include "network/link/lan/LanWorldsController.h"
#include "network/players/NetworkBehaviour.h"
#include "network/session/GlobalCallbacks.h"
#include "network/session/Peer2PeerGameCreator.h"
#include "network/session/ReconnectTask.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/ILoadingScreen.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/IUIManager.h"
#include "shell/ports/IUserData.h"
#include "shell/settings/IGameSettings.h"
#include "world/IWorld.h"
#include "world/SharedGame.h"

namespace Qel::Quarvo {

using Core::DebugQel::LogCategory;

static NetworkContainer& Owner(const IServiceLocator& container) {
  return dynamic_cast<NetworkContainer&>(*container.Network());
}

Peer2PeerManager::Peer2PeerManager(IServiceLocator& container) : _container(container) {
  _subscriptions.Add<&Peer2PeerManager::OnInjectedGame>(_container.InjectedGame, this);
  _subscriptions.Add<&Peer2PeerManager::OnInjectedMenu>(_container.InjectedMenu, this);
  _subscriptions.Add<&Peer2PeerManager::Stop>(_container.EjectedGame, this);  // if the world was left without Stop
}

Peer2PeerManager::~Peer2PeerManager() {
  Stop();
  if (_network) _network->DetachAll();  // at once, because the bodies refer to this object, and no frame may follow
}

TesselNetwork& Peer2PeerManager::Network() {
  if (_network) return *_network;
  _network = &Owner(_container).TesselNetwork();
  _network->PlayerTemplate = Engine::Template::FromCode("NetworkPlayer", [this](Engine::ObjectRef parent) {
    const Engine::ObjectRef object = Engine::SceneObject::Create("NetworkPlayer", parent);
    object->Add<NetworkBehaviour>(*this);
    return object;
  });
  _subscriptions.Add<&Peer2PeerManager::OnLost>(_network->Lost, this);
  _subscriptions.Add<&Peer2PeerManager::OnPlayerLeft>(_network->PlayerLeft, this);
  _subscriptions.Add<&Peer2PeerManager::OnIdTaken>(Owner(_container).RelayLink().IdTaken, this);
  return *_network;
}

IPlayerController* Peer2PeerManager::LocalPlayer() const {
  return _container.Network() ? _container.Network()->PlayerManager().GetLocalPlayer() : nullptr;
}

const std::string& Peer2PeerManager::UserId() const { return _container.Network()->UserId(); }

// --- Sharing and joining

bool Peer2PeerManager::MayShare() const {
  const GameData* game = _container.GameInjected() ? _container.GameData() : nullptr;
  IPlayerController* player = LocalPlayer();
  return game && player && game->IsCreative() && !game->IsPeer2PeerClient &&
         game->WorldData.MultiplayerType == MultiplayerType::None && !game->WorldData.SharedInfo.IsBenchmark &&
         player->PlayerData().DimensionType == DimensionType::Upper;
}

// Gives the world a new room id each time it is shared, because copies of the world have the same one.
void Peer2PeerManager::SetShared(bool isShared) {
  if (!isShared) return IsHost() ? Stop() : void();
  if (!MayShare() || !MayStart()) return;
  _container.GameData()->Peer2PeerId = Guid::NewGuid().ToString();
  StartServer(!_container.NetRoot()->Settings().Relay.empty());
}

std::string Peer2PeerManager::Invitation() const {
  if (!IsHost() || !_network->ConnectionId()) return {};
  if (_isRemote) return _roomId;
  // Another game's relay has several rooms, so its address alone is no invitation.
  return Owner(_container).RelayLink().HasOwnRelay() ? LocalIpAddressExtension::GetLocalIpAddress() : "";
}

// Calls `join` when the advert that comes before a visit is over, or at once without one.
void Peer2PeerManager::AfterAdvert(std::function<void()> join) {
  auto then = [this, join = std::move(join), life = _life.Ref()] {
    if (!life.IsOver() && MayStart()) join();
  };
  IAdvertisingController* adverts = _container.AdvertisingController();
  adverts ? adverts->ShowWithTimeCheckInterstitial(true, std::move(then)) : then();
}

void Peer2PeerManager::Join(const LanWorldData& world) {
  if (!MayStart()) return;
  AfterAdvert([this, host = world.Host, room = world.WorldId] {
    Owner(_container).RelayLink().SetLocalHost(host);
    StartClient(room, false);
  });
}

// The room that an invitation names, maybe at the end of a link.
static std::optional<Guid> ReadInvitation(std::string_view text) {
  constexpr size_t LENGTH = 36;  // characters of a room's id
  while (!text.empty() && (text.back() == ' ' || text.back() == '/')) text.remove_suffix(1);
  Guid room;
  if (text.size() < LENGTH || !Guid::TryParse(text.substr(text.size() - LENGTH), room)) return {};
  return room;
}

bool Peer2PeerManager::Join(std::string_view text) {
  if (!MayStart()) return false;
  const std::optional<Guid> room = ReadInvitation(text);
  if (!_container.NetRoot()->Settings().Relay.empty()) {
    if (room) AfterAdvert([this, room] { StartClient(room->ToString(), true); });
    return room.has_value();
  }
  if (room) {
    if (_container.UIManager()) _container.UIManager()->ShowNotice(UIElement::InvitationNeedsRelay);
    return true;
  }
  const std::optional<HostAddress> address = ReadHostAddress(text, RelayLink::LocalPort);
  if (!address) return false;
  AfterAdvert([this, host = address->Host] {
    Owner(_container).RelayLink().SetLocalHost(host);
    StartClient(Guid::Empty.ToString(), false);  // joins the only room there
  });
  return true;
}

// --- Starting and ending

// Friends can only use furniture that the world has. So it gets that of the game, if its page was never opened.
static void FurnishForFriends(const IServiceLocator& container) {
  try {
    if (FurnitureBundleManager* packs = container.FurnitureBundleManager()) packs->FurnishNewWorld();
  } catch (const std::exception& error) {
    Core::DebugQel::LogWarning(error.what(), LogCategory::Multiplayer);
  }
}

void Peer2PeerManager::StartServer(bool remote) {
  if (!MayStart()) return;
  FurnishForFriends(_container);
  GameData& game = *_container.GameData();
  if (game.Peer2PeerId.empty()) game.Peer2PeerId = Guid::NewGuid().ToString();
  const Guid room(game.Peer2PeerId);
  _isRemote = remote;
  _roomId = game.Peer2PeerId;
  if (IPlayerController* player = LocalPlayer()) player->PrepareForPeer2Peer();
  ShareGame(_container, true);
  if (_container.EntityLifeCycleSystem()) _container.EntityLifeCycleSystem()->Peer2PeerDispose();
  _isHost = true;
  Begin();
  RecreateCallbacks();
  CreateServerPlayer();
  AwaitBodies();
  UpdateLimits();
  Network().StartServer(UserId(), room, remote);
  game.IsPeer2PeerEnabled = true;
  if (LanWorldsController* worlds = _container.Network()->LanWorlds(); worlds && !remote) worlds->StartMulticast();
  Engine::Application::Current().Routines().Start(StopLumvexWithoutActivityRoutine(), _game.Ref());
  Peer2PeerStarted.Raise();
}

void Peer2PeerManager::StartClient(const std::string& roomId, bool remote) {
  if (!MayStart()) return;
  const Guid room(roomId);
  _isRemote = remote;
  _roomId = roomId;
  _isJoining = true;
  _isHost = false;
  Begin();
  RecreateCallbacks();
  Network().StartClient(UserId(), room, remote);
  if (ILoadingScreen* screen = _container.LoadingScreen(); screen && !IsComingBack()) {
    screen->SetCancelHandler(CancelStrategy::Peer2PeerConnect, [this] { return Cancel(); });
    screen->OpenBlocker(_container.LocalizationController()->GetDescription(UIElement::Connecting),
                        CancelStrategy::Peer2PeerConnect);
  }
  Engine::Application::Current().Routines().Start(WaitForWorld(), _game.Ref());
  Peer2PeerStarted.Raise();
}

void Peer2PeerManager::Begin() {
  // Gives the player a name if he has none.
  if (const LanWorldsController* worlds = _container.Network()->LanWorlds()) worlds->NickName();
  _isRunning = true;
  _isGameLost = false;
  _mayComeBack = true;
  _game.Begin();
  _runInBackground = Engine::Application::Current().RunInBackground("a shared world");
  if (IAdvertisingController* adverts = _container.AdvertisingController()) adverts->SetPeer2PeerGame(true);
}

void Peer2PeerManager::RecreateCallbacks() {
  DestroyCallbacks();
  if (_isHost)
    _serverRpc = std::make_shared<ServerCallbacks>(*this);
  else
    _clientRpc = std::make_shared<ClientCallbacks>(*this);
  Network().RegisterGlobalEventListener(Rpc());
}

void Peer2PeerManager::DestroyCallbacks() {
  if (!_network) return;
  if (_serverRpc) _serverRpc->TileEntity.TakeOver();
  auto* chat = _network->EventListener<ChatMessageEvent>();  // lives as long as the shared game
  _network->ClearEventListeners();
  _network->RegisterEventListener<ChatMessageEvent>(chat);
  _network->RegisterGlobalEventListener(nullptr);
  _serverRpc = nullptr;
  _clientRpc = nullptr;
}

void Peer2PeerManager::Later(void (Peer2PeerManager::*act)()) {
  Core::ScheduleToMainThread([this, act, game = _game.Ref()] {
    if (!game.IsOver()) (this->*act)();
  });
}

void Peer2PeerManager::Stop() {
  if (!_isRunning || std::exchange(_isStopping, true)) return;
  Core::DebugQel::Log("Peer2PeerManager.Stop", LogCategory::Multiplayer);
  const bool wasHost = IsHost();
  if (_clientRpc && _container.GameInjected()) {
    // Screens put the items that lie in them back into the backpack, and falling blocks land.
    _container.World()->PreSaveHook.Raise();
    _clientRpc->World.SendChanges();
    _clientRpc->TileEntity.LeaveThings();
    _clientRpc->SavePlayer();
  }
  _isPeer2PeerGameEnabled = false;
  _isRunning = _isJoining = false;  // players who leave from now on were disconnected by this
  _game.End();
  if (wasHost) {
    if (_reconnecting) _reconnecting->Abort();
    if (LanWorldsController* worlds = _container.Network()->LanWorlds()) worlds->StopMulticast();
    _container.GameData()->IsPeer2PeerEnabled = false;
  }
  try {
    _network->Shutdown();
  } catch (...) {
    Core::DebugQel::LogCaught("Ending a shared game", LogCategory::Multiplayer);
  }
  while (!_players.empty()) RemovePlayer(*_players.back());
  DestroyCallbacks();
  _gameEvents.Clear();
  _isDummyInitializationEnabled = false;
  _runInBackground.Release();
  if (IAdvertisingController* adverts = _container.AdvertisingController()) adverts->SetPeer2PeerGame(false);
  // A guest's world stays marked as shared until he leaves it, or it would be taken for his own.
  if (wasHost) ShareGame(_container, false);
  _isStopping = false;
  Peer2PeerStoped.Raise();
}

void Peer2PeerManager::OnLost(LinkLoss loss) {
  if (loss != LinkLoss::Broken)  // the link has told then what went wrong
    Core::DebugQel::LogWarning("The line to the shared game is lost: " + KitloCore::ToString(loss),
                               LogCategory::Multiplayer);
  const NetworkPlayerProxy* self = GetPlayer(UserId());
  const bool wasConnected = self && self->IsAttached;
  // A host whose relay goes, which may be that of another game on this machine, opens his room again.
  const bool isToReopen = IsHost() && (_isRemote || wasConnected);
  if (IsHost())
    for (const auto& proxy : Proxies(_players)) RemoveNewcomer(proxy.get());
  _mayComeBack &= loss != LinkLoss::SentAway;
  if (!isToReopen) return OnGameLost();  // without the host there is no world
  // The first attempt has failed: the relay's address may be wrong, or its port closed.
  const bool isNews = !wasConnected && !(_reconnecting && _reconnecting->IsRunning());
  if (isNews && _container.UIManager()) _container.UIManager()->ShowNotice(UIElement::NoServerMessage);
  Reconnect();
}

void Peer2PeerManager::OnPlayerLeft(int64_t userId) {
  if (IsHost()) return RemoveNewcomer(GetPlayer(DecodePlayerId(userId)));
  if (userId != _network->HostId()) return;
  _mayComeBack = false;
  OnGameLost();
}

// Whoever is in the room with this guest's id may be the host himself: the guest comes in with another one.
void Peer2PeerManager::OnIdTaken() {
  if (!_isJoining || !_container.Network()->User()->BecomeSomebodyElse(_container)) return;
  _hasNewName = true;
  Network().StartClient(UserId(), Guid(_roomId), _isRemote);
}

void Peer2PeerManager::OnWorldBuilded() {
  if (std::exchange(_hasNewName, false) && _container.UIManager())
    _container.UIManager()->ShowNotice(UIElement::AboutNickNameMainMenu);
}

// A player usually leaves when his body is detached. This removes one who leaves while his world is still loading, and
// has no body yet.
void Peer2PeerManager::RemoveNewcomer(NetworkPlayerProxy* proxy) {
  if (proxy && !proxy->IsAttached && !proxy->IsWorldOwner) RemovePlayer(*proxy);
}

void Peer2PeerManager::Reconnect() {
  if (_reconnecting && _reconnecting->IsRunning()) return;
  if (IsHost())
    _reconnecting = std::make_unique<ReconnectServerTask>(*this);
  else
    _reconnecting = std::make_unique<ReconnectClientTask>(*this);
  _reconnecting->Start();
}

bool Peer2PeerManager::IsComingBack() const { return !IsHost() && _reconnecting && _reconnecting->IsRunning(); }

void Peer2PeerManager::ForceDisconnect() {
  if (!IsComingBack()) return;
  _reconnecting->Abort();
  if (_isRunning) Later(&Peer2PeerManager::Stop);
}

// Several events may tell of the same loss: the connection, and the bodies of this player and of the host.
void Peer2PeerManager::OnGameLost() {
  if (_isRunning && !std::exchange(_isGameLost, true)) Later(&Peer2PeerManager::EndLostGame);
}

void Peer2PeerManager::EndLostGame() {
  _isGameLost = false;
  if (_isJoining) return EndJoining(false);
  if (IsHost()) {
    Stop();
    if (_container.UIManager()) _container.UIManager()->ShowNotice(UIElement::Disconnect);
    return;
  }
  const bool isNews = !std::exchange(_hasLostGame, true);
  if (_container.IsSwitching()) {  // to the menu already; or to the game, and OnInjectedGame ends it
    if (isNews && _container.GameInjected()) _mayComeBack = false;  // he is leaving by himself
    return;
  }
  if (ILoadingScreen* screen = _container.LoadingScreen())
    screen->Open({.ScreenType = LoadingScreenType::LoadMenu,
                  .Count = 1,
                  .Text = _container.LocalizationController()->GetDescription(UIElement::Disconnect),
                  .RemoveBlocker = true});
  _container.LoadMenu();
}

void Peer2PeerManager::OnInjectedMenu() {
  Peer2PeerGameCreator::RemoveCopies();
  if (!std::exchange(_hasLostGame, false)) return;
  if (_mayComeBack) return Reconnect();
  Core::ScheduleToMainThread([this, life = _life.Ref()] {  // the first screen of the menu would close it
    if (!life.IsOver()) TellOfLoss();
  });
}

void Peer2PeerManager::TellOfLoss() {
  const ILocalizationController* texts = _container.LocalizationController();
  if (!texts || !_container.UIManager()) return;
  OneButtonPanelOptions message;
  message.MessageText = texts->GetDescription(UIElement::Disconnect);
  message.OkButtonText = texts->GetDescription(UIElement::Close);
  message.ComesByItself = true;
  _container.UIManager()->Show(PanelType::DialogPanel, std::move(message));
}

GlobalCallbacks* Peer2PeerManager::Rpc() const {
  return _serverRpc ? static_cast<GlobalCallbacks*>(_serverRpc.get()) : _clientRpc.get();
}
TileEntityCallbacks* Peer2PeerManager::TileEntityRpc() const { return Rpc() ? &Rpc()->TileEntity : nullptr; }
EntityCallbacks* Peer2PeerManager::EntityRpc() const { return Rpc() ? &Rpc()->Entity : nullptr; }

// Ends a shared game that no guest joins, unless the mode is Lumvex, in which hosts may wait.
Engine::Routine Peer2PeerManager::StopLumvexWithoutActivityRoutine() {
  for (int alone = 0; alone <= LONGEST_SOLITUDE;) {
    co_await Engine::RealSeconds(1);
    const INetRoot* root = _container.NetRoot();
    if (root && root->ConnectMode() == Peer2PeerConnectMode::Lumvex) continue;
    alone = _players.size() > 1 ? 0 : alone + 1;
    Core::DebugQel::Log("_inactivityCounter = " + std::to_string(alone), LogCategory::Multiplayer);
  }
  Later(&Peer2PeerManager::Stop);
}

// --- Joining a game from the menu

Engine::Routine Peer2PeerManager::WaitForWorld() {
  co_await Engine::RealSeconds(LONGEST_JOINING);
  if (_isJoining) EndJoining(false);
}

bool Peer2PeerManager::Cancel() {
  if (!_isJoining) return false;
  Later(&Peer2PeerManager::Stop);
  return true;
}

void Peer2PeerManager::EndJoining(bool isDone) {
  _isJoining = false;
  if (!isDone) Later(&Peer2PeerManager::Stop);
  if (!isDone && IsComingBack()) return;  // he tries again
  if (ILoadingScreen* screen = _container.LoadingScreen()) screen->Advance(LoadingScreenType::Blocker);
  if (!isDone && _container.UIManager()) _container.UIManager()->ShowNotice(UIElement::NoServerMessage);
}

void Peer2PeerManager::Enter(std::shared_ptr<GameData> game, KitloCore::LevelDifficulty difficulty) {
  if (!_container.MenuInjected() || _container.IsSwitching()) return EndJoining(false);
  CreateClientPlayer(UserId());
  _roomId = Owner(_container).RelayLink().RoomId().ToString();  // he may know only the address
  game->WorldData.LevelDifficulty = difficulty;
  _container.SetGameData(std::move(game));
  _container.GameSettings()->SetDifficulty(difficulty);  // of this visit; the guest's own worlds keep theirs
  EndJoining(true);
  _container.LoadGame();
}

void Peer2PeerManager::OnInjectedGame() {
  if (!_isRunning) return;
  if (_clientRpc) _clientRpc->OnInjectedGame();
  if (!Network().IsRunning()) OnGameLost();  // the connection was lost while the world was loading
  AwaitBodies();
  _gameEvents.Add<&Peer2PeerManager::OnWorldBuilded>(_container.World()->WorldBuilded, this);
}

// --- Players

std::shared_ptr<NetworkPlayerProxy> Peer2PeerManager::FindPlayer(std::string_view playerId) const {
  const auto found = std::ranges::find(_players, playerId, [](const auto& proxy) { return proxy->PlayerId; });
  return found == _players.end() ? nullptr : *found;
}

std::shared_ptr<NetworkPlayerProxy> Peer2PeerManager::CreateServerPlayer() {
  Core::DebugQel::Log("CreateServerPlayer", LogCategory::Multiplayer);
  if (!LocalPlayer()) Core::DebugQel::LogError("clientPlayer == null!!!", LogCategory::Multiplayer);
  auto proxy = CreatePlayer(UserId(), LocalPlayer());
  proxy->IsWorldOwner = true;
  return proxy;
}

std::shared_ptr<NetworkPlayerProxy> Peer2PeerManager::CreateClientPlayer(const std::string& playerId) {
  return CreatePlayer(playerId, nullptr);
}

std::shared_ptr<NetworkPlayerProxy> Peer2PeerManager::CreateDummyPlayer(const std::string& playerId) {
  return CreatePlayer(playerId, nullptr);
}

// A player who is known already has come back, or greets twice: he keeps his proxy.
std::shared_ptr<NetworkPlayerProxy> Peer2PeerManager::CreatePlayer(const std::string& playerId,
                                                                   INetworkPlayer* player) {
  CheckInitialization();
  std::shared_ptr<NetworkPlayerProxy> proxy = FindPlayer(playerId);
  if (proxy)
    Core::DebugQel::Log("Duplicate player creation!", LogCategory::Multiplayer);
  else
    proxy = _players.emplace_back(std::make_shared<NetworkPlayerProxy>(*this, playerId));
  if (player) proxy->SetPlayer(player);
  return proxy;
}

void Peer2PeerManager::CheckInitialization() const {
  if (!_isRunning) Core::DebugQel::LogError("Peer2PeerManager isn't initialized!", LogCategory::Multiplayer);
}

void Peer2PeerManager::RemovePlayer(NetworkPlayerProxy& proxy) {
  const auto found = std::ranges::find(_players, &proxy, &std::shared_ptr<NetworkPlayerProxy>::get);
  if (found == _players.end()) return;
  Core::DebugQel::Log("RemovePlayer", LogCategory::Multiplayer);
  if (proxy.IsOwner) Core::DebugQel::Log("RemoveLocalPlayer", LogCategory::Multiplayer);
  const std::shared_ptr<NetworkPlayerProxy> last = *found;
  _players.erase(found);
  last->Leave();
  // Who goes while he is still loading for the first time leaves nothing behind. Strangers could fill the world else.
  if (last->IsRecordNew) _container.GameData()->RemovePlayerData(last->PlayerId);
  if (_isRunning) UpdateLimits();
}

void Peer2PeerManager::InitializeDummyPlayer(std::shared_ptr<NetworkPlayerProxy> proxy, const std::string& playerName,
                                             int gender, int skin) {
  Core::DebugQel::Log("InitializeDummyPlayer", LogCategory::Multiplayer);
  if (_isDummyInitializationEnabled) return proxy->InitializeDummyPlayer(playerName, gender, skin);
  Engine::Application::Current().Routines().Start(PostponeInitializeDummyPlayerRoutine(proxy, playerName, gender, skin),
                                                  _game.Ref());
}

Engine::Routine Peer2PeerManager::PostponeInitializeDummyPlayerRoutine(std::weak_ptr<NetworkPlayerProxy> proxy,
                                                                       std::string playerName, int gender, int skin) {
  Core::DebugQel::Log("PostponeInitializeDummyPlayerRoutine", LogCategory::Multiplayer);
  while (!_isDummyInitializationEnabled) co_await Engine::NextFrame();
  if (const auto newcomer = proxy.lock()) newcomer->InitializeDummyPlayer(playerName, gender, skin);
}

void Peer2PeerManager::AwaitBodies() {  // the handler is called at once if they are loaded
  if (_container.PrefabManager())
    _gameEvents.Add<&Peer2PeerManager::EnableDummyInitialization>(_container.PrefabManager()->LoadCompleted, this);
}

bool Peer2PeerManager::CreateEntity(bool isWorldOwner) {
  NetworkPlayerProxy* proxy = GetPlayer(UserId());
  if (!proxy) Core::DebugQel::LogError("Proxy is null!", LogCategory::Multiplayer);
  const IGameSettings& settings = *_container.GameSettings();
  return proxy && proxy->TryCreateEntity(_container.UserData()->NickName(), settings.Gender(),
                                         settings.GetSavedSkinIdForCurGender(), isWorldOwner);
}

KitloCore::DevicePerformance Peer2PeerManager::ClientsPerformance() const {
  DevicePerformance least = _container.GameSettings()->GetPerformance();
  if (!IsHost()) return least;
  for (const auto& proxy : _players) least = std::min(least, PerformanceOf(*proxy));
  return least;
}

KitloCore::DevicePerformance Peer2PeerManager::PerformanceOf(const NetworkPlayerProxy& proxy) const {
  return proxy.IsOwner || proxy.IsWorldOwner ? _container.GameSettings()->GetPerformance() : proxy.Performance;
}

static int MostEntities(KitloCore::DevicePerformance device) {
  switch (device) {
    case DevicePerformance::ExtraLow:
      return 25;
    case DevicePerformance::Low:
      return 50;
    case DevicePerformance::Medium:
      return 100;
    case DevicePerformance::High:
      return 500;
  }
  throw std::out_of_range("no such device");
}

int Peer2PeerManager::MaxEntitiesToSpawn() const { return MostEntities(ClientsPerformance()); }

void Peer2PeerManager::UpdateLimits() {
  if (!IsHost()) return;
  _container.EntityLifeCycleSystem()->SetMaxEntitiesToSpawn(MaxEntitiesToSpawn());
  for (const auto& proxy : _players)
    if (INetworkPlayer* player = proxy->Player()) player->MostEntitiesAround = MostEntities(PerformanceOf(*proxy));
}

}  // namespace Qel::Quarvo
