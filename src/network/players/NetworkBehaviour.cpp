#include "network/players/NetworkBehaviour.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "engine/scene/SceneObject.h"
#include "helpers/game/PlayerCodes.h"
#include "input/body/PlayerMob.h"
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

constexpr float NECK = 1.6f, LOOKS_AHEAD = 10;  // blocks above the feet; blocks to the point at which he looks
constexpr float WORTH_TELLING = 0.1f;           // smallest move of that point that is sent

template <class T>
struct Listener final : ICompressedNetworkDataSubscriber<T>, ICompressedNetworkArrayDataSubscriber<T> {
  explicit Listener(std::function<void()> act) : Act(std::move(act)) {}
  void OnValueUpdated(CompressedNetworkData<T>&) override { Act(); }
  void OnValueUpdated(CompressedNetworkArrayData<T>&, std::span<const int32_t>) override { Act(); }
  const std::function<void()> Act;
};

}  // namespace

struct NetworkBehaviour::Listeners {
  template <class T>
  void Add(CompressedNetworkData<T>& field, std::function<void()> act) {
    field.Subscribe(*Keep<T>(std::move(act)));
  }
  template <class T>
  void Add(CompressedNetworkArrayData<T>& field, std::function<void()> act) {
    field.Subscribe(*Keep<T>(std::move(act)));
  }

 private:
  template <class T>
  Listener<T>* Keep(std::function<void()> act) {
    auto listener = std::make_shared<Listener<T>>(std::move(act));
    _all.push_back(listener);
    return listener.get();
  }
  std::vector<std::shared_ptr<void>> _all;
};

NetworkBehaviour::NetworkBehaviour(Peer2PeerManager& manager) : _manager(manager) {}
NetworkBehaviour::~NetworkBehaviour() = default;

DummyPlayerController* NetworkBehaviour::Dummy() const {
  return _proxy ? dynamic_cast<DummyPlayerController*>(_proxy->Player()) : nullptr;
}

// --- Attaching and detaching

void NetworkBehaviour::Attached() {
  State().SetTransforms(State().PlayerTransform, &Object(), IsOwner);
  // A guest learns of other players here. The host knows them from their greeting.
  if (!IsOwner && !_manager.IsHost()) _manager.CreateDummyPlayer(Settings.PlayerId);
  _proxy = GetProxy(Settings.PlayerId);
  if (!_proxy) return;
  _proxy->SetInitialSettigns(Settings, IsOwner);
  _proxy->AttachEntity(*this);
  Listen();
  if (!IsOwner) return _manager.InitializeDummyPlayer(_proxy, Settings.PlayerName, Settings.Gender, Settings.Skin);
  auto* player = dynamic_cast<IClientPlayerController*>(_proxy->Player());
  if (!player) return;
  State().SetTransforms(State().CameraTransform, player->CameraTr(), true);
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
}

void NetworkBehaviour::Detached() {
  _subscriptions.Clear();
  if (const auto proxy = std::exchange(_proxy, nullptr)) proxy->DetachEntity(*this);
}

