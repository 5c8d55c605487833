/*
 * Ties a player's id to his player object and to his network object, either of which may be
 * absent. NetworkBehaviourProxy caches the pose, so a body that went away still has a last
 * position at which a new dummy can be placed. AttachEntity and DetachEntity follow the network
 * object; on a loss, DetachEntity either ends the player's part at once or leaves the decision to
 * a DisconnectTask, which calls back into HardDisconnect.
 */
#include "network/players/NetworkPlayerProxy.h"

#include <stdexcept>

#include "core/DebugQel.h"
#include "engine/scene/SceneObject.h"
#include "network/players/DummyPlayerController.h"
#include "network/session/Peer2PeerManager.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"

namespace Qel::Quarvo {

using Core::DebugQel::LogCategory;

// --- NetworkBehaviourProxy

void NetworkBehaviourProxy::UpdateEntity(Engine::Ref<NetworkBehaviour> entity) {
  // The getters are called for their side effect: they copy the new body's pose into the cache.
  // With an empty reference they change nothing, so the last known pose stays.
  _entity = entity;
  GetPosition();
  GetRotation();
}

Engine::Vec3 NetworkBehaviourProxy::GetPosition() {
  if (_entity) _position = _entity->Object().Pose.Position();
  return _position;
}

Engine::Quat NetworkBehaviourProxy::GetRotation() {
  if (_entity) _rotation = _entity->Object().Pose.Rotation();
  return _rotation;
}

Engine::Vec3 NetworkBehaviourProxy::GetHeadRotation() {
  if (_entity) _headRotation = _entity->State().HeadRotation.Value();
  return _headRotation;
}

void NetworkBehaviourProxy::ParentEntity(Engine::Vec3 position, Engine::Quat rotation) {
  // Without a body the cached pose stays unchanged, too.
  if (!_entity) return;
  _entity->Object().Pose.SetPosition(position);
  _entity->Object().Pose.SetRotation(rotation);
  _position = position;
  _rotation = rotation;
}

// --- NetworkPlayerProxy

NetworkPlayerProxy::NetworkPlayerProxy(Peer2PeerManager& manager, std::string playerId)
    : PlayerId(std::move(playerId)), _manager(manager) {
  Core::DebugQel::Log("NetworkPlayerProxy.ctr: " + PlayerId, LogCategory::Multiplayer);
}

void NetworkPlayerProxy::SetPlayer(INetworkPlayer* player) {
  // The player at this device exists as long as his world, also in the list of players.
  IPlayerController* here = _manager.LocalPlayer();
  // The old player is released before the new one is registered. Checking _player first also
  // covers the case that both pointers are null.
  if (_player && _player == here) here->RegisterNetworkPlayerProxy(nullptr);
  _player = player;
  if (player && player == here) here->RegisterNetworkPlayerProxy(this);
}

bool NetworkPlayerProxy::TryCreateEntity(const std::string& nickname, int gender, int skin, bool isWorldOwner) {
  // A missing player takes the same way out as a failed Instantiate: logged, and reported as
  // false.
  try {
    if (!_player) throw std::runtime_error("Player is null!");
    const auto entity = _manager.Network().Instantiate(
        *_manager.Network().PlayerTemplate, PlayerInitialSetting(PlayerId, nickname, gender, skin, isWorldOwner),
        _player->TrPosition(), _player->TrRotation(), Guid::NewGuid(), true);
    return bool(entity);
  } catch (...) {
    Core::DebugQel::LogCaught("The body that others see", LogCategory::Multiplayer);
    return false;
  }
}

void NetworkPlayerProxy::ParentEntityToPlayer() {
  if (_player) Entity.ParentEntity(_player->TrPosition(), _player->TrRotation());
}

void NetworkPlayerProxy::SetInitialSettigns(const PlayerInitialSetting& initialSetting, bool isOwner) {
  IsOwner = isOwner;
  IsWorldOwner = initialSetting.IsWorldOwner;
}

void NetworkPlayerProxy::AttachEntity(NetworkBehaviour& entity) {
  // Equals is also true while no body is held, so a first attach passes. A different body throws
  // before anything is changed.
  if (!Entity.Equals(entity)) throw std::logic_error("Attach on wrong proxy!");
  Entity.UpdateEntity(Engine::Ref<NetworkBehaviour>(&entity));
  IsAttached = true;
  IsRecordNew = false;
  if (_disconnect) _disconnect->OnConnected();
}

void NetworkPlayerProxy::DetachEntity(NetworkBehaviour& entity) {
  if (!Entity.Equals(entity)) return;  // a second body, which never belonged to him
  // Read for the cache while the body is still there, as UpdateEntity refreshes only position and
  // rotation.
  Entity.GetHeadRotation();
  Entity.UpdateEntity({});
  IsAttached = false;
  // Only a guest's own player in a running game gets a DisconnectTask and so a chance to
  // reconnect. For others the loss is final at once.
  if (!_manager.IsRunning() || _manager.IsHost() || !IsOwner) return HardDisconnect();
  if (!_disconnect) _disconnect = std::make_unique<DisconnectTask>(this);
  _disconnect->OnDisconnected();
}

void NetworkPlayerProxy::InitializeDummyPlayer(const std::string& playerName, int gender, int skin) {
  IServiceLocator& container = _manager.Container();
  const Engine::ObjectRef object = Engine::SceneObject::Create("DummyPlayer");
  const Engine::Ref<DummyPlayerController> dummy = object->Add<DummyPlayerController>(*this);
  object->Pose.SetPosition(Entity.GetPosition());
  object->Pose.SetRotation(Entity.GetRotation());
  _dummy = object;
  dummy->Init(container, PlayerId, playerName, gender, skin);
  // Must be set before InitializeDummyState, which finds the dummy through Player().
  _player = dummy.Get();
  container.Network()->PlayerManager().AddPlayer(*dummy);
  Entity.InitializeDummyState();
  _manager.UpdateLimits();
}

void NetworkPlayerProxy::HardDisconnect() {
  if (!_manager.IsRunning()) return;         // the shared game was ended on purpose
  if (_manager.IsHost() && IsOwner) return;  // the host plays on, and may get his connection back
  // A guest can't go on without his own connection or without the owner of the world. If another
  // guest is lost, only that player is removed.
  if (!_manager.IsHost() && (IsOwner || IsWorldOwner)) return _manager.OnGameLost();
  _manager.RemovePlayer(*this);
}

// Without a dummy this is the player at this device, or one with no body yet, and it is enough to
// unregister. Otherwise _player is cleared before the dummy is destroyed, so that Player() never
// gives a dead object.
void NetworkPlayerProxy::Leave() {
  const Engine::ObjectRef dummy = std::exchange(_dummy, {});
  if (!dummy) return SetPlayer(nullptr);
  _player = nullptr;
  _manager.Container().Network()->PlayerManager().RemovePlayer(PlayerId);
  Engine::DestroyNow(dummy);  // at once, while the services exist to which it returns its body
}

}  // namespace Qel::Quarvo
