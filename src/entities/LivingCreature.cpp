/*
 * Carries a living creature through its life: it fills the object from a record, lets a lead, the
 * controller or idling move it each frame, counts its age and love each tick, and clears it for
 * the pool. The controller makes the decisions and may be absent, so calls to it are guarded; the
 * movement controller takes the steps. Init and OnPutToPool belong together, since the same object
 * lives again as another creature. A creature can be disposed of in the middle of an update, which
 * is why some methods return straight after a call that may do so.
 */
#include "entities/LivingCreature.h"

#include <algorithm>
#include <cmath>

#include "blocks/Block.h"
#include "blocks/BlockTraitsTable.h"
#include "blocks/Is.h"
#include "core/RandomManager.h"
#include "entities/EntitySettings.h"
#include "entities/LeadLine.h"
#include "entities/ai/paths/CreatureActionPathBlock.h"
#include "entities/effects/EffectManager.h"
#include "entities/lifecycle/EntityIds.h"
#include "entities/movement/BlockCollisions.h"
#include "entities/movement/MovementController.h"
#include "entities/trade/Trader.h"
#include "entities/vehicles/Cart.h"
#include "entities/views/AnimProp.h"
#include "entities/views/AnimatorUser.h"
#include "entities/views/BodyTextures.h"
#include "entities/views/EntityGo.h"
#include "helpers/game/EntityKinds.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "mechanics/circuits/PressurePlateManager.h"
#include "mechanics/potions/PotionSet.h"
#include "native/Terrain.h"
#include "persistence/worlds/LocalUser.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/UIElement.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IGenerator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IParticleManager.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/records/EntityData.h"
#include "shell/records/LeadData.h"
#include "shell/settings/IGameSettings.h"
#include "world/AABBRaycastResult.h"
#include "world/BlockHelper.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"
#include "world/query/AABBHelper.h"

