/*
 * Keeps a spectator's body in step with its entity and passes what happens to it on to the parts
 * it is made of. OnPoolInitialize builds shields, hand controller, name, bubble and head once, and
 * the other methods rely on them. UpdateCore then glides the body to the entity's place and turn.
 * Visibility and light go to the base class first and from there to hand, shield, name, bubble and
 * hair. OnPutToPool takes off what he held and wore, so that the next user of the body starts
 * without it.
 */
#include "input/body/SpectatorGO.h"

#include <algorithm>

#include "blocks/Block.h"
#include "engine/assets/Resources.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "entities/movement/MovementController.h"
#include "entities/spectators/Spectator.h"
#include "helpers/game/LocalPlayer.h"
#include "input/body/AboveHead.h"
#include "player/stats/ShieldController.h"
#include "render/objects/Shadow.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

namespace {

// The root of 0.001 is about 0.032, so a gap of 0.03 blocks counts as standing and one of 0.04 as
// walking.
constexpr float STANDS = 0.001f;    // squared blocks to the place told by the network: nearer, he stands
constexpr int LONG_MESSAGE = 60;    // letters, as UTF-16 counts them
constexpr float BIG_BUBBLE = 1.3f;  // scale of the speech bubble from the first long message on
constexpr Engine::Vec3 HEAD_PLACE(0, 1.62f, 0);

// Expects UTF-8 and counts lead bytes only: a following byte adds 0, the lead of a four-byte
// character adds 2 for its surrogate pair, other bytes add 1. An "é" of two bytes gives 1, an
// emoji of four bytes gives 2.
int Utf16Length(const std::string& text) {
  int units = 0;
  for (const char c : text) units += (c & 0xC0) == 0x80 ? 0 : (c & 0xF8) == 0xF0 ? 2 : 1;
  return units;
}

}  // namespace

SpectatorGO::SpectatorGO() = default;
SpectatorGO::~SpectatorGO() = default;

// The shields come before the hand controller, whose constructor is given them. Without the
// template the two viewers stay empty, which is why their users check them first.
void SpectatorGO::OnPoolInitialize(IServiceLocator& container, EntityId id, int variant) {
  PlayerGo::OnPoolInitialize(container, id, variant);
  _shields = std::make_unique<ShieldController>();
  _tpHandController = std::make_unique<Quarvo::TPHandController>(container, *_shields);
  _tpHandController->Init(*this);
  _tpHandController->IsDummy = true;
  if (const auto above = Engine::Resources::Find<Engine::Template>("Player/AboveHead")) {
    const Engine::ObjectRef object = Engine::Instantiate(*above, Engine::ObjectRef(&Object()));
    _nickNameViewer = object->Find<INickNameViewer>(true);
    _cloudMessageViewer = object->Find<ICloudMessageViewer>(true);
  }
  _head = Engine::SceneObject::Create("SpectatorHead", Engine::ObjectRef(&Object()));
  _head->Pose.SetLocalPosition(HEAD_PLACE);
  InitShadow();
}

// The enlarged bubble is not put back here: _isChatViewerBig and the scale go on to the next user
// of the body.
void SpectatorGO::OnPutToPool() {
  PlayerGo::OnPutToPool();
  _tpHandController->SetItem(nullptr);
  _tpHandController->ShowDrawn(false, ItemId::Void);
  _shields->UnequipShield(ShieldType::ShieldLeft);
  ShowShield(false);
  ResetAnimations();
  if (EquipmentManager)
    for (ArmorType type : {ArmorType::Helmet, ArmorType::Chestplate, ArmorType::Leggings, ArmorType::Boots})
      EquipmentManager->EnableArmor(type, ItemMaterial::None, false, false);
}

