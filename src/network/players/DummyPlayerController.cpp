/*
 * Moves and dresses the figure of another player from what the network tells of him. Init has to
 * come first: it takes a body from the pools and subscribes to the events of the world. From then
 * on FollowFriend copies the pose of the proxy to this object and the body in each late update,
 * and OnTick compares that pose with the last known cell and chunk and raises events when they
 * differ. The remaining methods pass equipment and animations to the body, and skip it when there
 * is none.
 */
#include "network/players/DummyPlayerController.h"

#include <cmath>

#include "audio/skins/SkinsManager.h"
#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "engine/scene/SceneObject.h"
#include "engine/text/WrittenText.h"
#include "entities/EntityPools.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/Conversions.h"
#include "items/Item.h"
#include "kitlo/records/PlayerData.h"
#include "network/players/NetworkPlayerProxy.h"
#include "shell/EventManager.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IClientPlayerController.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;
using KitloCore::ArmorType;

namespace {

constexpr float HEAD_JUMPS = 25;              // squared blocks: over longer distances the head jumps
constexpr float HEAD_SPEED = 8;               // share of the way that the head glides in a second
constexpr double DIGS_ON = 0.4;               // s that he digs on after the last state that said so
constexpr float WALKS = 0.00001f;             // squared blocks between two frames: more means walking
constexpr float WIDTH = 0.5f, HEIGHT = 2.1f;  // blocks to each side of the body, and above its feet

}  // namespace

void DummyPlayerController::Init(IServiceLocator& container, const std::string& id, const std::string& nickName,
                                 int gender, int skin) {
  _container = &container;
  _playerId = id;
  _gender = uint8_t(gender);
  _skin = skin;
  _record = container.GameData()->GetPlayerData(id);
  const EntityId kind = gender == 1 ? EntityId::SpectatorBoy : EntityId::SpectatorGirl;
  // If the pool gives no such figure, the controller goes on without a body: it is still
  // registered and still reports its position.
  if (auto* body = dynamic_cast<SpectatorGO*>(container.EntityPools()->GetEntityGo(kind, 0))) {
    _body = Engine::Ref<SpectatorGO>(body);
    body->SetPlayerDummy(this);
    body->Indestructible = true;
    body->SetIsVisible(true);
    body->SetVisibility(true);
  }
  SetNickname(nickName);
  _cameraTransform = Engine::SceneObject::Create("CameraTransform", &Object());
  if (container.SkinsManager())
    _subscriptions.Add<&DummyPlayerController::UpdateViewData>(container.SkinsManager()->Initialized, this);
  // These subscriptions last until the game is left, while AttachWorldEvents keeps those for a
  // single world apart, so that they can be renewed with each world.
  _subscriptions.Add<&DummyPlayerController::OnEjectedGame>(container.EjectedGame, this);
  _subscriptions.Add<&DummyPlayerController::AttachWorldEvents>(container.World()->WorldBuilded, this);
  _subscriptions.Add<&DummyPlayerController::DetachWorldEvents>(container.World()->WorldDestroyed, this);
  // Both positions are set before the player is announced, so listeners of the registration find
  // them filled.
  FollowChunkPos();
  FollowWorldPos();
  container.EventManager()->RaisePlayerRegistered(*this);
  OnPlayerInited.Raise(*this);
}

void DummyPlayerController::OnEjectedGame() {
  _subscriptions.Clear();
  DetachWorldEvents();
}

void DummyPlayerController::OnDestroy() {
  // Events stop first, then the others are told, and the body goes last, so it still exists while
  // listeners handle the farewell. The container is null if Init never ran.
  OnEjectedGame();
  if (EventManager* events = _container ? _container->EventManager() : nullptr) events->RaisePlayerDisposed(*this);
  if (_body) _body->Dispose();
}