namespace Qel::Quarvo {

using Engine::Vec2;
using Engine::Vec3;
using ItemPtr = std::shared_ptr<Item>;

namespace {

constexpr float LOWEST = 1, HIGHEST = 125;        // where bodies may stand
constexpr int NEAR_PLAYER = 32;                   // blocks
constexpr int ABSENCE = 600, ABSENCE_ODDS = 800;  // ticks until an unseen foe may vanish; then one in so many each tick
constexpr float STEP = 0.51f;                     // blocks, the height of a slab

// How high above the floor of its cell a block shields from blows.
float ShieldHeight(BlockData block) {
  if (!IsCollider(block) || BlockHelper::IsOpenDoor(block)) return 0;
  if (BlockHelper::IsFenceGate(block) && BlockCollisions::IsOpenedFence(block)) return 0;
  // Stairs and slopes shield with their lower half only; those that hang upside down are judged by
  // their box instead.
  if ((BlockHelper::IsStairs(block) || BlockHelper::IsSlope(block)) && !Is::UpsideDown(block)) return 0.5f;
  const BlockBox box = block.GetBoundBox();
  return box.IsThin() ? 0 : box.Top();  // a carpet may lie on a slab
}

// The cell in which it is put when the world is entered again. On a slab that is the one above it, unless a low ceiling
// leaves its head no room there.
Vector3i PlaceToComeBackAt(const LivingCreature& creature) {
  constexpr float ROUNDING = 0.01f;  // blocks
  if (const auto* cart = dynamic_cast<const Cart*>(creature.Vehicle()))
    return RoundToV3i(cart->CartPosition()) + Vector3i::Up;
  const Vector3i cell = creature.StandingCell();
  const MovementController* movement = creature.MovementController();
  if (!movement) return cell;
  // The rounding keeps a whole height out of the next cell: a body of 2.0 gives int(1.99), so its
  // head is one cell up, not two.
  const Vector3i head = cell + Vector3i(0, int(movement->AgentHeight() - ROUNDING), 0);
  const bool isLow = movement->SuffocatingInSolid(VoxelPtr(*creature.Container().World(), creature.Dimension(), head));
  // On a slab at height 64.5 StandingCell gives 65. If the head would be stuck in a solid block
  // from there, the cell of the feet is saved instead, floor(64.51) = 64.
  return isLow ? Vector3i(cell.x, int(std::floor(creature.Position().y + ROUNDING)), cell.z) : cell;
}

}  // namespace

LivingCreature::LivingCreature(IServiceLocator& container, EntityId id) : DamageableEntity(container, id) {
  _effects = std::make_unique<EffectManager>(*this, container);
}

LivingCreature::~LivingCreature() {
  _effects->Dispose();
  LivingCreature::ClearEnemyData();
}

// The cast holds only while SetInfo is given a CreatureInfo, as Init() does; nothing checks it at
// run time.
const CreatureInfo& LivingCreature::Info() const { return static_cast<const CreatureInfo&>(Entity::Info()); }

void LivingCreature::Init() {
  SetInfo(EntitySettings::GetInfo(Id()));
  SetCurHealth(MaxHealth());
}

void LivingCreature::SetController(std::unique_ptr<ICreatureController> controller) {
  _controller = std::move(controller);
  if (_controller) _controller->SetCreature(this);
}

Engine::Bounds LivingCreature::BoundBox() const { return EntitySettings::BoundBoxOf(Entity::Info()); }

float LivingCreature::RunSpeedUp() const {
  const float factor = _controller ? _controller->RunSpeedUp() : 1;
  // On devices rated ExtraLow any speed-up becomes 1.25, whether it was 1.1 or 2; a factor of 1 or
  // less stays.
  return factor > 1 && _container.GameSettings()->GetPerformance() == DevicePerformance::ExtraLow ? 1.25f : factor;
}

bool LivingCreature::IsFireresistant() const { return _controller && _controller->IsFireresistant(); }

bool LivingCreature::HasImmunity(PotionType type) const { return std::ranges::count(Info().Immunity, type) > 0; }

void LivingCreature::RestoreHealth(float amount) {
  if (!IsDead()) SetCurHealth(CurHealth() + amount);
}

// --- Life

void LivingCreature::Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool) {
  Entity::Init(chunk, data, loaded, true);
  _ageLove = data.AgeLove;
  const LocalUser* user = _container.Network() ? _container.Network()->User() : nullptr;
  const GameData* world = _container.GameData();
  OwnerId = user && world ? user->OwnerOfAnimal(data.StrData, *world) : data.StrData;
  LastHitType = DamageType::None;
  LastPlayerHitTime = _isPulledByLead = false;
  SetCurHealth(data.HealF);
  if (_controller) _controller->Init(chunk, data, loaded);
  // Health of practically 0 in the record stands for full health. The test comes after the
  // controller's Init, so that a value set there counts.
  if (std::abs(CurHealth()) < 1e-5f) SetCurHealth(MaxHealth());
  InitView();
  PostInit();
  // Only the particles are started again; the time left is already in _ageLove.
  if (IsInLove()) ReactivateLoveMode();
  ClearEnemyData();
  if (data.PotionData) PotionSet::Restore(*data.PotionData, *_effects);
  _playerAbsenceTime = 0;
  _playerIsNear = _moveInFrame = false;
  // Foes and fish may vanish when far away, but only on the device that decides for creatures;
  // elsewhere both TryDespawn methods return at once.
  _canDespawnOnBigDistance = RulesOf(_container).DecidesForCreatures &&
                             (SpawnManagerExtentions::IsHostileMob(Id()) || SpawnManagerExtentions::IsFish(Id()));
  LeadKnot = data.LeadKnot ? std::make_shared<LeadData>(*data.LeadKnot) : nullptr;
  if (LeadKnot) CreateLeadLine();
}

void LivingCreature::PostInit() {
  Entity::PostInit();
  // The small scale of a young creature stays on the view until GrowUp or OnPutToPool takes it
  // off.
  if (!IsAdult() && View()) View()->SetScale(true);
}

void LivingCreature::InitView() {
  if (_controller) _controller->InitView();
  Entity::InitView();
  AnimatorUser().Init([this] { return View() ? View()->Animator() : Engine::Ref<Engine::Animator>(); });
  PlayAnimation(AnimantionType::Idle);
}

