/*
 * Keeps the body of an entity in the scene: its model, colours, layer, shadow and place. A view
 * gets its model once, in OnPoolInitialize, and then goes round through OnGetFromPool, SetEntity
 * and OnPutToPool, so what one user changes has to be undone for the next. While it has an entity,
 * OnLateUpdate lets the pose glide after it, refreshes the light and checks whether the camera
 * stands inside. Without an entity it stays where it is.
 */
#include "entities/views/EntityGo.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/DebugQel.h"
#include "engine/anim/Animator.h"
#include "engine/assets/Resources.h"
#include "engine/audio/AudioClip.h"
#include "engine/frame/Time.h"
#include "engine/fx/ParticleSystem.h"
#include "engine/gfx/Camera.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "entities/EntityDummyBehaviour.h"
#include "entities/EntityPools.h"
#include "entities/LivingCreature.h"
#include "entities/effects/IEffectManager.h"
#include "entities/movement/MovementController.h"
#include "entities/vehicles/IVehicle.h"
#include "entities/views/AnimProp.h"
#include "entities/views/BodyShadow.h"
#include "entities/views/EntityGOUpdater.h"
#include "entities/views/FireParticleSystemComponent.h"
#include "entities/views/PrefabManager.h"
#include "helpers/game/EntityKinds.h"
#include "helpers/game/LocalPlayer.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CamType.h"
#include "input/camera/CameraController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/INetworkPlayer.h"
#include "shell/ports/SoundEntityType.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/DayNightTimeManager.h"
#include "world/IWorld.h"
#include "world/light/LightController.h"

