/*
 * Runs the life of an entity, from a saved record to a place in the world and back to the pool for
 * reuse. The constructor registers the object, and Init fills it from a record, makes its movement
 * controller, takes a view and hands over to PostInit. While it lives, position changes raise
 * events, keep the column lists right and drive splashes. OnPutToPool undoes what Init built and
 * opens a new life, so one object can serve many entities in turn. Movement controller, view and
 * chunk can each be null, and most methods here test for that.
 */
#include "entities/Entity.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <stdexcept>

#include "core/DebugQel.h"
#include "core/RandomManager.h"
#include "engine/base/SlotMap.h"
#include "engine/frame/Time.h"
#include "entities/EntityPools.h"
#include "entities/EntityRef.h"
#include "entities/EntitySettings.h"
#include "entities/lifecycle/EntityIds.h"
#include "entities/movement/MovementController.h"
#include "entities/views/AnimatorUser.h"
#include "entities/views/EntityCuller.h"
#include "entities/views/EntityGo.h"
#include "helpers/values/Conversions.h"
#include "mechanics/circuits/PressurePlateManager.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/IParticleManager.h"
#include "shell/ports/ISoundManager.h"
#include "shell/ports/SoundEntityType.h"
#include "shell/records/EntityData.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Bounds;
using Engine::Vec3;

namespace {

// All entities that are alive. The handle of a former life is never valid again, not even in another world.
Engine::SlotMap<Entity*> lives;

}  // namespace

Engine::Handle<Entity> HandleOf(const Entity& entity) { return entity.Handle(); }

// Null for a handle of an ended life. Look the entity up anew instead of keeping the pointer,
// since the same address may later serve another entity.
Entity* FindEntity(Engine::Handle<Entity> handle) {
  Entity** found = lives.Find({handle.Index, handle.Generation});
  return found ? *found : nullptr;
}

Entity::Entity(IServiceLocator& container, EntityId id)
    : _container(container),
      _id(id),
      _animatorUser(std::make_unique<Quarvo::AnimatorUser>()),
      _entityCuller(std::make_unique<EntityCuller>(container, *this)) {
  // Gives the object a valid handle from construction on, before Init has filled it.
  BeginLife();
  _subscriptions.Add<&Entity::OnEjectedGame>(_container.EjectedGame, this);
}

Entity::~Entity() {
  // The handle goes first, so that components disposed of below can no longer be led back to this
  // half-destroyed entity by a lookup.
  lives.Remove({_handle.Index, _handle.Generation});
  _subscriptions.Clear();
  _worldEvents.Clear();
  RemoveAllQelComponents();
}

// Swaps the handle while the address stays the same. Whoever still holds the old handle then finds
// nothing instead of the next user of this object.
void Entity::BeginLife() {
  lives.Remove({_handle.Index, _handle.Generation});
  const auto handle = lives.Add(this);
  _handle = {handle.Index, handle.Generation};
}

// After this the culler stays null, which is why CheckVisibility tests for it.
void Entity::OnEjectedGame() { _entityCuller.reset(); }

// --- Place and look

void Entity::SetPosition(Vec3 position) {
  // Stored before the event below is raised, so that its listeners already read the new exact
  // position.
  _position = position;
  SetWorldPos(ToV3i(position));
}

void Entity::SetWorldPos(Vector3i pos) {
  // Raised before the field is written: listeners get the new cell as argument while _worldPos
  // still holds the old one. Moves within one cell raise nothing.
  if (pos != _worldPos) OnEntityWorldPosChange.Raise(pos);
  _worldPos = pos;
}

Vector3i Entity::VoxelPosition() const { return ToV3i(_position); }

Vec3 Entity::Forward() const { return _rotation * Vec3(0, 0, 1); }

float Entity::Yaw() const { return Engine::ToEuler(_rotation).y; }