void LivingCreature::GetEntityData(EntityData& record) const {
  DamageableEntity::GetEntityData(record);
  record.Pos = PlaceToComeBackAt(*this);
  record.AgeLove = _ageLove;
  record.StrData = OwnerId;
  record.LeadKnot = LeadKnot ? std::make_shared<LeadData>(*LeadKnot) : nullptr;
  if (const auto* trader = dynamic_cast<const Trader*>(_controller.get())) {
    record.BlockedBargains = trader->BlockedBargains;
    record.FinishedBargains = trader->FinishedBargains;
  }
}

void LivingCreature::Dispose() {
  if (_controller) _controller->Dispose();
  _effects->ResetAllEffects();
  Entity::Dispose();
}

void LivingCreature::OnPutToPool() {
  if (_controller) _controller->OnPutToPool();
  SetVehicle(nullptr);
  // Must come before DisableLoveMode, which sets _ageLove to 0 and so ends childhood; a view left
  // small would go to the next creature.
  if (!IsAdult() && View()) View()->SetScale(false);
  DisableLoveMode();
  AnimatorUser().Dispose();
  ClearEnemyData();
  // No item is dropped. SetVehicle(nullptr) above returns early for a creature on foot, so it has
  // not dropped one either.
  RemoveLeadLine(false);
  OwnerId.clear();
  NetNeedRun = false;
  // Cleared after SetVehicle, so that listeners still hear of the dismounting and none is carried
  // over to the next life.
  VehicleChanged.Clear();
  DamageableEntity::OnPutToPool();
}

// --- Frames and ticks

void LivingCreature::OnUpdate() {
  IEntityLifeCycleSystem* lifeCycle = _container.EntityLifeCycleSystem();
  if (!Chunk()) {
    if (lifeCycle) lifeCycle->DisposeEntity(nullptr, *this);
    return;
  }
  if (!IsStable(Chunk())) return;
  if (Vehicle() && Vehicle()->IsCrashed()) SetVehicle(nullptr);
  // Move and MoveOnTarget set the flag; a frame in which neither ran ends with MoveIdle. While the
  // lead pulls, CheckLead returns true and the controller is not asked.
  _moveInFrame = false;
  if (!CheckLead() && _controller) _controller->UpdateCreature();
  if (!_moveInFrame) MoveIdle();
}

// The order matters: the last call counts ticks of absence and may dispose of the creature, so it
// is reached only by a living one in a chunk.
bool LivingCreature::CheckSkipTick() { return IsDead() || !Chunk() || TryDespawnOnConditionsMeet(); }

// One number holds three states. Above IN_LOVE_DELIMITER the creature is in love, from there down
// to 0 it rests, below 0 it is a child; each tick brings the state one closer to its end. From -2,
// two ticks lead to 0 and GrowUp.
void LivingCreature::OnTick(int64_t tick) {
  DamageableEntity::OnTick(tick);
  if (_ageLove > IN_LOVE_DELIMITER) {
    if (--_ageLove == IN_LOVE_DELIMITER) DisableLoveMode();
  } else if (_ageLove > 0) {
    --_ageLove;
  } else if (_ageLove < 0 && ++_ageLove == 0) {
    GrowUp();
    if (Id() == EntityId::TraderBaby) return;  // a grown trader has replaced it, or will do so later
  }
  if (_controller && Chunk()) _controller->OnTick(tick);
}

// A trader's child is replaced by another entity of a random trader kind; other creatures keep the
// object and only change their looks and plans.
void LivingCreature::GrowUp() {
  if (Id() == EntityId::TraderBaby) {
    if (!RulesOf(_container).DecidesForCreatures) return;  // the host sends the grown trader
    EntityData adult;
    adult.Id = GetRandomTrader();
    adult.Pos = VoxelPosition();
    adult.AdditionalData = {TraderSet::GetTraderConfiguration(adult.Id).Tier, int32_t(EntityId::TraderBaby)};
    IEntityLifeCycleSystem* lifeCycle = _container.EntityLifeCycleSystem();
    // The grown trader is spawned first, and the child goes only if that worked; otherwise neither
    // would be left.
    const bool isThere = lifeCycle && Chunk() &&
                         lifeCycle->SpawnEntity(*Chunk(), adult, EntitySpawnPolicy::OnlySpawnDisableChecks,
                                                EntitySpawnRules::SendToServer | EntitySpawnRules::ComesBack);
    if (isThere)
      lifeCycle->DisposeEntity(Chunk(), *this);
    else
      _ageLove = -20;  // there was no room: it tries again in a second
    return;
  }
  if (View()) {
    View()->SetScale(false);
    if (dynamic_cast<const Trader*>(_controller.get())) SetTraderTexture(Id(), true, *View());
  }
  if (_controller) _controller->PlanAction();
}

