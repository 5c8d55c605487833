/*
 * Keeps the network state of one player in step with his player object. On his own device,
 * Attached sends record, hand and armor once, Follow then turns his events into state changes, and
 * OnUpdate moves the network object along. On other devices, Listen subscribes to the state:
 * fields to show reach the dummy through Dummy(), fields to save reach the host's record through
 * SavedRecord(). Either may be null, and the update is then dropped, so InitializeDummyState shows
 * hand, armor, nickname and camera mode once the body exists. Detached unhooks the player's events
 * and the proxy.
 */
#include "network/players/NetworkBehaviour.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "engine/scene/SceneObject.h"
#include "helpers/game/PlayerCodes.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "kitlo/records/PlayerData.h"
#include "network/players/DummyPlayerController.h"
#include "network/players/NetworkPlayerProxy.h"
#include "network/session/Peer2PeerManager.h"
#include "persistence/records/PlayerSerializer.h"
#include "player/stats/IArmor.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "world/records/DataMapper.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

// --- Listeners to the state of another player. Each takes over one field when a new value has come.

using Record = KitloCore::PlayerData;
using Told = TesselPlayerData;

// Used only inside decltype, so it needs no body. From a pointer to a member of type Field<T> the
// compiler deduces T, which lets a listener be named by its field alone, without its value type.
template <template <class> class Field, class T, class Owner>
T ValueOf(Field<T> Owner::*);

// Implements the subscriber interfaces for single values and for arrays, so the same listener
// template serves both kinds of field. Both callbacks drop their arguments: TakeOver reads the
// state again, and for an array it takes over all places, not just the changed ones.
template <class T>
class NetworkBehaviourListenerBase : public ICompressedNetworkDataSubscriber<T>,
                                     public ICompressedNetworkArrayDataSubscriber<T> {
 public:
  explicit NetworkBehaviourListenerBase(NetworkBehaviour& networkPlayer) : NetworkPlayer(networkPlayer) {}
  void OnValueUpdated(CompressedNetworkData<T>&) final { TakeOver(); }
  void OnValueUpdated(CompressedNetworkArrayData<T>&, std::span<const int32_t>) final { TakeOver(); }

 protected:
  virtual void TakeOver() = 0;
  NetworkBehaviour& NetworkPlayer;
};

// For a field that is shown.
template <auto FIELD, auto SHOW>
class ShowingListener final : public NetworkBehaviourListenerBase<decltype(ValueOf(FIELD))> {
 public:
  // Subscribes on construction, so making the object is enough to start listening. The base is
  // named through the class itself because it depends on the template arguments.
  explicit ShowingListener(NetworkBehaviour& player) : ShowingListener::NetworkBehaviourListenerBase(player) {
    (player.State().*FIELD).Subscribe(*this);
  }

 private:
  // The SHOW functions look for the dummy themselves, so a value that comes before he has a body
  // does no harm here.
  void TakeOver() override { (this->NetworkPlayer.*SHOW)(); }
};

// For a field that the host saves. `TO` is the same field of the record, or a function that fills it.
template <auto FIELD, auto TO>
class RecordListener final : public NetworkBehaviourListenerBase<decltype(ValueOf(FIELD))> {
 public:
  explicit RecordListener(NetworkBehaviour& player) : RecordListener::NetworkBehaviourListenerBase(player) {
    (player.State().PlayerData.*FIELD).Subscribe(*this);
  }

 private:
  // Runs on guests too, but SavedRecord gives null there, so only the host writes anything. The
  // record is asked for at each update instead of being kept, so the listener holds no old one.
  void TakeOver() override {
    const std::shared_ptr<Record> record = this->NetworkPlayer.SavedRecord();
    if (!record) return;
    const Told& told = this->NetworkPlayer.State().PlayerData;
    // The kind of TO decides at compile time. A member such as &Record::FoodLevel gets the value
    // directly; a function such as UpdateArmor gets the whole record and state, because its field
    // needs a conversion.
    if constexpr (std::is_member_object_pointer_v<decltype(TO)>)
      (*record).*TO = (told.*FIELD).Value();
    else
      TO(*record, told);
    PlayerSerializer::Correct(*record);  // the same checks as for a saved file
  }
};

// Only the x angle travels, so the other two are set to 0 in the record.
void UpdateRotation(Record& record, const Told& told) { record.PlayerRotation = {told.PlayerRotation.Value(), 0, 0}; }

// Only the upper dimension is shared. A guest whose record named another one would find no land at his next visit.
void UpdateDimension(Record& record, const Told& told) {
  if (told.Dimension.Value() == int32_t(DimensionType::Upper)) record.DimensionType = DimensionType::Upper;
}