Direction Entity::GetLookDirection() const {
  // The longer horizontal axis wins, and a tie goes to z. Forward (0.6, 0, -0.8) gives South,
  // (0.8, 0, 0.6) gives East.
  const Vec3 forward = Forward();
  if (std::abs(forward.x) <= std::abs(forward.z)) return forward.z >= 0 ? Direction::North : Direction::South;
  return forward.x > 0 ? Direction::East : Direction::West;
}

void Entity::LookAtTarget(Vec3 target, float lerp) {
  // Height is dropped, so the entity turns about the vertical axis and does not tilt.
  const Vec3 offset(target.x - _position.x, 0, target.z - _position.z);
  // Compared with a squared length: targets nearer than about 0.71 horizontally are ignored. This
  // also keeps a zero direction out of LookRotation.
  if (Engine::SquaredLength(offset) < 0.5f) return;
  // lerp is the share turned in 1/60 s, rescaled to the real frame time. With 0.2, a frame of 1/60
  // s turns 0.2 of the way and one of 1/30 s turns 1 - 0.8 * 0.8 = 0.36, as two short frames
  // would. From 1 upwards it turns at once, which also keeps a negative base out of pow.
  const float share = lerp < 1 ? 1 - std::pow(1 - lerp, 60 * Engine::Time::Delta()) : 1;
  _rotation = Engine::Nlerp(_rotation, Engine::LookRotation(offset, {0, 1, 0}), share);
}

void Entity::SetLook(float yaw) { _rotation = Engine::FromEuler({0, yaw, 0}); }

// The box around the view, for rays: the view stands half a block lower than movement counts.
Bounds Entity::RealBoundBox() const {
  const EntityGo* view = View();
  // Without a view the result is a default box, not the logical one from BoundBox().
  if (!view) return {};
  const Bounds box = BoundBox();
  return Bounds::Around(view->Position() + box.Center() + Vec3(0, ToCentred(box.Extents().y), 0), box.Size());
}

Bounds Entity::RealBoundBoxHead() const {
  const EntityGo* view = View();
  if (!view) return {};
  const Bounds box = BoundBoxHead();
  return Bounds::Around(view->Position() + box.Center() + Vec3(0, ToCentred(0), 0), box.Size());
}

// --- Movement

bool Entity::IsSneaking() const {
  // There is no controller before Init makes one or after OnPutToPool drops it; this query and
  // those below then answer false.
  return _movementController && _movementController->SpeedState() == SpeedKind::Sneaking;
}
bool Entity::IsWalking() const { return _movementController && _movementController->SpeedState() == SpeedKind::Walk; }
bool Entity::IsRunning() const { return _movementController && _movementController->SpeedState() == SpeedKind::Run; }
bool Entity::IsShooting() const { return _movementController && _movementController->HandState() == HandsState::Shoot; }
bool Entity::InJumpState() const { return _movementController && _movementController->State() == StateKind::Jump; }
bool Entity::InSoarState() const { return _movementController && _movementController->State() == StateKind::Soar; }
bool Entity::IsGrounded() const { return _movementController && _movementController->IsGrounded(); }
bool Entity::InLiquid() const { return _movementController && _movementController->IsInLiquid(); }

void Entity::Jump() {
  if (_movementController) _movementController->Jump(1);
}
void Entity::JumpRelease() {
  if (_movementController) _movementController->JumpRelease();
}
void Entity::EnableFly(bool enable) {
  if (_movementController) _movementController->EnableFly(enable);
}

// Reading consumes the input: both input fields are zeroed as they are copied. A second call in
// the same step would get no input, so call it once per step.
MovementUpdateData Entity::MovementData() {
  return {.Position = _position,
          .Forward = Forward(),
          .Rotation = _rotation,
          .Input = std::exchange(Input, Vec3(0)),
          .VerticalInput = std::exchange(_verticalInput, 0.0f),
          .RunSpeedUp = RunSpeedUp()};
}

void Entity::Propel(Vec3 direction, float force) {
  if (_movementController) _movementController->InstantFly(direction, force, Forward(), 0.1f, false);
}

