/*
 * Announces the player's own world and keeps a table of those announced by others. One routine
 * decides every second whether the present world may be announced, and starts or stops the server
 * accordingly. Received announcements come in through UpdateMessage, which filters them, stamps
 * them with the time and raises LanWorldsUpdated. Entries that are not renewed are removed by a
 * second routine, by the next accepted announcement or when they are asked for. The Start
 * functions call Init first, as the broadcast may not exist before.
 */
#include "network/link/lan/LanWorldsController.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "engine/base/Utf8.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/scene/Scenes.h"
#include "helpers/paths/PathHelper.h"
#include "helpers/values/Constants.h"
#include "kitlo/net/LocalNetwork.h"
#include "kitlo/records/PlayerData.h"
#include "network/link/lan/VantorBroadcast.h"
#include "network/session/Peer2PeerManager.h"
#include "persistence/worlds/LocalUser.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IUserData.h"

namespace Qel::Quarvo {

namespace LocalIpAddressExtension {

std::vector<std::string> GetLocalIpAddresses() { return KitloCore::LocalNetwork::Addresses(); }

std::string GetLocalIpAddress(const std::vector<std::string>& addresses) {
  for (const char* beginning : {"192.168", "172.16", "10.0", ""})
    for (const std::string& address : addresses)
      if (address.starts_with(beginning)) return address;
  return KitloCore::LocalNetwork::OWN_ADDRESS;
}

}  // namespace LocalIpAddressExtension

LanWorldsController::LanWorldsController(IServiceLocator& container, int port, std::unique_ptr<IUdpBroadcast> broadcast)
    : _container(container), _port(port), _udpBroadcast(std::move(broadcast)) {
  _log =
      LanWorldsUpdated.Subscribe([this](const std::string& id, UpdateState state) { LogLanWorldsUpdated(id, state); });
}
LanWorldsController::~LanWorldsController() = default;

void LanWorldsController::Init() {
  // Every Start function comes through here, but only the first call does the work. A broadcast
  // given to the constructor is kept.
  if (std::exchange(_initialized, true)) return;
  _localIpAddress = LocalIpAddressExtension::GetLocalIpAddress();
  if (!_udpBroadcast) _udpBroadcast = std::make_unique<VantorBroadcast>(Engine::Application::Current().Routines());
  // The interval is held in seconds and passed in milliseconds: 5 becomes 5000.
  _udpBroadcast->Init(_port, int(Interval * 1000), *this);
}

// --- Announcing

void LanWorldsController::StartMulticast() {
  Init();
  if (!_multicastCor.IsRunning())
    _multicastCor = Engine::Application::Current().Routines().Start(Multicast(), _life.Ref());
}

void LanWorldsController::StopMulticast() {
  // The routine has to stop first, or its next round could start the server again.
  _multicastCor.Stop();
  if (_udpBroadcast) _udpBroadcast->StopServer();
}

Engine::Routine LanWorldsController::Multicast() {
  for (;;) {
    // The world is put together anew in each round, so a changed name, or a world that is closed,
    // takes effect after about a second. StartServer and StopServer are therefore called again and
    // again in the same state.
    const std::optional<LanWorldData> world = MayAnnounce() ? GetCurrentWorld() : std::nullopt;
    if (world)
      _udpBroadcast->StartServer(*world);
    else
      _udpBroadcast->StopServer();
    co_await Engine::RealSeconds(1);
  }
}

// True only for a host in the main scene whose world is open to others, is not survival and uses
// no relay, and while the player himself is in the upper dimension. If he is not among the players
// yet, nothing is announced.
bool LanWorldsController::MayAnnounce() const {
  const GameData* game = _container.GameData();
  INetworkContainer* network = _container.Network();
  if (Engine::Scenes::Active() != Constants::SCENE_MAIN || !_container.GameInjected() || !game || !network)
    return false;
  if (game->IsPeer2PeerClient || !game->IsPeer2PeerEnabled || game->IsSurvival()) return false;
  if (_container.NetRoot() && !_container.NetRoot()->Settings().Relay.empty()) return false;  // friends use a relay
  for (const auto& player : game->GetPlayers())
    if (player->PlayerId == network->UserId()) return player->DimensionType == KitloCore::DimensionType::Upper;
  return false;
}

std::string LanWorldsController::NickName() const {
  IUserData* user = _container.UserData();
  if (!user) return {};
  // Stores the random name with the user, so later calls return the same one. Without a
  // localization controller the name stays empty, and GetCurrentWorld then gives no world.
  if (user->NickName().empty() && _container.LocalizationController())
    user->SetNickName(_container.LocalizationController()->GetRandomNickName());
  return user->NickName();
}

std::optional<LanWorldData> LanWorldsController::GetCurrentWorld() const {
  const GameData* game = _container.GameData();
  const std::string userId = _container.Network() ? _container.Network()->UserId() : "";
  if (!game || game->Peer2PeerId.empty() || game->WorldData.WorldName.empty() || userId.empty()) return {};
  const std::string nickName = NickName();
  if (nickName.empty()) return {};

  // Version, status and provider are not set here and keep the defaults of LanWorldData. Both
  // names are cut to 64 characters.
  return LanWorldData{
      .WorldId = game->Peer2PeerId,
      .WorldName = std::string(
          Engine::FirstLetters(PathHelper::GetPureName(game->WorldData.WorldName), LanWorldData::LONGEST_NAME)),
      .GameType = game->WorldData.GameType,
      .WorldType = game->WorldData.WorldType,
      .Owner = {.Name = std::string(Engine::FirstLetters(nickName, LanWorldData::LONGEST_NAME)), .PublicKey = userId},
      .Host = _localIpAddress};
}

// --- Finding

void LanWorldsController::StartClient() {
  Init();
  _udpBroadcast->StartClient();
  if (!_checkTimeoutCor.IsRunning())
    _checkTimeoutCor = Engine::Application::Current().Routines().Start(CheckTimeout(), _life.Ref());
}

void LanWorldsController::StartListening() {
  Init();
  _udpBroadcast->StartListening();
}

// The table is emptied without raising LanWorldsUpdated, so subscribers hear of no deletions and
// have to clear their own lists.
void LanWorldsController::StopListening() {
  if (_udpBroadcast) _udpBroadcast->StopListening();
  _checkTimeoutCor.Stop();
  _lanWorlds = {};
}

Engine::Routine LanWorldsController::CheckTimeout() {
  for (;;) {
    co_await Engine::RealSeconds(1);
    DeleteOld();
  }
}

void LanWorldsController::UpdateMessage(const LanWorldData& world, const std::string& id) {
  if (id.empty() || world.Owner.PublicKey.empty() || world.ProtocolVersion != LanWorldData::PROTOCOL_VERSION) return;
  const bool hasOwnId = _container.Network() && world.Owner.PublicKey == _container.Network()->UserId();
  // If the player gets a new id, the announcement now belongs to somebody else and is handled like
  // any other.
  if (hasOwnId && !BecomeSomebodyElse()) return;  // nobody can visit somebody with his own id
  const bool isKnown = _lanWorlds.TryGetValue(id) != nullptr;
  if (!isKnown) {
    const auto known = GetAllWorlds();
    // The limits hold only for new worlds; known ones are still renewed when the table is full.
    // With four worlds of one host in the table, a fifth is turned away.
    if (_lanWorlds.RawCount() >= LARGEST ||
        std::ranges::count(known, world.Host, &LanWorldData::Host) >= MostOfOneAddress)
      return;
  }
  const LanWorldMetaData entry{world, Engine::Time::Real()};
  if (isKnown)
    _lanWorlds.Update(id, entry);
  else
    _lanWorlds.Add(id, entry);
  _lanWorlds.Save();
  LanWorldsUpdated.Raise(id, isKnown ? UpdateState::Update : UpdateState::Add);
  DeleteOld();
}

// A game hears nothing of itself: whoever has announced this player's id has a copy of his folder, or he has one of
// theirs. False: he keeps his id, with which he may be joining a world at this moment.
bool LanWorldsController::BecomeSomebodyElse() {
  // The caller has already made sure that there is a network.
  INetworkContainer& network = *_container.Network();
  const bool isPlaying = network.Peer2PeerManager() && network.Peer2PeerManager()->IsRunning();
  return !isPlaying && network.User() && network.User()->BecomeSomebodyElse(_container);
}

void LanWorldsController::DeleteOld() {
  // The ids are collected first, because DeleteWorld changes the table and calls subscribers,
  // which must not happen while it is being walked through.
  std::vector<std::string> old;
  for (const auto& [id, entry] : _lanWorlds.GetValues())
    if (Engine::Time::Real() - entry.Timestamp > Timeout) old.push_back(id);
  for (const std::string& id : old) DeleteWorld(id);
  _lanWorlds.Save();
}

// The id is used again after the entry is gone, so it must not refer to a string inside the table.
// The event is raised even if the id was unknown.
void LanWorldsController::DeleteWorld(const std::string& id) {
  _lanWorlds.Delete(id);
  LanWorldsUpdated.Raise(id, UpdateState::Delete);
}

void LanWorldsController::LogLanWorldsUpdated(const std::string& id, UpdateState state) {
  // The order must match the values of UpdateState, which serve as the index.
  constexpr const char* STATES[] = {"Add", "Update", "Delete"};
  Core::DebugQel::Log("World #" + id + " " + STATES[int(state)], Core::DebugQel::LogCategory::Multiplayer);
  // A deleted world is already out of the table when the event comes, so only its id can be
  // logged.
  const LanWorldMetaData* entry = state == UpdateState::Delete ? nullptr : _lanWorlds.TryGetClearValue(id);
  if (!entry) return;
  const LanWorldData& world = entry->World;
  Core::DebugQel::Log("#" + id + " (" + world.WorldName + "): " + KitloCore::ToString(world.GameType) + ", " +
                          KitloCore::ToString(world.WorldType) + ", " + KitloCore::ToString(world.Provider) + ", " +
                          world.ProtocolVersion + ", " + world.Owner.PublicKey + ", " + world.Owner.Name,
                      Core::DebugQel::LogCategory::Multiplayer);
}

void LanWorldsController::DeleteCurrentWorld() {
  if (const auto world = GetCurrentWorld()) DeleteWorld(world->WorldId);
}

std::vector<LanWorldData> LanWorldsController::GetAllWorlds() {
  std::vector<LanWorldData> worlds;
  for (const auto& [id, entry] : _lanWorlds.GetValues()) worlds.push_back(entry.World);
  return worlds;
}

const LanWorldData* LanWorldsController::GetWorld(const std::string& worldId) {
  const LanWorldMetaData* entry = _lanWorlds.TryGetClearValue(worldId);
  if (!entry) return nullptr;
  // The age is checked here too, so a world that has run out is not returned even if no routine
  // has removed it yet.
  if (Engine::Time::Real() - entry->Timestamp <= Timeout) return &entry->World;
  // The copy is needed because the caller may pass the WorldId of the very entry that is deleted
  // here.
  DeleteWorld(std::string(worldId));
  return nullptr;
}

}  // namespace Qel::Quarvo