// Places 0 to 38 are the backpack and place 39 is the left shield, which the record keeps among
// the armor. Void places are left out, so the saved list closes up: with items only at places 0
// and 2, it has two entries, at 0 and 1.
void UpdateInventoryItems(Record& record, const Told& told) {
  record.InventoryItems.clear();
  for (int32_t i = 0; i < NetworkBehaviour::SHIELD_PLACE; ++i)
    if (const ItemData& item = told.InventoryItems.GetValue(i); item.ItemId != ItemId::Void)
      record.InventoryItems.push_back(item);
  // The list of a record may be shorter than the slot index written next. Growing it first keeps
  // that write in range and leaves the entries already there as they are.
  record.ArmorItems.resize(IArmor::SLOTS, ItemData::Undefined);
  record.ArmorItems[IArmor::LEFT_SHIELD] = told.InventoryItems.GetValue(NetworkBehaviour::SHIELD_PLACE);
}

// Quick slots stay where they are, empty ones (-1) too. The ninth one is not sent: the guest keeps it.
void UpdateIntList(Record& record, const Told& told) {
  record.HotbarIds.clear();
  for (int32_t i = 0; i < told.HotbarIds.Length; ++i) record.HotbarIds.push_back(told.HotbarIds.GetValue(i));
}

// Writes the sent places only; slots after them keep what the record holds. The index is not
// checked, so the sent length must not exceed IArmor::SLOTS.
void UpdateArmor(Record& record, const Told& told) {
  record.ArmorItems.resize(IArmor::SLOTS, ItemData::Undefined);
  for (int32_t i = 0; i < told.ArmorItems.Length; ++i) record.ArmorItems[size_t(i)] = told.ArmorItems.GetValue(i);
}

using SpawnPositionListener = RecordListener<&Told::SpawnPosition, &Record::SpawnPosition>;
using RespawnPositionListener = RecordListener<&Told::RespawnPosition, &Record::RespawnPosition>;
using PlayerRotationListener = RecordListener<&Told::PlayerRotation, &UpdateRotation>;
using FoodLevelListener = RecordListener<&Told::FoodLevel, &Record::FoodLevel>;
using SaturationLevelListener = RecordListener<&Told::SaturationLevel, &Record::SaturationLevel>;
using ExhaustionLevelListener = RecordListener<&Told::ExhaustionLevel, &Record::ExhaustionLevel>;
using HealthLevelListener = RecordListener<&Told::HealthLevel, &Record::HealthLevel>;
using ArmorLevelListener = RecordListener<&Told::ArmorLevel, &Record::ArmorLevel>;
using OxygenLevelListener = RecordListener<&Told::OxygenLevel, &Record::OxygenLevel>;
using AbsorptionListener = RecordListener<&Told::Absorption, &Record::Absorption>;
using TotalExperienceListener = RecordListener<&Told::TotalExperience, &Record::TotalExperience>;
using IsFlyingListener = RecordListener<&Told::IsFlying, &Record::IsFlying>;
using DimensionListener = RecordListener<&Told::Dimension, &UpdateDimension>;
using InventoryItemsListener = RecordListener<&Told::InventoryItems, &UpdateInventoryItems>;
using HotbarIdsListener = RecordListener<&Told::HotbarIds, &UpdateIntList>;
using SelectedIdListener = RecordListener<&Told::SelectedId, &Record::SelectedId>;
using ArmorItemsListener = RecordListener<&Told::ArmorItems, &UpdateArmor>;

using ItemInHandListener = ShowingListener<&PlayerState::ItemInHand, &NetworkBehaviour::OnItemInHandChanged>;
using NicknameListener = ShowingListener<&PlayerState::Nickname, &NetworkBehaviour::ShowNickname>;
using ArmorsListener = ShowingListener<&PlayerState::Armors, &NetworkBehaviour::InitArmorsFromState>;
using CameraInverseModeListener =
    ShowingListener<&PlayerState::CameraInverseMode, &NetworkBehaviour::OnInverseModeChanged>;
using BowIsShootingListener = ShowingListener<&PlayerState::BowIsShooting, &NetworkBehaviour::ShowBow>;
using BowChargeListener = ShowingListener<&PlayerState::BowCharge, &NetworkBehaviour::ShowBow>;

// Makes one listener of each named type, in the order given. As shared_ptr<void> they fit into one
// vector, and each is still destroyed as its real type.
template <class... Listener>
std::vector<std::shared_ptr<void>> Listeners(NetworkBehaviour& player) {
  return {std::make_shared<Listener>(player)...};
}

}  // namespace