void DummyPlayerController::AttachWorldEvents() {
  // Without this, a world built twice in a row would have the handlers run twice per event.
  DetachWorldEvents();
  _world.Add<&DummyPlayerController::OnTick>(_container->VantorEvents()->OnTick, this);
  _world.Add<&DummyPlayerController::FollowFriend>(_container->VantorEvents()->OnLateUpdate, this);
}

// --- Position

Vec3 DummyPlayerController::TrPosition() const { return Pose().Position(); }
glm::quat DummyPlayerController::TrRotation() const { return Pose().Rotation(); }

void DummyPlayerController::OnTick(int64_t) {
  FollowWorldPos();
  FollowChunkPos();
}

void DummyPlayerController::FollowWorldPos() {
  const Vector3i place = ToV3i(TrPosition());
  if (place == _currentWorldPos) return;
  // Raised before the field changes, so a listener that reads the current position during the
  // event still sees the old one.
  OnPlayerWorldPosChange.Raise(*this, _currentWorldPos, place);
  _currentWorldPos = place;
}

void DummyPlayerController::FollowChunkPos() {
  const Vec3 place = TrPosition();
  // The corner of the chunk in blocks, with height 0. Rounding down matters for negative places: x
  // = -5 gives -1 and thus -16, where cutting off the fraction would give 0. For x = 37.5 it is
  // 32.
  const Vector3i corner(int(std::floor(place.x / 16)) * 16, 0, int(std::floor(place.z / 16)) * 16);
  if (corner == _currentChunkPos) return;
  OnPlayerChunkPosChange.Raise(*this, _currentChunkPos, corner);
  _currentChunkPos = corner;
}

void DummyPlayerController::FollowFriend() {
  const Vec3 place = _proxy.Entity.GetPosition();
  Pose().SetPosition(place);
  Pose().SetRotation(_proxy.Entity.GetRotation());
  SpectatorGO* body = Body();
  if (!body) return;
  body->PlaceAt(place, Pose().Rotation());
  // The body is told only when its visibility changes, not in every frame.
  if (const bool isShown = !IsAroundCamera(); isShown != std::exchange(_isShown, isShown)) body->SetIsVisible(isShown);
  if (const auto head = body->HeadController) {
    const Vec3 now = head->LookAtPosition(), then = _proxy.Entity.GetHeadRotation();
    // The value is used as the point that the head looks at, in spite of its name. A squared
    // distance of 25 means that a target more than 5 blocks from the present one is taken over at
    // once.
    const bool isFar = Engine::SquaredLength(then - now) > HEAD_JUMPS;
    // At 60 frames a second the head covers about 0.13 of the remaining way per frame. From 0.125
    // s per frame on the share is held at 1, or the head would shoot past its target.
    head->SetPosition(isFar ? then : Engine::Lerp(now, then, std::min(HEAD_SPEED * Engine::Time::Delta(), 1.0f)));
    head->Turn();
  }
  // Zero stands for not digging. PlayDigAnimation relies on it to tell a new start from a
  // continued one.
  if (_digsUntil > 0 && Engine::Time::Real() > _digsUntil) {
    _digsUntil = 0;
    body->PlayDigAnimation(false);
  }
  // Compares with the place of the last frame and stores the new one in the same step. The
  // threshold is a movement of about 0.003 blocks.
  const bool isWalking = Engine::SquaredLength(place - std::exchange(_prevPosition, place)) > WALKS;
  isWalking ? body->PlayWalkState() : body->PlayIdleState();
  body->CheckMoveAnimSpeed();
  body->UpdateLight();
}

// Whether the camera is inside this player's body, which is hidden then, because one would see the inside of his head.
bool DummyPlayerController::IsAroundCamera() const {
  IClientPlayerController* player = LocalPlayer(*_container);
  const Engine::ObjectRef camera = player ? player->CameraTr() : Engine::ObjectRef();
  // Without a local player or a camera the body stays visible.
  if (!camera) return false;
  const Vec3 offset = camera->Pose.Position() - TrPosition();
  // The space is a box that does not turn with the body. A camera 0.3 and 0.4 to the sides and 1.6
  // above the feet is inside, and one 0.6 to a side is not.
  return std::max(std::abs(offset.x), std::abs(offset.z)) < WIDTH && offset.y > -WIDTH && offset.y < HEIGHT;
}