// Moves the entity to the list of the column that it has come into, so that it is saved where it stands.
void Entity::OnVoxelPositionChanged(Vector3i pos) {
  // Comes before the early returns, so that the remembered feet cell stays current for entities
  // without a chunk too.
  CheckSplashParticles();
  if (pos == Vector3i::Zero || !_chunk) return;
  // Marked even if the entity stays in this column, because its saved position has changed.
  _chunk->MarkAsChanged(true);
  Quarvo::Chunk* now = _movementController ? _movementController->FeetPtr().Chunk() : nullptr;
  // With no column under the feet, the entity stays listed in its old one.
  if (!now || now == _chunk) return;
  // An entity that has just been disposed of may move once more, but belongs to no column.
  if (std::erase(_chunk->Entities, this) == 0 && _id != EntityId::Player) return;
  // Reached once the old list has let go of the entity, so it stands in one list at a time. The
  // player goes on even if the old list did not hold it.
  _chunk = now;
  _chunk->Entities.push_back(this);
  _chunk->MarkAsChanged(true);
}

// Returns true when the feet have come to a lower cell since the last call, whether or not a
// splash was shown.
bool Entity::CheckSplashParticles() {
  if (!_movementController) return false;
  const VoxelPtr ptr = _movementController->FeetPtr();
  // Stored before any later return, so each comparison is with the previous call and not with the
  // last splash.
  const CellOfFeet before =
      std::exchange(_feet, CellOfFeet{ptr.WorldPos(), ptr.BlockData().ItemId() == ItemId::Flowing_Water});
  if (_feet.Pos == before.Pos || _feet.Pos.y >= before.Pos.y) return false;
  IParticleManager* particles = _container.ParticleManager();
  // Only the step from another block into water splashes. Feet going from air at y 64 to water at
  // 63 splash; going on to 62 does not, yet still returns true.
  if (particles && _feet.IsWater && !before.IsWater)
    particles->ShowWaterSplash({_position.x, std::trunc(_position.y), _position.z});
  return true;
}

// --- View

EntityGo* Entity::View() const { return _view.Get(); }

// A null view is logged and leaves the present one attached. An old view is detached first, so
// that its link count stays right.
void Entity::AttachGo(EntityGo* view) {
  if (!view) return Core::DebugQel::LogError("AttachGo go == null");
  if (View()) DetachGo();
  _view = view;
  ++view->EntityLinkCount;
}

// Only unlinks. The view is not disposed of here, so the caller must keep its pointer and do that,
// as Init and OnPutToPool do.
void Entity::DetachGo() {
  EntityGo* view = View();
  if (!view) return Core::DebugQel::LogError("DettatchGo View == null");
  --view->EntityLinkCount;
  _view = nullptr;
}

bool Entity::IsVisible() const {
  const EntityGo* view = View();
  return view && view->IsVisible();
}

void Entity::CheckVisibility() {
  if (_entityCuller) _entityCuller->CheckVisibility();
}

void Entity::OnBecameInvisible() { SetMeshRendererVisibility(false, View(), false); }
void Entity::OnBecameVisible() { SetMeshRendererVisibility(true, View(), false); }

void Entity::SetMeshRendererVisibility(bool value, EntityGo* view, bool first) {
  // first forces the call even if the view already reports this value, so that a newly attached
  // view is set explicitly.
  if (view && (first || view->IsVisible() != value)) view->SetIsVisible(value);
}

void Entity::SetLight(uint8_t value) {
  // Kept even without a view.
  _currentLightLevel = value;
  if (EntityGo* view = View()) view->SetLight(value);
}

Vec3 Entity::FireParticleShift() const { return ToV3(_info->HPFireParticleShift); }
Vec3 Entity::FireParticleSizeSpeedLifetime() const { return ToV3(_info->HPFireParticleSizeSpeedLifetime); }