NetworkBehaviour::NetworkBehaviour(Peer2PeerManager& manager) : _manager(manager) {}
// The head holds a delegate bound to this object. If Detached has not run, it must be cleared
// here, or the head would call into a destroyed object. After Detached, _head is empty and nothing
// happens.
NetworkBehaviour::~NetworkBehaviour() {
  if (_head) _head->SetProxy({});
}

// Null without a proxy, while the proxy has no player object yet, and when that object is of
// another type, as for the player at this device. Callers must check the result.
DummyPlayerController* NetworkBehaviour::Dummy() const {
  return _proxy ? dynamic_cast<DummyPlayerController*>(_proxy->Player()) : nullptr;
}

// --- Attaching and detaching

void NetworkBehaviour::Attached() {
  // The proxy is found by this id, so without one nothing is connected.
  if (Settings.PlayerId.empty())
    return Core::DebugQel::LogError("settings.PlayerId is null or empty!", Core::DebugQel::LogCategory::Multiplayer);
  State().SetTransforms(State().PlayerTransform, &Object(), IsOwner);
  // A guest learns of other players here. The host knows them from their greeting.
  if (!IsOwner && !_manager.IsHost()) _manager.CreateDummyPlayer(Settings.PlayerId);
  // Looked up only after CreateDummyPlayer, so that a guest finds the player he has just learned
  // of.
  _proxy = GetProxy(Settings.PlayerId);
  if (!_proxy) return Core::DebugQel::Log("_proxy is null!", Core::DebugQel::LogCategory::Multiplayer);
  _proxy->SetInitialSettigns(Settings, IsOwner);
  // Must come before the dummy is made: his first position is read through the proxy's entity, and
  // the call that shows his state goes through it as well. Throws if the proxy still holds a
  // different body, and then nothing below runs.
  _proxy->AttachEntity(*this);
  if (!IsOwner) {
    // Listening starts before the body is made. Updates that come in between are not shown, but
    // their values stay in the state, from which InitializeDummyState reads.
    Listen();
    return _manager.InitializeDummyPlayer(_proxy, Settings.PlayerName, Settings.Gender, Settings.Skin);
  }
  auto* player = dynamic_cast<IClientPlayerController*>(_proxy->Player());
  if (!player) return;
  State().SetTransforms(State().CameraTransform, player->CameraTr(), true);
  // The full state goes out before the events are followed. Follow subscribes to no change of
  // health, food, inventory and the like, so those are sent again only when UpdateStatePlayerData
  // is called.
  UpdateStatePlayerData(player->PlayerData());
  UpdateItemInHand(player->ItemInHand());
  UpdateArmors();
  Follow(*player);
}

std::shared_ptr<NetworkPlayerProxy> NetworkBehaviour::GetProxy(const std::string& playerId) const {
  auto proxy = _manager.FindPlayer(playerId);
  if (!proxy)
    Core::DebugQel::LogWarning("Proxy of id# " + playerId + " is null!", Core::DebugQel::LogCategory::Multiplayer);
  return proxy;
}

void NetworkBehaviour::Follow(IClientPlayerController& player) {
  _subscriptions.Add<&NetworkBehaviour::OnItemTaken>(player.OnItemInHandChange, this);
  _subscriptions.Add<&NetworkBehaviour::OnArmorEquiped>(player.ArmorEquiped, this);
  _subscriptions.Add<&NetworkBehaviour::OnNicknameChanged>(player.NicknameChanged, this);
  _subscriptions.Add<&NetworkBehaviour::OnAnimationChanged>(player.AnimationChanged, this);
  _subscriptions.Add<&NetworkBehaviour::SendBowChanged>(player.BowDrawn, this);
  _subscriptions.Add<&NetworkBehaviour::SendPutBlock>(player.BlockPut, this);
  // Body, view or head may be missing; then no head rotation is sent. The head takes a delegate
  // and not a subscription, so clearing _subscriptions does not release it. It is kept in _head
  // for that.
  const EntityGo* view = player.PlayerMob() ? player.PlayerMob()->View() : nullptr;
  if (view && view->HeadController) {
    _head = view->HeadController;
    _head->SetProxy(IHeadController::Proxy::Bind<&NetworkBehaviour::SendHeadRotation>(this));
  }
  if (CameraController* camera = player.Camera()) {
    _subscriptions.Add<&NetworkBehaviour::OnCamTypeChanged>(camera->CamTypeChanged, this);
    // The event reports only changes, so the present camera type is sent once by hand.
    OnCamTypeChanged(int(camera->CamType()));
  }
}