// --- What the player holds and wears

void DummyPlayerController::SetNickname(const std::string& name) {
  _nickname = Engine::CleanName(name);
  if (SpectatorGO* body = Body()) body->SetNickName(_nickname, KitloCore::Team::None);
  // Raised even without a body, since the name is stored in any case.
  NicknameChanged.Raise(*this);
}

void DummyPlayerController::UpdateViewData() {
  SpectatorGO* body = Body();
  if (!body) return;
  // Needs the skins manager, which is why Init subscribes this method only if there is one.
  const SkinMapValue& skin = _container->SkinsManager()->SkinDatas(_gender).Get(_skin);
  body->SetTexture(skin.Texture());
  body->SetHairColorFromSkinData(skin.HairColor);
}

void DummyPlayerController::TakeItemInHand(std::shared_ptr<Item> item) {
  // The item is not kept here, so without a body it is lost.
  if (SpectatorGO* body = Body()) body->TPHandController().SetItem(std::move(item));
}

ArmorType DummyPlayerController::GetArmorTypeFromIndex(int index) {
  constexpr ArmorType TYPES[] = {ArmorType::Boots, ArmorType::Leggings, ArmorType::Chestplate, ArmorType::Helmet};
  // Slots count from the feet up, 0 for boots to 3 for the helmet. Any other index gives None,
  // which UpdateArmor ignores.
  return index >= 0 && index < 4 ? TYPES[index] : ArmorType::None;
}

void DummyPlayerController::UpdateArmor(int index, const std::shared_ptr<Item>& item) {
  const ArmorType type = GetArmorTypeFromIndex(index);
  SpectatorGO* body = Body();
  if (type == ArmorType::None || !body || !body->EquipmentManager) return;
  // No item means that the piece is taken off: the material is None and both flags are false.
  body->EquipmentManager->EnableArmor(type, item ? item->ItemProperties.Armor.ItemMaterial : ItemMaterial::None,
                                      item && item->ItemProperties.Enchantment.IsActive(), item != nullptr);
}

void DummyPlayerController::ShowMessage(const std::string& message) {
  if (SpectatorGO* body = Body()) body->ShowChatMessage(message);
}
// The player digs as long as new states say so.
void DummyPlayerController::PlayDigAnimation() {
  // The animation starts only if none is running, as starting it with every state would set it
  // back again and again.
  if (SpectatorGO* body = Body(); body && _digsUntil == 0) body->PlayDigAnimation(true);
  // Each state moves the end further: with states at 10.0 s and 10.3 s he digs until 10.7 s, when
  // FollowFriend stops him.
  _digsUntil = Engine::Time::Real() + DIGS_ON;
}
void DummyPlayerController::PlayAttackAnimation() {
  if (SpectatorGO* body = Body()) body->PlayAttackAnimation();
}
void DummyPlayerController::PlayPutAnimation() {
  if (SpectatorGO* body = Body()) body->PlayPutAnimation();
}
void DummyPlayerController::EnableBow(bool isShooting, float charge) {
  if (SpectatorGO* body = Body()) body->ShowBow(isShooting, charge);
}
void DummyPlayerController::EnableQuiver(bool enable) {
  // The quiver is a part that the figure may lack.
  if (const SpectatorGO* body = Body(); body && body->Equipment().Quiver) body->Equipment().Quiver.SetShown(enable);
}
void DummyPlayerController::SetCameraInverseMode(bool value) {
  if (SpectatorGO* body = Body(); body && body->HeadController) body->HeadController->SetInverseMode(value);
}

}  // namespace Qel::Quarvo