void LivingCreature::OnEntityPositionUpdated(Vector3i pos, LivingCreature& target) {
  if (_controller) _controller->OnEntityPositionUpdated(pos, target);
}

void LivingCreature::OnBecameVisible() {
  if (!IsDead()) Entity::OnBecameVisible();
}

void LivingCreature::OnViewTransformUpdated() {
  if (_controller) _controller->OnViewTransformUpdated();
  UpdateLeadLine();
}

bool LivingCreature::ProduceImpact(float value, Vec3 direction, const ItemPtr& item, DamageType type, Entity* who) {
  return _controller && _controller->ProduceImpact(value, direction, item, type, who);
}

void LivingCreature::EnableFly(bool enable) {
  if (_controller) _controller->EnableFly(enable);
}

void LivingCreature::SetLight(uint8_t value) {
  Entity::SetLight(value);
  if (_controller) _controller->SetLight(value);
}

void LivingCreature::PlayHurtSound(const std::shared_ptr<Engine::AudioClip>& clip, bool) {
  Entity::PlayHurtSound(clip, !IsAdult());
}

void LivingCreature::SetMeshRendererVisibility(bool value, EntityGo* view, bool first) {
  DamageableEntity::SetMeshRendererVisibility(value, view, first);
  if (_controller) _controller->SetMeshRendererVisibility(value, view, first);
}

Vec3 LivingCreature::FireParticleShift() const {
  return ToV3(IsAdult() ? Info().HPFireParticleShift : Info().HPKidFireParticleShift);
}

Vec3 LivingCreature::FireParticleSizeSpeedLifetime() const {
  return ToV3(IsAdult() ? Info().HPFireParticleSizeSpeedLifetime : Info().HPKidFireParticleSizeSpeedLifetime);
}

void LivingCreature::RaiseInWaterStateChanged(InLiquidState state) {
  DamageableEntity::RaiseInWaterStateChanged(state);
  if (_controller) _controller->RaiseInWaterStateChanged(state);
}
void LivingCreature::RaiseFireStateChangedEvent(FireState state) {
  DamageableEntity::RaiseFireStateChangedEvent(state);
  if (_controller) _controller->RaiseFireStateChangedEvent(state);
}
void LivingCreature::RaiseInLavaStateChanged(InLiquidState state) {
  DamageableEntity::RaiseInLavaStateChanged(state);
  if (_controller) _controller->RaiseInLavaStateChanged(state);
}
void LivingCreature::RaiseNearCactusStateChangedEvent(bool state) {
  DamageableEntity::RaiseNearCactusStateChangedEvent(state);
  if (_controller) _controller->RaiseNearCactusStateChanged(state);
}
void LivingCreature::RaiseSuffocatingStateChangedEvent(bool state) {
  DamageableEntity::RaiseSuffocatingStateChangedEvent(state);
  if (_controller) _controller->RaiseSuffocatingStateChanged(state);
}

void LivingCreature::InvisiblityChangedCore() {
  if (View()) View()->ChangeLayer();
}

// --- Love

void LivingCreature::EnableLoveMode() {
  ReactivateLoveMode();
  // 600 ticks of love: OnTick counts down to the delimiter and then calls DisableLoveMode.
  _ageLove = IN_LOVE_DELIMITER + 600;
  if (auto* lifeCycle = _container.EntityLifeCycleSystem()) lifeCycle->UpdateEntityPosition(VoxelPosition(), *this);
}

void LivingCreature::ReactivateLoveMode() {
  if (auto* particles = _container.ParticleManager())
    _loveParticle = particles->ShowParticles(*this, ParticleType::Love, "InLove", 60);
}

void LivingCreature::DisableLoveMode() {
  _ageLove = 0;
  if (auto* particles = _container.ParticleManager(); particles && _loveParticle) particles->Hide(_loveParticle);
  _loveParticle = {};
}