void NetworkBehaviour::OnUpdate() {
  auto* player = IsOwner && _proxy ? dynamic_cast<IClientPlayerController*>(_proxy->Player()) : nullptr;
  if (player) {
    if (_isDigging) SendDig();  // sent with every state while he digs
    Pose().SetPosition(player->TrPosition());
    Pose().SetRotation(player->TrRotation());
    if (const Engine::ObjectRef camera = player->CameraTr()) {
      const float ahead = State().CameraInverseMode.Value() ? -LOOKS_AHEAD : LOOKS_AHEAD;
      const Vec3 point = player->TrPosition() + Vec3(0, NECK, 0) + camera->Pose.Forward() * ahead;
      if (Engine::Distance(point, State().HeadRotation.Value()) > WORTH_TELLING) SendHeadRotation(point);
    }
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
  to.IsFlying.SetValue(data.IsFlying > 0);
  to.Dimension.SetValue(int32_t(data.DimensionType));
  const auto fill = [](auto& places, const auto& values, auto nothing, int32_t end) {
    for (int32_t i = 0; i < end; ++i) places.SetValue(i, size_t(i) < values.size() ? values[size_t(i)] : nothing);
  };
  fill(to.InventoryItems, data.InventoryItems, ItemData::Undefined, SHIELD_PLACE);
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

void NetworkBehaviour::UpdateArmors() {
  auto* player = _proxy ? dynamic_cast<IPlayerController*>(_proxy->Player()) : nullptr;
  if (!player || !player->PlayerMob()) return;
  const auto& worn = player->PlayerMob()->Armor()->ArmorItems();
  for (int32_t i = 0; i < State().Armors.Length; ++i) State().Armors.SetValue(i, DataMapper::Convert(worn[size_t(i)]));
}

void NetworkBehaviour::OnNicknameChanged(INetworkPlayer& player) { UpdateNickname(player.Nickname()); }

void NetworkBehaviour::OnAnimationChanged(KitloCore::AnimantionType type, bool isOn) {
  using enum KitloCore::AnimantionType;
  if (type == Dig) _isDigging = isOn;
  if (type == Attack) SendAttack();
  if (type == Put) SendPutBlock();
  if (type == Shoot || type == Crossbow) SendBowChanged(isOn, isOn ? 1 : 0);
}

void NetworkBehaviour::SendBowChanged(bool isShooting, float charge) {
  State().BowIsShooting.SetValue(isShooting);
  State().BowCharge.SetValue(charge);
}

void NetworkBehaviour::SendHit(float damage, Vec3 direction, KitloCore::DamageType type) {
  HitPlayerEvent evnt = HitPlayerEvent::Create(CodePlayerId(Settings.PlayerId).value_or(0));
  evnt.Damage = damage;
  evnt.Direction = DataMapper::Convert(direction);
  evnt.DamageType = type;
  if (evnt.Receiver) evnt.Send(_manager.Network());
}

// --- Receiving states of other players

void NetworkBehaviour::Listen() {
  _listeners = std::make_unique<Listeners>();
  if (IsOwner) return;
  TesselPlayerData& from = State().PlayerData;
  // The host saves the data of his guests. It passes through the same checks as a saved file.
  const auto keep = [this](auto& field, auto copy) {
    _listeners->Add(field, [this, copy] {
      if (!_manager.IsHost() || !_proxy) return;
      const auto record = _manager.Container().GameData()->GetPlayerData(_proxy->PlayerId);
      copy(*record, State().PlayerData);
      PlayerSerializer::Correct(*record);
    });
  };
  using Record = KitloCore::PlayerData;
  using Told = TesselPlayerData;
  keep(from.SpawnPosition, [](Record& r, Told& t) { r.SpawnPosition = t.SpawnPosition.Value(); });
  keep(from.RespawnPosition, [](Record& r, Told& t) { r.RespawnPosition = t.RespawnPosition.Value(); });
  keep(from.PlayerRotation, [](Record& r, Told& t) { r.PlayerRotation = {t.PlayerRotation.Value(), 0, 0}; });
  keep(from.FoodLevel, [](Record& r, Told& t) { r.FoodLevel = t.FoodLevel.Value(); });
  keep(from.SaturationLevel, [](Record& r, Told& t) { r.SaturationLevel = t.SaturationLevel.Value(); });
  keep(from.ExhaustionLevel, [](Record& r, Told& t) { r.ExhaustionLevel = t.ExhaustionLevel.Value(); });
  keep(from.HealthLevel, [](Record& r, Told& t) { r.HealthLevel = t.HealthLevel.Value(); });
  keep(from.ArmorLevel, [](Record& r, Told& t) { r.ArmorLevel = t.ArmorLevel.Value(); });
  keep(from.OxygenLevel, [](Record& r, Told& t) { r.OxygenLevel = t.OxygenLevel.Value(); });
  keep(from.Absorption, [](Record& r, Told& t) { r.Absorption = t.Absorption.Value(); });
  keep(from.TotalExperience, [](Record& r, Told& t) { r.TotalExperience = t.TotalExperience.Value(); });
  keep(from.IsFlying, [](Record& r, Told& t) { r.IsFlying = t.IsFlying.Value(); });
  // The dimension is not taken over, because shared games stay in the upper one.
  keep(from.InventoryItems, [](Record& r, Told& t) {
    r.InventoryItems.clear();
    for (int32_t i = 0; i < SHIELD_PLACE; ++i)
      if (const ItemData& item = t.InventoryItems.GetValue(i); item.ItemId != ItemId::Void)
        r.InventoryItems.push_back(item);
    r.ArmorItems.resize(IArmor::SLOTS, ItemData::Undefined);
    r.ArmorItems[IArmor::LEFT_SHIELD] = t.InventoryItems.GetValue(SHIELD_PLACE);
  });
  keep(from.HotbarIds, [](Record& r, Told& t) {
    r.HotbarIds.clear();
    for (int32_t i = 0; i < t.HotbarIds.Length; ++i)
      if (t.HotbarIds.GetValue(i) >= 0) r.HotbarIds.push_back(t.HotbarIds.GetValue(i));
  });
  keep(from.SelectedId, [](Record& r, Told& t) { r.SelectedId = t.SelectedId.Value(); });
  keep(from.ArmorItems, [](Record& r, Told& t) {
    r.ArmorItems.resize(IArmor::SLOTS, ItemData::Undefined);
    for (int32_t i = 0; i < t.ArmorItems.Length; ++i) r.ArmorItems[size_t(i)] = t.ArmorItems.GetValue(i);
  });

  _listeners->Add(State().ItemInHand, [this] { OnItemInHandChanged(); });
  _listeners->Add(State().Nickname, [this] {
    if (_proxy && _proxy->Player()) _proxy->Player()->SetNickname(State().Nickname.Value());
  });
  _listeners->Add(State().Armors, [this] { InitArmorsFromState(); });
  _listeners->Add(State().CameraInverseMode, [this] { OnInverseModeChanged(); });
  _listeners->Add(State().BowIsShooting, [this] { OnBowChanged(); });
  _listeners->Add(State().BowCharge, [this] { OnBowChanged(); });
  State().OnDig.AddListener(Engine::Delegate<>::Bind<&NetworkBehaviour::PlayDigAnimation>(this));
  State().OnAttack.AddListener(Engine::Delegate<>::Bind<&NetworkBehaviour::PlayAttackAnimation>(this));
  State().OnPutBlock.AddListener(Engine::Delegate<>::Bind<&NetworkBehaviour::PlayPutAnimation>(this));
}

void NetworkBehaviour::InitializeDummyState() {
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

void NetworkBehaviour::OnBowChanged() {
  if (DummyPlayerController* dummy = Dummy())
    dummy->EnableBow(State().BowIsShooting.Value(), State().BowCharge.Value());
}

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