namespace Qel::Quarvo {

using Engine::Color;
using Engine::Quat;
using Engine::Vec3;

namespace {

constexpr float GLIDE = 0.2f;  // of the way, in each of 60 frames a second

}  // namespace

EntityGo::EntityGo() = default;
EntityGo::~EntityGo() = default;

bool EntityGo::SetField(std::string_view name, std::string_view value) {
  if (name != "id") return Component::SetField(name, value);
  // A name that is no entity id gives NotSet, and the field still counts as handled.
  _id = KitloCore::FromName<EntityId>(value).value_or(EntityId::NotSet);
  return true;
}

// --- The pool

void EntityGo::OnPoolInitialize(IServiceLocator& container, EntityId id, int variant) {
  _container = &container;
  _id = id;
  // The layer to which ChangeLayer and OnPutToPool return, since Object().Layer itself is
  // overwritten meanwhile.
  _layer = Object().Layer;
  _cry = Engine::Resources::Find<Engine::AudioClip>("Cries/" + KitloCore::ToString(id) + "Hurt");
  InitEntityCloneData(variant);
  SetAdditionalColor({1, 1, 1, 1});
}

void EntityGo::InitEntityCloneData(int prefabVariant) {
  PrefabManager* prefabs = _container->PrefabManager();
  const PrefabManager::Templates looks = prefabs ? prefabs->GetEntityPrefabs(_id) : PrefabManager::Templates();
  // Numbers beyond the last look wrap round: with three looks, 5 gives 5 % 3 = 2, and a negative
  // number gives 0. The test for an empty list also guards the division.
  _prefabVariant = looks.empty() ? 0 : std::max(prefabVariant, 0) % int(looks.size());
  if (!looks.empty()) Engine::Instantiate(*looks[size_t(_prefabVariant)], Engine::ObjectRef(&Object()));
  // Collected after the model was instantiated, as its pieces belong to the list. Colours go to
  // the first entry, so the order matters.
  EntityRenderers.clear();
  for (const Engine::Ref<Engine::BodyRenderer>& body : Object().FindAll<Engine::BodyRenderer>(true))
    for (const Engine::PieceRef& piece : body->Pieces()) EntityRenderers.push_back(piece);
  _animator = Object().Find<Engine::Animator>(true);
}

void EntityGo::OnGetFromPool() {
  EntityGOUpdater::ActiveItems.push_back(this);
  _lastLightLevel = 0;
  Pose().SetPosition({0, -1, 0});
  Object().SetActive(true);
  SetScale(false);  // it may have been a child's
  if (_animator) _animator->Reset();
}

void EntityGo::OnPutToPool() {
  std::erase(EntityGOUpdater::ActiveItems, this);
  // A view that is returned in the middle of a blink would otherwise keep the blink colour for its
  // next user.
  if (_blinkLeft > 0) SetAdditionalColor(_colorBeforeBlink);
  _blinkLeft = 0;
  if (std::exchange(_holdsCamera, false)) Engine::SetLayer(&Object(), uint8_t(_layer), true);
  if (FireParticleSystem) FireParticleSystem->Stop(true, Engine::ParticleStop::Clear);
  if (_shadow) _shadow->SetActive(false);
  if (_animator) {
    _animator->SetBool(AnimProp().DeadId, false);
    _animator->SetBool(AnimProp().SitId, false);
  }
  Object().SetActive(false);
  Pose().SetPosition(CachePos);
  Pose().SetLocalScale(Vec3(1));
  _lastLightLevel = 0;
  _entity = nullptr;
  _dummy = nullptr;
}

void EntityGo::Dispose() {
  // Lets go of the entity first, so that nothing follows it any more even if there are no pools to
  // take the view back.
  SetEntity(nullptr);
  Indestructible = false;
  if (EntityPools* pools = _container->EntityPools()) pools->Put(*this);
}

void EntityGo::OnStart() {
  // Without the jump the view would be seen gliding in from the place where OnGetFromPool put it.
  JumpToPosition();
  ChangeLayer();
}

void EntityGo::OnDestroy() {
  // ActiveItems holds bare pointers, and EntityGOUpdater would follow this one after the view is
  // gone.
  std::erase(EntityGOUpdater::ActiveItems, this);
  _entity = nullptr;
}

void EntityGo::SetEntity(Quarvo::Entity* entity) {
  // Set before InitShadow, which reads the entity without checking it. Null merely lets go: shadow
  // and flames are left to OnPutToPool.
  _entity = entity;
  if (!entity) return;
  InitShadow();
  if (auto* flames = entity->GetQelComponent<FireParticleSystemComponent>()) flames->InitParticle();
}

// --- Place

Vec3 EntityGo::Position() const { return Pose().Position(); }
Quat EntityGo::Rotation() const { return Pose().Rotation(); }

void EntityGo::JumpToPosition() {
  Quarvo::Entity* entity = _entity.Get();
  if (!entity) return;
  Pose().SetPosition(entity->Position());
  Pose().SetRotation(entity->Rotation());
  entity->OnViewTransformUpdated();
  if (entity->IsVisible()) SetLight();
}

void EntityGo::OnLateUpdate() {
  // Time is subtracted only while a blink runs, so the colour is put back once, in the frame in
  // which the rest reaches zero or less.
  if (_blinkLeft > 0 && (_blinkLeft -= Engine::Time::Delta()) <= 0) SetAdditionalColor(_colorBeforeBlink);
  UpdateCore();
}

// Makes the glide independent of the frame rate. At 60 frames a second the share is 1 - 0.8 = 0.2.
// At 30 it is 1 - 0.8 * 0.8 = 0.36, just what two of the shorter frames cover together.
float EntityGo::GlideShare() { return 1 - std::pow(1 - GLIDE, 60 * Engine::Time::Delta()); }

void EntityGo::UpdateCore() {
  Quarvo::Entity* entity = _entity.Get();
  if (!entity) return;
  const float share = GlideShare();
  if (Position() != entity->Position()) Pose().SetPosition(Engine::Lerp(Position(), entity->Position(), share));
  if (Rotation() != entity->Rotation()) Pose().SetRotation(Engine::Nlerp(Rotation(), entity->Rotation(), share));
  // Comes after the pose was moved, so that whoever listens finds the new place and not that of
  // the last frame.
  entity->OnViewTransformUpdated();
  if (entity->IsVisible()) SetLight();
  const bool heldCamera = _holdsCamera;
  _holdsCamera = HoldsCamera();
  if (heldCamera != _holdsCamera) ChangeLayer();
}

// --- Looks

// Whether the player's camera stands in the body: there one would see its clothes from within. What he rides is always
// seen.
bool EntityGo::HoldsCamera() const {
  constexpr float FAR = 5;  // blocks
  const auto camera = CameraController::Instance();
  if (!camera || EntityRenderers.empty()) return false;
  const Vec3 eye = camera->Pose().Position();
  // A cheap test by distance, which spares far bodies the look at the player and the bounds.
  if (Engine::SquaredLength(eye - Position()) > FAR * FAR) return false;
  const PlayerMob* player = LocalBody(*_container);
  IVehicle* vehicle = player ? player->Vehicle() : nullptr;
  if (vehicle && &vehicle->Entity() == _entity.Get()) return false;
  const Engine::Ref<Engine::BodyRenderer> body = EntityRenderers.front().Body();
  // The picture begins at the near plane, not at the eye, so a point that far ahead is tested too:
  // it can be inside the body while the eye is still outside.
  return body->Contains(eye) || body->Contains(eye + camera->Pose().Forward() * camera->MainCamera()->Near);
}

void EntityGo::SetIsVisible(bool value) {
  _isVisible = value;
  for (const Engine::PieceRef& piece : EntityRenderers) piece.SetShown(value);
  UpdateShadowVisibility();
}

void EntityGo::UpdateShadowVisibility() {
  const Quarvo::Entity* entity = _entity.Get();
  // Has to be called again when one of these conditions changes. Without an entity the shadow is
  // left as it is.
  if (_shadow && entity) _shadow->SetActive(IsVisible() && !entity->InLiquid() && entity->Info().HasShadow);
}

void EntityGo::InitShadow() {
  // Needs an entity: SetEntity calls this after setting one.
  const Quarvo::Entity& entity = *_entity.Get();
  if (_container->GameSettings()->GetPerformance() <= DevicePerformance::Low || !entity.Info().HasShadow) {
    // The view may still have a shadow from an earlier user of the pool, so it is switched off and
    // kept.
    if (_shadow) _shadow->SetActive(false);
    return;
  }
  if (!_shadow) _shadow = std::make_unique<BodyShadow>(*_container, *this);
  const Vec3 size = entity.BoundBox().Size();
  // The longer side counts: a box 0.9 wide and 1.9 long gives a shadow scale of 0.95 and 1.9.
  const float across = std::max(size.x, size.z);
  const auto* creature = dynamic_cast<const LivingCreature*>(&entity);
  _shadow->SetScale(across / 2, across, creature && !creature->IsAdult());
  UpdateShadowVisibility();
}

void EntityGo::SetLightColor(Color color) {
  _lightColor = color;
  if (!EntityRenderers.empty()) EntityRenderers.front().SetMainColor(color);
}

// Kept apart from the light colour, so that light may change during a blink without being lost
// when the blink ends.
void EntityGo::SetAdditionalColor(Color color) {
  _additionalColor = color;
  if (!EntityRenderers.empty()) EntityRenderers.front().SetColor(color);
}

void EntityGo::SetLight(uint8_t value) {
  _lastLightLevel = value;
  const float grey = float(value) / 255;
  SetLightColor({grey, grey, grey, 1});
}

void EntityGo::SetLight() {
  const DayNightTimeManager* day = _container->DayNightTime();
  IWorld* world = _container->World();
  if (!day || !world) return;
  Quarvo::Entity* entity = _entity.Get();
  uint8_t level = 0;
  // On the weakest devices the light of the sky stands for the light of the cell, and no cell is
  // looked up. A level of 15 gives 255, and 7.5 gives 127.
  if (int(_container->GameSettings()->GetPerformance()) <= 0) {
    level = uint8_t(day->VisualSkyLightLevel() / 15 * 255);
  } else {
    VoxelPtr ptr;
    // The cell whose light counts: a dummy names its own, a moving entity uses that of its head, a
    // view with a _dummy the cell above it, and anything else the cell at its own position.
    if (entity && entity->IsDummy)
      ptr = EntityDummyBehaviour::LitCell(*entity);
    else if (entity && entity->MovementController())
      ptr = entity->MovementController()->HeadPtr();
    else if (_dummy)
      ptr = VoxelPtr(*world, _dummy->CurrentPosWorld() + Vector3i::Up);
    else
      ptr = VoxelPtr(*world, Vector3i(Position().x, Position().y, Position().z));
    // Where there is no cell the last light stays, so the body does not turn black.
    if (!ptr.HasValue()) return;
    const LightController::RR light = LightController::GetLightIntensity(ptr);
    level = light.Visual(day->VisualSkyLightLevel());
    _cellLight = {float(light.Block) / 255, float(light.Sky) / 255};
    for (const Engine::PieceRef& piece : EntityRenderers)
      if (piece) {
        // Set before the level is compared, since block and sky light can change while their
        // visual sum stays the same.
        piece.Body()->SetCellLight(_cellLight.x, _cellLight.y);
        break;
      }
  }
  if (level == _lastLightLevel) return;
  _lastLightLevel = level;
  // Goes through the entity if there is one, so that it can take part in the change. A bare view
  // colours itself.
  entity ? entity->SetLight(level) : SetLight(level);
}

Color EntityGo::GetBlinkColor() const { return {1, 0, 0, 1}; }

void EntityGo::PlayBlinkOnHit() {
  // A second hit during a blink is ignored. Otherwise the blink colour would be saved as the
  // colour to return to, and the body would keep it.
  if (_blinkLeft > 0) return;
  _blinkLeft = BlinkOnHitTime;
  _colorBeforeBlink = _additionalColor;
  SetAdditionalColor(GetBlinkColor());
}

void EntityGo::SetScale(bool child) {
  // Kinds that are children by their id are not halved. The shadow below is still told that this
  // is a child.
  const bool isHalf = child && !IsChildEntity(_id);
  ScaleBodies(isHalf ? 0.5f : 1.0f);
  if (_shadow) _shadow->ApplyScale(child);
  for (const Engine::PieceRef& piece : EntityRenderers)
    if (piece) return piece.Body()->SetYoung(isHalf);
}

void EntityGo::SetScale(float scale) {
  ScaleBodies(scale);
  if (_shadow) _shadow->ApplyScale(false);
  Quarvo::Entity* entity = _entity.Get();
  // The flames are set up anew, as they were made for the former size.
  if (auto* flames = entity ? entity->GetQelComponent<FireParticleSystemComponent>() : nullptr) flames->InitParticle();
}

void EntityGo::ScaleBodies(float scale) {
  // The bodies are scaled and not the object above them, which is why the shadow needs a scale of
  // its own.
  for (const Engine::Ref<Engine::BodyRenderer>& body : Object().FindAll<Engine::BodyRenderer>(true))
    body->Object().Pose.SetLocalScale(Vec3(scale));
}

void EntityGo::ChangeLayer() {
  const auto* creature = dynamic_cast<const LivingCreature*>(_entity.Get());
  if (!creature) return;
  // An invisible creature, and one in which the camera stands, goes into a layer that the camera does not draw.
  const bool isInvisible = creature->Effects() && creature->Effects()->IsInvisible();
  const auto camera = CameraController::Instance();
  // Before there is a camera controller, the stored setting tells which view the player uses.
  const int camType = camera ? int(camera->CamType()) : _container->GameSettings()->CamType();
  const bool isFirstPerson = camType == int(CamType::FPC);
  const auto layer =
      isInvisible || _holdsCamera ? uint8_t(isFirstPerson ? LayerType::Player : LayerType::Hand) : uint8_t(_layer);
  // Compared first, because setting the layer goes down through the children. What is no creature
  // returned earlier and keeps its layer.
  if (Object().Layer != layer) Engine::SetLayer(&Object(), layer, true);
}

// --- For developers

void EntityGo::ToggleSpawn() const {
  IEntityLifeCycleSystem& lifeCycle = *_container->EntityLifeCycleSystem();
  // This is the new state, the opposite of the one just read, and both the call and the log follow
  // it.
  const bool isDisabled = !lifeCycle.IsSpawnDisabled();
  isDisabled ? lifeCycle.DisablePopulateWorld() : lifeCycle.EnablePopulateWorld();
  Core::DebugQel::Log(std::string("[EntityGo] - Disable Spawn Toggled: ") + (isDisabled ? "True" : "False"));
}

void EntityGo::DisposeOthers() const {
  IEntityLifeCycleSystem& lifeCycle = *_container->EntityLifeCycleSystem();
  // Walks a copy of the list, so that disposing of entities may change the original during the
  // loop.
  for (Quarvo::Entity* entity : std::vector(lifeCycle.GetEntities()))
    if (entity != _entity.Get()) lifeCycle.DisposeEntity(entity->Chunk(), *entity);
}

void EntityGo::ShowHealth() const {
  if (const auto* creature = dynamic_cast<const LivingCreature*>(_entity.Get()))
    Core::DebugQel::Log("[EntityGo] - ShowHealth: " + std::to_string(creature->CurHealth()));
}

void EntityGo::PlaySound() const {
  if (Quarvo::Entity* entity = _entity.Get()) entity->PlaySound(SoundEntityType::Hurt);
}

void EntityGo::CopyPosition() const {
  // Against the usual direction: the entity is put where its view stands, for instance after the
  // view was moved by hand.
  if (Quarvo::Entity* entity = _entity.Get()) entity->SetPosition(Position());
}

}  // namespace Qel::Quarvo