void Entity::PlaySound(SoundEntityType type) {
  ISoundManager* sounds = _container.SoundsManager();
  const EntityGo* view = View();
  // A cry belongs to the view, other clips to the sound manager, but without a view neither is
  // played.
  if (sounds && view) PlayHurtSound(type == SoundEntityType::Hurt ? view->Cry() : sounds->GetClip(type), false);
}

void Entity::PlayHurtSound(const std::shared_ptr<Engine::AudioClip>& clip, bool isBaby) {
  ISoundManager* sounds = _container.SoundsManager();
  if (sounds && clip)
    sounds->PlayAudioClip(clip, _position, {.Pitch = isBaby ? 2.0f : 1.0f, .PitchSpread = isBaby ? 0.6f : 0.3f});
}

// --- Life

void Entity::MakeMovementController() {
  // Reads _info, so the settings must be looked up before this is called.
  _movementController =
      std::make_unique<Quarvo::MovementController>(*this, _info->MovementData, _container, _info->IsFatMove);
}

// Builds the entity from a record. With manualContinuation the caller must run InitView and
// PostInit itself; until then the view is not linked back to the entity and world events are not
// subscribed to.
void Entity::Init(Quarvo::Chunk* chunk, const EntityData& data, bool, bool manualContinuation) {
  if (data.IsEmpty()) throw std::invalid_argument("entityData must be set");
  _info = &EntitySettings::GetInfo(SettingsId(data));
  Input = Vec3(0);
  MakeMovementController();
  EntityPools& pools = *_container.EntityPools();
  // An entity may be initialised again without passing through the pool, so its former view is
  // released before a new one is taken.
  if (EntityGo* old = View()) {
    DetachGo();
    old->Dispose();
  }
  PrefabVariant = data.PrefabVariant;
  if (EntityGo* view = pools.GetEntityGo(SpawnManagerExtentions::GetDefaultID(_id), PrefabVariant)) AttachGo(view);
  // The view is looked up at each call, so the animator user follows a later change of view.
  _animatorUser->Init([this] { return View() ? View()->Animator() : Engine::Ref<Engine::Animator>(); });
  _chunk = chunk;
  // The column decides the dimension; the record's value counts only without one.
  _dimension = chunk ? chunk->WorldPos().Dimension : data.Dimension;
  ResetParameters();
  _alwaysVisible = IsAlwaysVisible();
  SetPosition(ToV3(data.Pos));
  SetLook(data.Rotation);
  TerrainSpawnType = data.SpawnType;
  NetTrPosition = _position;
  NetPosition = _worldPos;
  NetRotY = data.Rotation;
  // A record without an id gets a fresh one; otherwise the id survives saving and loading.
  _guid = data.Guid == KitloCore::Guid::Empty ? KitloCore::Guid::NewGuid() : data.Guid;
  _timestamp = data.Timestamp;
  _movementController->UpdateInPlace();
  const VoxelPtr feet = _movementController->FeetPtr();
  // Starts from the spawn cell. Otherwise the first splash check would compare with a cell of the
  // former life and could take the spawn for a fall.
  _feet = {feet.WorldPos(), feet.BlockData().ItemId() == ItemId::Flowing_Water};
  AdditionalData = data.AdditionalData;
  if (manualContinuation) return;
  InitView();
  PostInit();
}

void Entity::PostInit() {
  if (EntityGo* view = View()) {
    view->SetEntity(this);
    view->JumpToPosition();
  }
  SetMeshRendererVisibility(_alwaysVisible, View(), true);
  if (IWorld* world = _container.World()) _worldEvents.Add<&Entity::InitstateOnWorldBuilded>(world->WorldBuilded, this);
  if (EntityGo* view = View()) SetLight(view->LastLightLevel());
}

// Repeats the placing and lighting done at Init, now that the blocks around are there.
void Entity::InitstateOnWorldBuilded() {
  if (_movementController) _movementController->UpdateInPlace();
  if (EntityGo* view = View()) {
    view->SetLight();
    SetLight(view->LastLightLevel());
  }
}