void NetworkBehaviour::Detached() {
  _subscriptions.Clear();
  if (const auto head = std::exchange(_head, {})) head->SetProxy({});
  // The member is emptied first, so Dummy() already gives null while the proxy works. The local
  // pointer keeps the proxy alive during the call, which may end with the manager removing that
  // player.
  if (const auto proxy = std::exchange(_proxy, nullptr)) proxy->DetachEntity(*this);
}

void NetworkBehaviour::OnUpdate() {
  if (IsOwner && _proxy) {
    // The pose is updated before the base class has its turn, so that it finds this frame's
    // position.
    if (_isDigging) SendDig();  // sent with every state while he digs
    _proxy->ParentEntityToPlayer();
  }
  NetworkPlayer::OnUpdate();
}

// --- Sending the state of the player at this device

void NetworkBehaviour::UpdateStatePlayerData(const KitloCore::PlayerData& data) {
  TesselPlayerData& to = State().PlayerData;
  to.SpawnPosition.SetValue(data.SpawnPosition);
  to.RespawnPosition.SetValue(data.RespawnPosition);
  to.PlayerRotation.SetValue(data.PlayerRotation.x);
  to.FoodLevel.SetValue(data.FoodLevel);
  to.SaturationLevel.SetValue(data.SaturationLevel);
  to.ExhaustionLevel.SetValue(data.ExhaustionLevel);
  to.HealthLevel.SetValue(data.HealthLevel);
  to.ArmorLevel.SetValue(data.ArmorLevel);
  to.OxygenLevel.SetValue(data.OxygenLevel);
  to.Absorption.SetValue(data.Absorption);
  to.TotalExperience.SetValue(data.TotalExperience);
  // The record holds a number, the state a yes or no: anything above 0 is sent as true.
  to.IsFlying.SetValue(data.IsFlying > 0);
  to.Dimension.SetValue(int32_t(data.DimensionType));
  // Writes each place up to `end`, so nothing old stays behind. With 5 items and an end of 39,
  // places 0 to 4 get the items and 5 to 38 get `nothing`. Values from `end` on are not sent.
  const auto fill = [](auto& places, const auto& values, auto nothing, int32_t end) {
    for (int32_t i = 0; i < end; ++i) places.SetValue(i, size_t(i) < values.size() ? values[size_t(i)] : nothing);
  };
  fill(to.InventoryItems, data.InventoryItems, ItemData::Undefined, SHIELD_PLACE);
  // The armor list of a record may end before the shield's slot, so its size is checked first.
  to.InventoryItems.SetValue(SHIELD_PLACE, data.ArmorItems.size() > IArmor::LEFT_SHIELD
                                               ? data.ArmorItems[IArmor::LEFT_SHIELD]
                                               : ItemData::Undefined);
  fill(to.HotbarIds, data.HotbarIds, -1, to.HotbarIds.Length);
  to.SelectedId.SetValue(data.SelectedId);
  fill(to.ArmorItems, data.ArmorItems, ItemData::Undefined, to.ArmorItems.Length);
}

void NetworkBehaviour::UpdateItemInHand(const std::shared_ptr<Item>& item) {
  State().ItemInHand.SetValue(DataMapper::Convert(item));
}

// Sends what the body wears, for others to see; the ArmorItems of the record are a separate field.
// All places are sent whichever piece changed. The list of worn items must have at least
// Armors.Length entries, as the index is not checked.
void NetworkBehaviour::UpdateArmors() {
  auto* player = _proxy ? dynamic_cast<IPlayerController*>(_proxy->Player()) : nullptr;
  if (!player || !player->PlayerMob()) return;
  const auto& worn = player->PlayerMob()->Armor()->ArmorItems();
  for (int32_t i = 0; i < State().Armors.Length; ++i) State().Armors.SetValue(i, DataMapper::Convert(worn[size_t(i)]));
}

void NetworkBehaviour::OnNicknameChanged(INetworkPlayer& player) { UpdateNickname(player.Nickname()); }

void NetworkBehaviour::OnAnimationChanged(KitloCore::AnimantionType type, bool isOn) {
  using enum KitloCore::AnimantionType;
  // Only remembered here: OnUpdate sends the dig in each frame until the animation is switched
  // off.
  if (type == Dig) _isDigging = isOn;
  if (type == Attack) SendAttack();
  // A crossbow is shown through the bow's fields, as fully drawn (1) or not at all (0).
  if (type == Crossbow) SendBowChanged(isOn, isOn ? 1 : 0);
}

void NetworkBehaviour::OnCamTypeChanged(int type) { SendCameraInverseMode(type == int(CamType::SC)); }