// A dead spectator is no longer moved, but he still turns and gets light. An entity of another
// kind is moved like a living one.
void SpectatorGO::UpdateCore() {
  Quarvo::Entity* entity = Entity();
  if (!entity) return;
  const auto* spectator = dynamic_cast<const Spectator*>(entity);
  if (!spectator || !spectator->IsDead()) {
    const Engine::Vec3 way = entity->Position() - Position();
    const bool isWalking = Engine::SquaredLength(way) > STANDS;
    // Only a share of the gap is closed in a frame, so he slows down as he comes near, and the
    // last bit below STANDS is left over.
    if (isWalking) Pose().SetPosition(Position() + way * GlideShare());
    isWalking ? PlayWalkState() : PlayIdleState();
    CheckMoveAnimSpeed();
  }
  if (Rotation() != entity->Rotation()) Pose().SetRotation(Engine::Nlerp(Rotation(), entity->Rotation(), GlideShare()));
  // Comes after both place and turn are set, so that the entity is told of the finished pose of
  // this frame.
  entity->OnViewTransformUpdated();
  if (entity->IsVisible()) UpdateLight();
}

// --- Looks

void SpectatorGO::SetIsVisible(bool value) {
  PlayerGo::SetIsVisible(value);
  _tpHandController->SetItemVisibility(value);
  ShowShield(value && _shields->IsEquiped(ShieldType::ShieldLeft));
  SetVisibility(value);
}

void SpectatorGO::UpdateShadowVisibility() {
  // Without an entity only the body's own visibility counts.
  if (_shadow) _shadow->SetActive(IsVisible() && !(Entity() && Entity()->InLiquid()));
}

void SpectatorGO::UpdateLight() {
  SetLight();
  _tpHandController->SetCellLight(CellLight());  // always: a new item in the hand has no light yet
}

// A head that reaches into a block does not make the body dark.
void SpectatorGO::SetLight(uint8_t value) {
  const MovementController* movement = Entity() ? Entity()->MovementController() : nullptr;
  const VoxelPtr head = movement ? movement->HeadPtr() : VoxelPtr();
  // The body and the hand keep the light they had until the head is out of the block. Without an
  // entity or its movement there is no head to ask about, and the light is passed on.
  if (head.HasValue() && head.BlockData().Block().IsCollider()) return;
  PlayerGo::SetLight(value);
  _tpHandController->SetLight(value);
}

// A boy's hair does not fit under a helmet.
void SpectatorGO::CheckHairVisibility(bool visible) {
  const auto& worn = Equipment();
  const bool isUnderHelmet = Id() == EntityId::SpectatorBoy && worn.Helmet && worn.Helmet.IsShown();
  // Hair needs the caller's wish and the body's own visibility, so a call with true does not bring
  // it back on a hidden body.
  if (worn.Hair) worn.Hair.SetShown(visible && IsVisible() && !isUnderHelmet);
}

void SpectatorGO::ShowBow(bool isShooting, float charge) {
  EnableBow(isShooting, charge, _shields->IsEquiped(ShieldType::ShieldLeft),
            _shields->IsActivated(ShieldType::ShieldLeft));
  _tpHandController->ShowDrawn(isShooting, isShooting ? ItemId::Arrow : ItemId::Void);
}

// --- Above his head

void SpectatorGO::SetVisibility(bool isVisible) {
  if (_nickNameViewer) _nickNameViewer->SetIsVisible(isVisible);
  if (_cloudMessageViewer) _cloudMessageViewer->SetIsVisible(isVisible);
  CheckHairVisibility(isVisible);
}

void SpectatorGO::SetNickName(const std::string& nickName, KitloCore::Team team) {
  if (!_nickNameViewer) return;
  const IClientPlayerController* player = LocalPlayer(*_container);
  // Team None is ruled out before the comparison, or two players without a team would pass as
  // comrades.
  _nickNameViewer->Init(nickName, team, team != KitloCore::Team::None && player && player->Team() == uint8_t(team));
}

// The bubble grows at the first message of 60 units, such as 30 emoji of four bytes each, even
// while the chat is off; the flag keeps Enlarge from being called again.
void SpectatorGO::ShowChatMessage(const std::string& message) {
  if (!_cloudMessageViewer) return;
  if (!_isChatViewerBig && Utf16Length(message) >= LONG_MESSAGE) {
    _isChatViewerBig = true;
    _cloudMessageViewer->Enlarge(BIG_BUBBLE);
  }
  if (_container->GameSettings()->ChatStatus()) _cloudMessageViewer->Show(message);
}

}  // namespace Qel::Quarvo