// A pause that OnTick counts down; at 20 ticks a second, 6000 is five minutes. Both values have to
// stay at or below IN_LOVE_DELIMITER, or they would read as love.
void LivingCreature::MakeBreeded() { _ageLove = IsTrader(Id()) ? 200 : 6000; }

// --- Enemies

void LivingCreature::AddEnemy(LivingCreature* other) {
  if (!other || other == this) return;
  auto add = [](LivingCreature& to, LivingCreature& enemy) {
    // Enmity runs both ways, and this check keeps a pair from being entered twice.
    if (to.IsEnemy(enemy)) return;
    // References to creatures that are gone are swept out here, so the list does not grow with the
    // dead.
    std::erase_if(to._enemies, [](const EntityRef<LivingCreature>& e) { return !e; });
    to._enemies.emplace_back(&enemy);
  };
  add(*this, *other);
  add(*other, *this);
}

bool LivingCreature::IsEnemy(const LivingCreature& other) const {
  return std::ranges::any_of(_enemies, [&](const EntityRef<LivingCreature>& e) { return e.Get() == &other; });
}

void LivingCreature::ClearEnemyData() {
  // The list is taken out before the walk, so this creature has no enemies from the first step on;
  // then it is struck from the list of each enemy that still exists.
  for (const EntityRef<LivingCreature>& enemy : std::exchange(_enemies, {}))
    if (LivingCreature* other = enemy.Get())
      std::erase_if(other->_enemies, [this](const EntityRef<LivingCreature>& e) { return e.Get() == this; });
}

// --- Despawning

// The witch of a swamp hut comes with it, long before anybody sees it, and waits there.
bool LivingCreature::MustStay() const {
  if (_controller && _controller->MustStay()) return true;
  if (Id() != EntityId::Witch || Dimension() != DimensionType::Upper) return false;
  if (_container.GameSettings()->Difficulty() == KitloCore::LevelDifficulty::Peaceful) return false;
  const auto land = _container.Generator() ? _container.Generator()->Land() : nullptr;
  return land && land->IsAtSwampHut(VoxelPosition().x, VoxelPosition().z);
}

// Returns true when the creature was disposed of, and the caller has to stop then. Otherwise it
// notes for TryDespawnOnConditionsMeet whether a player is near: at 20 blocks the absence starts
// again from 0, at 40 it goes on counting.
bool LivingCreature::TryDespawnOnBigDistance() {
  IEntityLifeCycleSystem* lifeCycle = _container.EntityLifeCycleSystem();
  if (!_canDespawnOnBigDistance || !lifeCycle) return false;
  const INetworkPlayer* player = _container.Network()->PlayerManager().GetNearest(Dimension(), VoxelPosition());
  if (!player) return false;  // it is unloaded and saved with its column
  const float distance = Vector3i::Distance(player->CurrentPosWorld(), VoxelPosition());
  if (lifeCycle->GetImmediateDespawnDistance() < distance && !IsVisible() && !MustStay()) {
    _playerIsNear = false;
    lifeCycle->DisposeEntity(Chunk(), *this);
    return true;
  }
  _playerIsNear = distance < NEAR_PLAYER;
  if (_playerIsNear) _playerAbsenceTime = 0;
  return false;
}

bool LivingCreature::TryDespawnOnConditionsMeet() {
  IEntityLifeCycleSystem* lifeCycle = _container.EntityLifeCycleSystem();
  if (!_canDespawnOnBigDistance || _playerIsNear || !lifeCycle) return false;
  // The tests run from left to right: the counter rises on each call that gets here, and the dice
  // are thrown only from the 601st on. From there it takes 800 throws on average, so about 1400
  // ticks in all; a creature in sight at that moment has to wait for another lucky throw.
  if (++_playerAbsenceTime <= ABSENCE || Core::RandomManager::Next(ABSENCE_ODDS) != 0 || IsVisible()) return false;
  if (MustStay()) return false;
  lifeCycle->DisposeEntity(Chunk(), *this);
  return true;
}

void LivingCreature::OnPlayerWorldPosChange(INetworkPlayer&, Vector3i, Vector3i) { TryDespawnOnBigDistance(); }