void NetworkBehaviour::SendBowChanged(bool isShooting, float charge) {
  State().BowIsShooting.SetValue(isShooting);
  State().BowCharge.SetValue(charge);
}

void NetworkBehaviour::SendHit(float damage, Vec3 direction, KitloCore::DamageType type) {
  // The id must turn into a player code, as the event is addressed by it. If it can't, the
  // receiver is 0 and the hit is dropped below.
  HitPlayerEvent evnt = HitPlayerEvent::Create(CodePlayerId(Settings.PlayerId).value_or(0));
  evnt.Damage = damage;
  evnt.Direction = DataMapper::Convert(direction);
  evnt.DamageType = type;
  if (evnt.Receiver) evnt.Send(_manager.Network());
}

// --- Receiving states of other players

void NetworkBehaviour::Listen() {
  // Host and guests register the same set. On a guest the record listeners find no record and do
  // nothing.
  _listeners =
      Listeners<SpawnPositionListener, RespawnPositionListener, PlayerRotationListener, FoodLevelListener,
                SaturationLevelListener, ExhaustionLevelListener, HealthLevelListener, ArmorLevelListener,
                OxygenLevelListener, AbsorptionListener, TotalExperienceListener, IsFlyingListener, DimensionListener,
                InventoryItemsListener, HotbarIdsListener, SelectedIdListener, ArmorItemsListener, ItemInHandListener,
                NicknameListener, ArmorsListener, CameraInverseModeListener, BowIsShootingListener, BowChargeListener>(
          *this);
  // These three carry no value, so they are plain delegates and not listeners to a field.
  State().OnDig.AddListener(Engine::Delegate<>::Bind<&NetworkBehaviour::PlayDigAnimation>(this));
  State().OnAttack.AddListener(Engine::Delegate<>::Bind<&NetworkBehaviour::PlayAttackAnimation>(this));
  State().OnPutBlock.AddListener(Engine::Delegate<>::Bind<&NetworkBehaviour::PlayPutAnimation>(this));
}

std::shared_ptr<KitloCore::PlayerData> NetworkBehaviour::SavedRecord() const {
  return _manager.IsHost() && _proxy ? _manager.Container().GameData()->GetPlayerData(_proxy->PlayerId) : nullptr;
}

// Called when the body has been made and the proxy knows it; before that Dummy() gives null and
// each step would be lost.
void NetworkBehaviour::InitializeDummyState() {
  if (!State().Nickname.Value().empty()) ShowNickname();  // he has another one than when his body was made
  OnItemInHandChanged();
  InitArmorsFromState();
  if (DummyPlayerController* dummy = Dummy())
    State().SetTransforms(State().CameraTransform, dummy->CameraTransform(), false);
  OnInverseModeChanged();
}

void NetworkBehaviour::OnItemInHandChanged() {
  if (DummyPlayerController* dummy = Dummy()) dummy->TakeItemInHand(DataMapper::Convert(State().ItemInHand.Value()));
}

void NetworkBehaviour::InitArmorsFromState() {
  if (DummyPlayerController* dummy = Dummy())
    for (int32_t i = 0; i < State().Armors.Length; ++i)
      dummy->UpdateArmor(i, DataMapper::Convert(State().Armors.GetValue(i)));
}

void NetworkBehaviour::OnInverseModeChanged() {
  if (DummyPlayerController* dummy = Dummy()) dummy->SetCameraInverseMode(State().CameraInverseMode.Value());
}

void NetworkBehaviour::ShowNickname() {
  if (DummyPlayerController* dummy = Dummy()) dummy->SetNickname(State().Nickname.Value());
}

// Flag and charge are separate fields, and a change of either comes here. Both are read each time,
// so the dummy ends up right whichever arrives first.
void NetworkBehaviour::ShowBow() {
  if (DummyPlayerController* dummy = Dummy())
    dummy->EnableBow(State().BowIsShooting.Value(), State().BowCharge.Value());
}

// Unlike the fields, a dig, attack or put that comes before the body exists is not made up for
// later.
void NetworkBehaviour::PlayDigAnimation() {
  if (DummyPlayerController* dummy = Dummy()) dummy->PlayDigAnimation();
}
void NetworkBehaviour::PlayAttackAnimation() {
  if (DummyPlayerController* dummy = Dummy()) dummy->PlayAttackAnimation();
}
void NetworkBehaviour::PlayPutAnimation() {
  if (DummyPlayerController* dummy = Dummy()) dummy->PlayPutAnimation();
}

}  // namespace Qel::Quarvo
