/*
 * Shows a player through an instantiated body template and its animator. Init stores the
 * template's name and sets up the view; InitEntityCloneData then hangs the body below this object
 * and connects arms, head and the animator's end-of-state event. After that, PlaceAt moves the
 * whole, SetMoveState writes the lasting pose, and the arm methods lay their gestures over it.
 * Pose, speed and side are remembered, because later calls build on them. Without an animator the
 * pose is still stored, and a death still reports its end.
 */
#include "input/body/PlayerGo.h"

#include <cmath>
#include <utility>

#include "engine/anim/Animator.h"
#include "engine/assets/Resources.h"
#include "engine/frame/Time.h"
#include "engine/gfx/DebugDraw.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "entities/EntitySettings.h"
#include "entities/LivingCreature.h"
#include "entities/effects/IEffectManager.h"
#include "entities/movement/MovementController.h"
#include "entities/views/BodyShadow.h"
#include "helpers/values/Conversions.h"
#include "input/body/HeadController.h"
#include "input/body/StepSpeed.h"
#include "input/camera/CameraController.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/DebugContainer.h"
#include "shell/settings/IGameSettings.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"

namespace Qel::Quarvo {

using Engine::Delegate;
using Engine::Param;
using Engine::StateId;
using Engine::Vec3;

namespace {

const Engine::ParamId& PoseParam() {
  static const Engine::ParamId param = Param("Pose");
  return param;
}
const Engine::ParamId& PaceParam() {
  static const Engine::ParamId param = Param("MoveMultiplier");
  return param;
}
const Engine::ParamId& SideParam() {
  static const Engine::ParamId param = Param("Side");
  return param;
}

void DrawChunkBounds(Vec3 inside) {
  constexpr Engine::Color YELLOW{1, 0.92f, 0.016f, 1};
  const Vec3 corner = ToV3(BlockHelper::WorldToChunkPosition(ToV3i(inside)), 0) - Vec3(0.5f);
  Engine::DebugDraw::Box({corner, corner + Vec3(Chunk::SIZE_X, Chunk::SIZE_Y, Chunk::SIZE_Z)}, YELLOW);
}

}  // namespace

void PlayerGo::Init(IServiceLocator& container, const std::string& body) {
  // Has to be set before InitEntityCloneData runs, which loads the template by this name and adds
  // no body when it is empty.
  _body = body;
  Object().Layer = uint8_t(LayerType::Player);
  OnPoolInitialize(container, EntityId::Player, 0);
  Engine::SetLayer(&Object(), uint8_t(LayerType::Player), true);
  SetHairColor();
}

void PlayerGo::InitEntityCloneData(int prefabVariant) {
  if (const auto body = _body.empty() ? nullptr : Engine::Resources::Load<Engine::Template>(_body))
    Engine::Instantiate(*body, Engine::ObjectRef(&Object()));
  EquipedEntityGo::InitEntityCloneData(prefabVariant);
  // Without an animator _arms stays empty, so its calls do nothing, and neither a head controller
  // nor the end-of-state event is set up here.
  if (_animator) {
    _arms = PlayerArms(_animator);
    if (const Engine::ObjectRef neck = _animator->Object().Child("Head"))
      HeadController = neck->Add<Quarvo::HeadController>(Engine::ObjectRef(&Object()));
    _animator->StateEnded.Add(Delegate<StateId>::Bind<&PlayerGo::OnStateEnded>(this));
  }
}

void PlayerGo::OnDestroy() {
  // Undoes the Add in InitEntityCloneData with the same binding, or the animator could call a view
  // that is gone.
  if (_animator) _animator->StateEnded.Remove(Delegate<StateId>::Bind<&PlayerGo::OnStateEnded>(this));
  EquipedEntityGo::OnDestroy();
}

void PlayerGo::PlaceAt(Vec3 position, const Engine::Quat& rotation) {
  if (DebugContainer::DrawPlayerChunkBoundsEnabled) DrawChunkBounds(position);
  // While updates are off, place, light and shadow stay as they were; only the debug box above is
  // still drawn.
  if (!EnableUpdate) return;
  Pose().SetPosition(position);
  Pose().SetRotation(rotation);
  if (IsVisible()) SetLight();
  UpdateShadowVisibility();
}

void PlayerGo::InitShadow() {
  // On weak devices _shadow stays null, which UpdateShadowVisibility allows for.
  if (_container->GameSettings()->GetPerformance() <= DevicePerformance::Low) return;
  if (!_shadow) _shadow = std::make_unique<BodyShadow>(*_container, *this);
  _shadow->SetScale(1, 1, false);
}

// The player sees the shadows of others, and his own only from outside.
void PlayerGo::UpdateShadowVisibility() {
  const auto* creature = dynamic_cast<const LivingCreature*>(Entity());
  if (!_shadow || !creature) return;
  const bool isInvisible = creature->Effects() && creature->Effects()->IsInvisible();
  const bool isFlying = creature->MovementController()->State() == StateKind::Soar;
  const auto camera = CameraController::Instance();
  const bool isSeen = camera && camera->CamType() != CamType::FPC;
  _shadow->SetActive(isSeen && IsVisible() && !isInvisible && !isFlying && !creature->InLiquid());
}

// --- Poses

void PlayerGo::SetMoveState(MoveAnimState state, float speed, int side) {
  _state = state;
  _speed = speed;
  _side = side;
  if (!_animator) return;
  _animator->SetInt(PoseParam(), int(state));
  _animator->SetInt(SideParam(), side);
  // The pace is relative to walking: 1 at walk speed, 0.5 at half of it, and negative for a
  // negative speed.
  _animator->SetFloat(PaceParam(), speed / EntitySettings::GetInfo(EntityId::Player).MovementData.WalkSpeed);
}

void PlayerGo::CheckMoveAnimSpeed() {
  // The exchange stores the new place and yields the old one, so each call measures the way since
  // the last. A way of 0.1 blocks in 0.02 seconds makes 5 blocks a second; a frame without
  // duration keeps the old pace instead of dividing by zero.
  const Vec3 place = Position(), way = place - std::exchange(_lastPlace, place);
  if (const float delta = Engine::Time::Delta(); delta > 0)
    SetMoveState(_state, StepSpeed(way / delta, Rotation()), StepSide(way, Rotation()));
}

void PlayerGo::EnableBow(bool isShooting, float charge, bool isShieldEquipped, bool isShieldActive) {
  _arms.PlayBow(isShooting, charge);
  _arms.RaiseShield(isShieldActive);
  ShowShield(isShieldEquipped && !isShooting);
}

void PlayerGo::ResetAnimations() {
  // Dropped first, so that a death still playing cannot report its end after the reset.
  _onDeathFinished = nullptr;
  if (_animator) _animator->Reset();
  SetMoveState(MoveAnimState::Idle);
}

void PlayerGo::PlayDeath(std::function<void()> onFinish) {
  _onDeathFinished = std::move(onFinish);
  SetMoveState(MoveAnimState::Dead);
  // No animation will end here, so the end is reported at once.
  if (!_animator) OnStateEnded({});
}

void PlayerGo::OnStateEnded(StateId) {
  // The member is emptied before the call: the callback runs once, and may itself start another
  // death without its new callback being wiped.
  if (_state == MoveAnimState::Dead && _onDeathFinished) std::exchange(_onDeathFinished, nullptr)();
}

// --- Looks

void PlayerGo::LoadLocalTextures(Engine::TexturePtr skin, Engine::Color hair) {
  SetTexture(std::move(skin));
  SetHairColorFromSkinData(hair);
}

void PlayerGo::SetTexture(Engine::TexturePtr skin) {
  if (Allbody()) Allbody().SetTexture(std::move(skin));
}

void PlayerGo::SetHairColorFromSkinData(Engine::Color color) {
  _hairColor = color;
  SetHairColor();
}

void PlayerGo::SetHairColor() {
  if (Equipment().Hair) Equipment().Hair.SetColor(_hairColor);
}

// A boy's hair does not fit under a helmet.
void PlayerGo::CheckHairVisibility(bool visible) {
  const auto* creature = dynamic_cast<const LivingCreature*>(Entity());
  const bool isInvisible = creature && creature->Effects() && creature->Effects()->IsInvisible();
  // The end of the template's name decides whether a shown helmet hides the hair.
  const bool isUnderHelmet = Equipment().Helmet && Equipment().Helmet.IsShown() && _body.ends_with("Boy");
  if (Equipment().Hair) Equipment().Hair.SetShown(visible && !isInvisible && !isUnderHelmet);
}

void PlayerGo::ShowShield(bool show) {
  if (Equipment().Shield) Equipment().Shield.SetShown(show);
}

}  // namespace Qel::Quarvo