void LivingCreature::OnVoxelPositionChanged(Vector3i pos) {
  Entity::OnVoxelPositionChanged(pos);
  // It has been disposed of, so its position must not be reported any more.
  if (TryDespawnOnBigDistance()) return;
  if (auto* lifeCycle = _container.EntityLifeCycleSystem()) lifeCycle->UpdateEntityPosition(pos, *this);
  if (_controller) _controller->OnVoxelPositionChanged(pos);
}

// --- Movement

IVehicle* LivingCreature::Vehicle() const {
  Entity* vehicle = _vehicle.Get();
  if (!vehicle) return nullptr;
  if (auto* thing = dynamic_cast<IVehicle*>(vehicle)) return thing;
  auto* creature = dynamic_cast<LivingCreature*>(vehicle);  // a ridden creature: its brains are the vehicle
  return creature ? dynamic_cast<IVehicle*>(creature->Controller()) : nullptr;
}

bool LivingCreature::IsInBoat() const {
  const Entity* vehicle = _vehicle.Get();
  return vehicle && vehicle->Id() == EntityId::Boat;
}

void LivingCreature::SetVehicle(IVehicle* vehicle) {
  IVehicle* old = Vehicle();
  if (vehicle == old) return;
  // Cleared before RemoveCreature: if the vehicle answers with SetVehicle(nullptr), Vehicle() is
  // already null and the call returns at once.
  _vehicle = nullptr;
  // With no old vehicle the new one cannot be null here, so the creature is mounting from the
  // ground; its lead comes off and may drop as an item.
  if (old)
    old->RemoveCreature(*this);
  else
    RemoveLeadLine(true);
  if (vehicle) _vehicle = &vehicle->Entity();
  if (PressurePlateManager* plates = vehicle ? _container.PressurePlateManager() : nullptr) plates->Unregister(*this);
  OnVehicleChanged();
  VehicleChanged.Raise(old, Vehicle());
}

void LivingCreature::OnVehicleChanged() {
  if (_controller) _controller->VehicleChanged();
}

void LivingCreature::Drive() {  // only the driver steers a boat, not its passenger
  if (Vehicle()->IsDriver(*this)) Vehicle()->Move({Input.x, Input.y});
}

void LivingCreature::MoveOnTarget(Vector3i target, bool needRun, bool needConfirm, float rotationLerp) {
  MoveOnTarget(ToV3(target), needRun, needConfirm, rotationLerp);
}

// Turns to the target, takes the input from the controller or goes straight on, and then lets the
// movement controller take the step, or the vehicle if the creature rides. A movement controller
// must exist when this is called.
void LivingCreature::MoveOnTarget(Vec3 target, bool needRun, bool needConfirm, float rotationLerp) {
  _moveInFrame = true;
  LookAtTarget(target, rotationLerp);
  if (_controller)
    _controller->SetMoveOnTargetInput(target);
  else
    Input = {0, 1, 0};
  _movementController->EnableRunning(needRun);
  if (Vehicle()) return Drive();
  PlayAnimation(needRun ? AnimantionType::Run : AnimantionType::Walk);
  _movementController->Move(MovementData(), nullptr, needConfirm);
  if (!_movementController) return;  // it was disposed of during the move
  if (needConfirm && _controller) {
    Vec3 newPos = Position();
    const bool willMove = _movementController->PositionWillChange(newPos);
    _movementController->ConfirmMove(_controller->ConfirmMove(willMove, ToV3i(newPos)));
  }
  AfterMove();
  SendMoveCreatureEvent(target, needRun);
}

void LivingCreature::Move(Vec2 input, bool needRun) {
  _moveInFrame = true;
  _movementController->EnableRunning(needRun);
  Input = {input.x, input.y, 0};
  if (Vehicle()) return Drive();
  PlayAnimation(input == Vec2(0) ? AnimantionType::Idle : AnimantionType::Walk);
  _movementController->Move(MovementData());
  AfterMove();
}

void LivingCreature::MoveIdle() {
  Input = Vec3(0);
  if (!_movementController) return;
  _movementController->EnableRunning(false);
  if (Vehicle()) return Drive();
  PlayAnimation(AnimantionType::Idle);
  _movementController->Move(MovementData());
  AfterMove();
  // Its own position as the target tells the replicas to stay here.
  SendMoveCreatureEvent(Position(), false);
}