// Parameters are reset first, so listeners see the entity already cleared.
void Entity::RaiseDeathDisposedAction() {
  ResetParameters();
  OnDeathDisposed.Raise();
}

void Entity::ResetParameters() {
  if (_movementController) _movementController->ResetParameters();
}

void Entity::Dispose() {
  // Ends the world subscription first, so that a pooled entity is not woken when a world is built.
  // The player is never pooled.
  _worldEvents.Clear();
  if (_id != EntityId::Player && _container.EntityPools()) _container.EntityPools()->Put(*this);
}

void Entity::StepOnPlates() {
  PressurePlateManager* plates = _container.PressurePlateManager();
  if (plates && plates->HasPlates() && _movementController)
    plates->UpdateEntityMovement(*this, _movementController->GroundPtr(), _movementController->FeetPtr());
}

void Entity::OnPutToPool() {
  if (PressurePlateManager* plates = _container.PressurePlateManager()) plates->Unregister(*this);
  // Old handles die here, before the rest is taken apart.
  BeginLife();
  _chunk = nullptr;
  _movementController.reset();
  // Written directly, not through SetPosition, which would raise a position event to listeners
  // that are cleared only further down.
  _position = Vec3(float(std::numeric_limits<int32_t>::max()));
  _worldPos = Vector3i::Undefined;
  _currentLightLevel = 0;
  if (EntityGo* view = View()) {
    DetachGo();
    view->Dispose();
  }
  IsUsing = IsBeingCached = IsDummy = IsTooFarFromCamera = IsCloseToCamera = false;
  AdditionalData.clear();
  TerrainSpawnType = KitloCore::TerrainSpawnType::None;
  NetPosition = {};
  NetRotY = 0;
  // Listeners belong to the ended life and must not hear of the next entity that uses this object.
  OnEntityWorldPosChange.Clear();
  AdditionalDataChanged.Clear();
  OnDeathDisposed.Clear();
}

EntityData Entity::GetEntityData() const {
  EntityData record;
  GetEntityData(record);
  return record;
}

void Entity::GetEntityData(EntityData& record) const {
  // Wipes the whole record, so an override must call this before it adds its own fields.
  record = {};
  record.Id = _id;
  // Whole cells only: the fraction of the position is lost in the record.
  record.Pos = VoxelPosition();
  record.Rotation = Yaw();
  record.AdditionalData = AdditionalData;
  record.SpawnType = TerrainSpawnType;
  record.Guid = _guid;
  record.Timestamp = _timestamp;
  record.PrefabVariant = PrefabVariant;
  record.Dimension = _chunk ? _chunk->WorldPos().Dimension : _dimension;
}

std::string Entity::ToString() const { return KitloCore::ToString(_id) + ": " + _guid.ToString(); }

bool Entity::ProduceImpact(float, Vec3, const std::shared_ptr<Item>&, DamageType, Entity*) { return true; }

UIElement Entity::GetUsableActionCore(const std::shared_ptr<Item>&, IPlayerController*) { return UIElement::None; }

bool Entity::UseEntityPart(const std::shared_ptr<Item>&, std::shared_ptr<Item>& removed, Vec3) {
  removed = nullptr;
  return false;
}

// --- Components

void Entity::Drop(IQelComponent& component) {
  const auto found = std::ranges::find(_components, &component, &std::unique_ptr<IQelComponent>::get);
  if (found == _components.end()) return;
  // Taken out of the list before Dispose runs, so a component that drops others meanwhile meets a
  // consistent list. It is destroyed on return, and the caller's reference with it.
  const std::unique_ptr<IQelComponent> removed = std::move(*found);
  _components.erase(found);
  removed->Dispose();
}

void Entity::RemoveAllQelComponents() {
  while (!_components.empty()) Drop(*_components.front());
}

}  // namespace Qel::Quarvo