// In a shared game the other devices walk their replicas to the same target.
void LivingCreature::SendMoveCreatureEvent(Vec3 target, bool needRun) {
  constexpr float SENT_STEP = 0.1f;  // blocks along one axis
  IEntityLifeCycleSystem* lifeCycle = _container.EntityLifeCycleSystem();
  if (!lifeCycle || !RulesOf(_container).AnnouncesCreatures) return;
  const Vec3 step = glm::abs(target - NetTrPosition);
  // Measured from the last target that was sent, so small changes add up: after 0.04 and 0.08
  // blocks nothing goes out, at 0.12 it does.
  if (std::max({step.x, step.y, step.z}) < SENT_STEP) return;
  NetTrPosition = target;
  lifeCycle->CreatureMoveSent.Raise(*this, target, needRun);
}

void LivingCreature::AfterMove() {  // removes a creature that has fallen below the world
  IEntityLifeCycleSystem* lifeCycle = _container.EntityLifeCycleSystem();
  if (Position().y < 0 && lifeCycle && Chunk()) lifeCycle->DisposeEntity(Chunk(), *this);
}

void LivingCreature::SetTransform(Vec3 position) {
  SetPosition(position);
  if (_movementController) _movementController->UpdateInPlace();
  if (View()) View()->JumpToPosition();
}

Vector3i LivingCreature::StandingCell() const {
  const Vector3i cell = VoxelPosition();
  // Half a block and a little more is added before rounding down: feet at 64.5 give cell 65, feet
  // at 64.4 give 64.
  return {cell.x, int(std::floor(Position().y + STEP)), cell.z};
}

void LivingCreature::Moved(Vec3 position, bool isNewVoxelPosition) {
  // Has to be found out before SetPosition, after which the two would be compared with themselves.
  const bool isSame = Id() == EntityId::Player && position == Position();
  position.y = std::clamp(position.y, LOWEST, HIGHEST);
  SetPosition(position);
  const bool isClimbing = _movementController && _movementController->State() == StateKind::Climb;
  // Climbing counts as walking even within one cell; a player reported at the same position makes
  // no step.
  if ((isNewVoxelPosition || isClimbing) && !isSame) ProgressStepCycle();
  // This may dispose of the creature, when the new cell is too far from the nearest player.
  if (isNewVoxelPosition && _movementController) OnVoxelPositionChanged(_movementController->FeetCell().Pos);
  StepOnPlates();
}

void LivingCreature::GroundedChanged() {
  StepOnPlates();
  if (!IsGrounded()) return PlayAnimation(AnimantionType::Fall);
  const VoxelPtr ground = _movementController->GroundPtr();
  // A replica does not trample; that is left to the device that decides for creatures. Players are
  // not counted as replicas here.
  const bool isReplica = Id() != EntityId::Player && !RulesOf(_container).DecidesForCreatures;
  // Songbirds alight all day long: one of them would ruin a field.
  const bool isTrampler = !isReplica && !SpawnManagerExtentions::IsFlying(Id());
  if (ground.BlockData().ItemId() == ItemId::Farmland && isTrampler) {  // trampled, with what grows on it
    IWorld& world = *_container.World();
    EvolvedBlocks trampled;
    const BlockDataPosition place = world.GetBlockDataPosition(Dimension(), ground.WorldPos());
    IWorld::AddUpdatedBlock(trampled, BlockChangedData(BlockChangedDataItem(place, BlockData(ItemId::Dirt, 0))));
    // The soil is changed before the crop is torn out, and the crop has a change list of its own,
    // for which the events are raised separately.
    world.UpdateBlockWithRender(trampled, true, true);
    IBuildManager* builds = _container.GeneralBuildManager();
    if (const BlockDataPosition plant = place.Up(); builds && plant.Chunk && Is::Crops(plant.BlockData().ItemId())) {
      EvolvedBlocks torn;
      builds->ProcessDestroy(plant, nullptr, true, torn, true, false);
      world.RaiseUpdatedBlockEvents(torn);
    }
  }
  PlayAnimation(Input == Vec3(0) ? AnimantionType::Stop : AnimantionType::Walk);
}

// --- Looks

void LivingCreature::PlayAnimation(AnimantionType type) {
  Quarvo::AnimatorUser& animator = AnimatorUser();
  if (!animator.Get()) return;
  if (IsDead() && type != AnimantionType::Dead) return;  // one that dies in the air still moves, and lands
  // At most one of the three flags is on after a call. isRunning sets the walking flag, isFast the
  // running one.
  auto set = [&](bool isDead, bool isRunning, bool isFast) {
    animator.SetBool(AnimProp().DeadId, isDead);
    animator.SetBool(AnimProp().WalkId, isRunning);
    animator.SetBool(AnimProp().RunId, isFast);
  };
  // A riding creature sits still whatever it was asked to play; the player is the exception.
  if ((Id() != EntityId::Player && Vehicle()) || type == AnimantionType::Idle) {
    set(false, false, false);
    type = AnimantionType::Idle;
  } else {
    animator.SetBool(AnimProp().ExitIdleId, true);
    if (type == AnimantionType::Run && !IsRunAnimationExist()) type = AnimantionType::Walk;
    switch (type) {
      case AnimantionType::Walk:
      case AnimantionType::Fall:
        set(false, true, false);
        break;
      case AnimantionType::Run:
        set(false, false, true);
        break;
      case AnimantionType::Dead:
        set(true, false, false);
        break;
      case AnimantionType::Attack:
        // The walking flag is left alone, so a creature can strike while it walks.
        animator.SetBool(AnimProp().RunId, false);
        animator.SetTrigger(AnimProp().AttackId);
        break;
      default:
        set(false, false, false);
        break;
    }
  }
  // Gets the type after the replacements above: Run for an animal on a cart arrives as Idle.
  if (_controller) _controller->PlayAnimationCore(type);
}

void LivingCreature::CheckAnimation() {
  if (!IsVisible()) return;  // the visibility was checked earlier in this tick
  const SpeedKind speed = _movementController->SpeedState();
  if (speed != SpeedKind::Walk && speed != SpeedKind::Run && speed != SpeedKind::Sneaking) return;
  const float walk = Info().MovementData.WalkSpeed;
  // Keeps the legs in step with the ground: at speed 5.6 and a walking speed of 4.3 the multiplier
  // is about 1.3, for a child 2.6. A walking speed of 0 would divide by zero.
  if (walk > 0)
    AnimatorUser().SetFloat(AnimProp().MoveMultiplier,
                            (IsAdult() ? 1.0f : 2.0f) * _movementController->GetSpeed() / walk);
}

// --- Sight

bool LivingCreature::CanReachTarget(const LivingCreature& target) const {
  auto boxOf = [](const LivingCreature& creature) {
    const Engine::Bounds box = creature.BoundBox();
    return Engine::Bounds::Around(creature.Position() + box.Center(), box.Size());
  };
  const Engine::Bounds targets[] = {boxOf(target)};
  // Settled before the direction is computed: two creatures on one spot have a way of length 0,
  // which cannot be normalized.
  if (targets[0].Overlaps(boxOf(*this))) return true;
  const Vec3 way = target.Position() - Position();
  // Only the target's box is tested, so this limits the distance; blocks in between are judged by
  // the walk below.
  if (AABBHelper::AabbRaycast(Position(), Engine::Normalize(way), float(Info().MaxChaseDistance), targets) ==
      AABBRaycastResult::None)
    return false;
  const Vec3 step = Engine::Normalize(way) * 0.5f;
  Vec3 at = Position();
  // Goes half a block at a time: for 3.2 blocks, floor(6.4) = 6 steps that end 3 blocks away,
  // short of the target itself.
  for (int i = int(std::floor(2 * Engine::Length(way))); i > 0; --i) {
    at += step;
    // With feet at 64 the limit is 64.51: a block with its top at 0.5 does not shield, a full one
    // reaches 65 and does.
    const float high = at.y + STEP, floor = std::floor(high);  // what reaches no higher shields nobody
    const VoxelPtr cell(*_container.World(), Dimension(), ToV3i({at.x, floor, at.z}));
    if (floor + ShieldHeight(cell.BlockData()) > high) return false;
  }
  return true;
}

}  // namespace Qel::Quarvo
