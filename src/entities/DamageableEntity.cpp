/*
 * Keeps the health of an entity and finds out on each tick what its surroundings do to it.
 * CheckHazards asks the movement controller for the cells around the body and hands them to the
 * checks. These store what they find through setters such as SetInFire, which tell the
 * DamageController about changes alone. Fire has a state, _inFire, and a timer made of
 * _startBurningTick and _burningTicks, where a start of 0 means that none is running. The liquids
 * are checked before the fire, because CheckFire reads the water state.
 */
#include "entities/DamageableEntity.h"

#include <algorithm>
#include <cmath>

#include "core/DebugQel.h"
#include "entities/damage/DamageController.h"
#include "entities/effects/IEffectManager.h"
#include "entities/lifecycle/EntityIds.h"
#include "entities/movement/MovementController.h"
#include "entities/vehicles/IVehicle.h"
#include "entities/views/EntityGo.h"
#include "entities/views/FireParticleSystemComponent.h"
#include "helpers/game/BlockIds.h"
#include "helpers/game/EntityKinds.h"
#include "helpers/game/LocalPlayer.h"
#include "input/body/PlayerMob.h"
#include "kitlo/records/NetRecords.h"
#include "mechanics/portals/PortalManager.h"
#include "mechanics/potions/PotionSet.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/ISoundManager.h"
#include "shell/ports/IUIManager.h"
#include "shell/records/EntityData.h"
#include "simulation/DayNightTimeManager.h"
#include "simulation/weather/WeatherController.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

DamageableEntity::DamageableEntity(IServiceLocator& container, EntityId id)
    : Entity(container, id), _damageController(std::make_unique<Quarvo::DamageController>(*this, container)) {
  AddQelComponent(std::make_unique<FireParticleSystemComponent>(container, *this), false);
}

// Defined here because destroying the unique_ptr needs the complete DamageController.
DamageableEntity::~DamageableEntity() = default;

void DamageableEntity::OnEjectedGame() {
  _damageController->Dispose();
  Entity::OnEjectedGame();
}

void DamageableEntity::OnDayHasStarted() { _damageController->OnDayHasStarted(); }
void DamageableEntity::OnNightHasStarted() { _damageController->OnNightHasStarted(); }
void DamageableEntity::OnDifficultyChanged(int difficulty) {
  _damageController->OnDifficultyChanged(LevelDifficulty(difficulty));
}

IVehicle* DamageableEntity::Vehicle() const { return nullptr; }
void DamageableEntity::SetVehicle(IVehicle*) {}

// Values that are not finite are ignored, so a failed calculation can't spoil the health. There is
// an upper bound but no lower one, and listeners get the bounded value: 25 with a maximum of 20
// arrives as 20.
void DamageableEntity::SetCurHealth(float value) {
  if (!std::isfinite(value) || value == _curHealth) return;
  _curHealth = std::min(value, MaxHealth());
  HealthChanged.Raise(_curHealth, *this);
}

// The difference points from the entity to `pos`, so it is a pull towards that place and not a
// push away.
void DamageableEntity::KnockByBobber(Vec3 pos) { Propel(pos - Position(), 1); }

// The hazards come first, so the damage controller works with the states of this tick and not of
// the last one.
void DamageableEntity::OnTick(int64_t tick) {
  CheckHazards();
  CheckAnimation();
  _damageController->OnTick(tick);
  if (_effects) _effects->OnTick(tick);
}

void DamageableEntity::GetEntityData(EntityData& record) const {
  Entity::GetEntityData(record);
  record.HealF = _curHealth;
  if (_effects) record.PotionData = PotionSet::ToRecords(_effects->Potions());
}

// Puts the entity back into the state of a new one. Some fields are set directly, without telling
// the damage controller, which resets itself at the end.
void DamageableEntity::ResetParameters() {
  Entity::ResetParameters();
  SetIsSuffocating(false);
  SetIsNearCactus(false);
  SetIsOnSlimeBlock(false);
  SetIsOnMagmaBlock(false);
  _isOnCampfireBlock = _isInCobweb = _isInPortal = false;
  _inWater = InLiquidState::None;
  _startBurningTick = 0;
  _burningTicks = _startSuffocatingInLiquidTick = 0;
  SetLavaState(InLiquidState::None);
  _inFire = FireState::None;
  // Before the listeners are dropped, so that those still registered hear of the restored health.
  SetCurHealth(MaxHealth());
  HealthChanged.Clear();
  _damageController->ResetParameters();
}

void DamageableEntity::SetMeshRendererVisibility(bool value, EntityGo* view, bool first) {
  Entity::SetMeshRendererVisibility(value, view, first);
  // The flames follow what the view really shows and not `value`; without a view they are hidden.
  if (auto* flames = GetQelComponent<FireParticleSystemComponent>()) flames->SetVisibility(view && view->IsVisible());
}

// --- States

namespace {
// Stores the value and tells whether it is a different one. The setters below run on every tick,
// and this keeps them from raising an event each time.
template <class T>
bool Change(T& field, T value) {
  return std::exchange(field, value) != value;
}
}  // namespace

void DamageableEntity::SetInFire(FireState s) {
  if (Change(_inFire, s)) RaiseFireStateChangedEvent(s);
}
void DamageableEntity::SetLavaState(InLiquidState s) {
  if (Change(_lavaState, s)) RaiseInLavaStateChanged(s);
}
void DamageableEntity::SetWaterState(InLiquidState s) {
  if (Change(_inWater, s)) RaiseInWaterStateChanged(s);
}
void DamageableEntity::SetIsSuffocating(bool value) {
  if (Change(_isSuffocating, value)) RaiseSuffocatingStateChangedEvent(value);
}
void DamageableEntity::SetIsOnMagmaBlock(bool value) {
  if (Change(_isOnMagmaBlock, value)) RaiseOnMagmaBlockStateChangedEvent(value);
}
void DamageableEntity::SetIsOnSlimeBlock(bool value) {
  if (Change(_isOnSlimeBlock, value)) RaiseOnSlimeBLockStateChangedEvent(value);
}
void DamageableEntity::SetIsOnCampfireBlock(bool value) {
  if (Change(_isOnCampfireBlock, value)) RaiseOnCampfireBlockStateChangedEvent(value);
}
void DamageableEntity::SetIsNearCactus(bool value) {
  if (Change(_nearCactus, value)) RaiseNearCactusStateChangedEvent(value);
}
void DamageableEntity::SetIsInCobweb(bool value) {
  if (Change(_isInCobweb, value)) RaiseInCobwebStateChangedEvent(value);
}

void DamageableEntity::RaiseOnMagmaBlockStateChangedEvent(bool state) {
  _damageController->OnOnMagmaBlockStateChanged(state);
}
void DamageableEntity::RaiseInWaterStateChanged(InLiquidState state) {
  _damageController->OnInWaterStateChanged(state);
  if (EntityGo* view = View()) view->UpdateShadowVisibility();
}
void DamageableEntity::RaiseFireStateChangedEvent(FireState state) {
  _damageController->OnFireStateChanged(state);
  // Burning and Afterburning look the same: the flames go out with None alone.
  if (auto* flames = GetQelComponent<FireParticleSystemComponent>()) flames->UpdateFireState(state != FireState::None);
}
void DamageableEntity::RaiseInLavaStateChanged(InLiquidState state) { _damageController->OnInLavaStateChanged(state); }
void DamageableEntity::RaiseNearCactusStateChangedEvent(bool state) {
  _damageController->OnNearCactusStateChanged(state);
}
void DamageableEntity::RaiseSuffocatingStateChangedEvent(bool state) {
  _damageController->OnSuffocatingStateChanged(state);
}
void DamageableEntity::RaiseOnSlimeBLockStateChangedEvent(bool state) {
  _damageController->OnSlimeBLockStateChanged(state);
}
void DamageableEntity::RaiseOnCampfireBlockStateChangedEvent(bool state) {
  _damageController->OnCampfireBlockStateChanged(state);
}
void DamageableEntity::RaiseInCobwebStateChangedEvent(bool state) { _damageController->InCobwebStateChanged(state); }

// --- Fire

int64_t DamageableEntity::Now() const { return _container.VantorEvents()->Time(); }

bool DamageableEntity::HasFireResistance() const { return _effects && _effects->IsFireResistance(); }

// The damage controller gets the duration in any case. The timer here is left alone while the
// entity stands in flames, since CheckFire starts a new one when it leaves them.
void DamageableEntity::SetFire(int duration) {
  _damageController->SetFire(duration);
  if (_inFire == FireState::Burning) return;
  // At least 1, because 0 means that no timer runs.
  _startBurningTick = std::max<int64_t>(Now(), 1);
  _burningTicks = duration;
  if (!HasFireResistance()) SetInFire(FireState::Afterburning);
  // Raised even if the state has not changed, so that an entity with fire resistance shows flames
  // too although its _inFire stays None.
  RaiseFireStateChangedEvent(FireState::Afterburning);
}

void DamageableEntity::StopBurning(bool removeEffect) {
  if (removeEffect) _damageController->SetFire(-2);
  SetInFire(FireState::None);
  _startBurningTick = 0;
  _burningTicks = 0;
  // Raised even if the state was None already: that puts out the flames which SetFire lit on an
  // entity with fire resistance.
  RaiseFireStateChangedEvent(FireState::None);
}

// The ticks left: started at 100 for 60 ticks, at 130 there are 30. A timer that has run out gives
// 0 and not a negative number.
int DamageableEntity::GetFireDuration() const {
  if (_inFire == FireState::None || _startBurningTick <= 0) return 0;
  return int(std::max<int64_t>(_startBurningTick + _burningTicks - Now(), 0));
}

// --- What is around it; the movement controller knows its cells

void DamageableEntity::CheckHazards() {
  if (CurHealth() <= 0 || !_movementController) return;
  // Taken once, so that all checks of a tick judge the same cells.
  const Surroundings around = _movementController->Around();
  CheckLavaAndWater(around);
  CheckSuffocation(around);
  CheckFire(around);
  CheckAfterBurning();
  CheckContacts(around);
  // Comes last, because it may dispose of this entity.
  CheckPortals(around.Feet);
}

// The shorter round: no suffocation and no portals.
void DamageableEntity::CheckHazardsOfThings() {
  if (CurHealth() <= 0 || !_movementController) return;
  const Surroundings around = _movementController->Around();
  CheckLavaAndWater(around);
  CheckFire(around);
  CheckContacts(around);
  CheckAfterBurning();
}

void DamageableEntity::CheckLavaAndWater(const Surroundings& around) {
  const ItemId feet = around.Feet.BlockData().ItemId(), head = around.Head.BlockData().ItemId();
  const bool isLava = feet == ItemId::Flowing_Lava || head == ItemId::Flowing_Lava;
  const bool isFeetInWater = feet == ItemId::Flowing_Water, isHeadInWater = head == ItemId::Flowing_Water;
  // Lava goes before water. With fire resistance the entity counts as not being in lava, and the
  // water below is checked as usual.
  if (isLava && !HasFireResistance()) {
    SetWaterState(InLiquidState::None);
    SetLavaState(InLiquidState::Full);
    // A fireproof entity still has the lava state but doesn't catch fire.
    if (IsFireresistant()) return;
    _burningTicks += 2;  // it burns on for a while after it has left the lava
    SetInFire(FireState::Afterburning);
    // Each tick in lava adds 2 while the clock moves on by 1, so the time left grows by 1 a tick.
    // A timer that is still short gets the whole of INSTANT_LAVA_BURNING_TICKS on top, so even a
    // brief touch burns on.
    if (_burningTicks < INSTANT_LAVA_BURNING_TICKS) _burningTicks += INSTANT_LAVA_BURNING_TICKS;
    // A running timer keeps its start; moving it as well would lengthen the burning twice.
    if (_startBurningTick == 0) _startBurningTick = std::max<int64_t>(Now(), 1);
    return;
  }
  SetLavaState(InLiquidState::None);
  // Full is feet and head, High the head alone, Low the feet alone. Feet in water don't count
  // while riding. Each of them ends the fire state here, and CheckFire then sees _inWater and
  // clears the timer.
  if (isFeetInWater && isHeadInWater) {
    SetInFire(FireState::None);
    SetWaterState(InLiquidState::Full);
  } else if (isHeadInWater) {
    SetWaterState(InLiquidState::High);
    SetInFire(FireState::None);
  } else if (isFeetInWater && !Vehicle()) {
    SetWaterState(InLiquidState::Low);
    SetInFire(FireState::None);
  } else {
    SetWaterState(InLiquidState::None);
  }
}

void DamageableEntity::CheckSuffocation(const Surroundings& around) {
  const bool isInLiquid = _movementController->SuffocatingInLiquid(around.Head);
  // In spite of its name this counts ticks in a row with the head in liquid, and one tick outside
  // sets it back to 0. Suffocation starts when the count exceeds the delay: with a delay of 5, on
  // the sixth tick. In solid blocks it starts at once.
  _startSuffocatingInLiquidTick = isInLiquid ? _startSuffocatingInLiquidTick + 1 : 0;
  SetIsSuffocating((isInLiquid && _startSuffocatingInLiquidTick > SuffocationInLiquidDelay) ||
                   _movementController->SuffocatingInSolid(around.Head));
}

bool DamageableEntity::IsInSun() const {
  const DayNightTimeManager* day = _container.DayNightTime();
  if (!day || !day->IsDayTime() || !_chunk || _dimension != DimensionType::Upper ||
      !SpawnManagerExtentions::IsFearOfSun(_id))
    return false;
  const VoxelPtr place(*_container.World(), _dimension, VoxelPosition());
  // Takes full light: sky light 15 at a day level of 1 is enough, while at 0.9 it comes to 13.5
  // and is not.
  return place.HasValue() && float(place.GetLightData().SkyLight()) * day->SkyLightLevelNormalized() >= 15;
}

// The first case that fits decides: immunity, then water or rain, then a fire block, then the sun,
// and last the moment of leaving the flames. Burning means that the cause is still there,
// Afterburning that the timer alone keeps the fire going.
void DamageableEntity::CheckFire(const Surroundings& around) {
  const bool isCreativePlayer = _id == EntityId::Player && _container.GameData()->IsCreative();
  if (IsFireresistant() || isCreativePlayer) return SetInFire(FireState::None);
  // Without both cells nothing can be told, so the fire stays as it is.
  if (!around.Feet.HasValue() || !around.Head.HasValue()) return;
  const ItemId feet = around.Feet.BlockData().ItemId(), head = around.Head.BlockData().ItemId();
  const bool isFire = feet == ItemId::Fire || head == ItemId::Fire;
  const bool isLava = feet == ItemId::Flowing_Lava || head == ItemId::Flowing_Lava;
  // A function rather than a value, so that the weather is asked only when neither fire, lava nor
  // water has settled the matter.
  const auto isInRain = [&] {
    return _container.WeatherController() && _container.WeatherController()->IsBlockUnderRain(around.Head);
  };
  if (!isFire && !isLava && (_inWater != InLiquidState::None || isInRain())) {
    // StopBurning raises an event on each call, so it is called only if something is burning, here
    // or in the damage controller.
    if (_inFire != FireState::None || _startBurningTick || _damageController->IsSetOnFire()) StopBurning(true);
    return;
  }
  if (isFire) {
    if (!HasFireResistance()) SetInFire(FireState::Burning);
    return;
  }
  if (IsInSun()) {
    // A cobweb keeps the sun from setting the entity alight.
    if (!HasFireResistance() && !_isInCobweb) SetInFire(FireState::Burning);
    return;
  }
  if (_inFire != FireState::Burning || HasFireResistance()) return;
  SetInFire(FireState::Afterburning);  // it has left the fire
  const int64_t now = Now();
  // A timer with more time left, from lava for instance, is kept: leaving a fire must not shorten
  // it.
  if (_startBurningTick > 0 && _startBurningTick + _burningTicks - now >= AFTERBURNING_TICKS) return;
  _burningTicks = AFTERBURNING_TICKS;
  const int reduction = _id == EntityId::Player && _effects ? _effects->BurningTimeReduction() : 0;
  // The reduction is in percent and counts for the player alone: 25 leaves three quarters of the
  // time, cut to whole ticks.
  if (reduction >= 1) _burningTicks = int(float(AFTERBURNING_TICKS) * (1 - float(reduction) / 100));
  _startBurningTick = std::max<int64_t>(now, 1);
}

// While the state is Burning the timer can't end the fire. The last tick still counts: started at
// 100 for 60 ticks, it burns at 160 and stops at 161. The fire that the damage controller keeps is
// left alone, hence false.
void DamageableEntity::CheckAfterBurning() {
  if (_inFire == FireState::Burning || _startBurningTick < 1) return;
  if (_startBurningTick + _burningTicks < Now()) StopBurning(false);
}

bool DamageableEntity::IsTouchingMagma(const Surroundings& around) const {
  auto isMagma = [](const VoxelPtr& ptr) {
    uint8_t decor = ptr.BlockData().DecorId();
    // A slope is turned into the id of its full block first, so slopes of magma count too.
    return ConvertSlopeIdToDefaultId(ptr.BlockData().ItemId(), decor) == ItemId::Magma_Block;
  };
  const VoxelPtr& main = around.LastMain;
  if (isMagma(around.Ground) || isMagma(main)) return true;
  using enum Dir9;
  // Looks at the neighbours on the side of the last movement, since the body may reach over the
  // edge of its cell. Diagonals check the two cells beside the corner, not the corner itself.
  switch (_movementController->LastDirection()) {
    case Left:
      return isMagma(main.GetLeft());
    case Right:
      return isMagma(main.GetRight());
    case Forward:
      return isMagma(main.GetForward());
    case Back:
      return isMagma(main.GetBack());
    case ForwardLeft:
      return isMagma(main.GetForward()) || isMagma(main.GetLeft());
    case ForwardRight:
      return isMagma(main.GetForward()) || isMagma(main.GetRight());
    case BackRight:
      return isMagma(main.GetBack()) || isMagma(main.GetRight());
    case BackLeft:
      return isMagma(main.GetBack()) || isMagma(main.GetLeft());
    case Zero:
      break;
  }
  return false;
}

void DamageableEntity::CheckContacts(const Surroundings& around) {
  const VoxelPtr& feet = around.Feet;
  auto isCactus = [](const VoxelPtr& ptr) { return ptr.BlockData().ItemId() == ItemId::Cactus; };
  // The four neighbours are asked for only if the cell at the feet exists; a cactus underfoot
  // counts as well.
  SetIsNearCactus((feet.HasValue() && (isCactus(feet.GetLeft()) || isCactus(feet.GetRight()) ||
                                       isCactus(feet.GetForward()) || isCactus(feet.GetBack()))) ||
                  isCactus(around.Ground));
  SetIsOnSlimeBlock(MovementController::IsSlime(around.Ground));
  // Sneaking protects from magma and campfires, but not from the cactus and slime checked above.
  if (IsSneaking()) {
    SetIsOnMagmaBlock(false);
    SetIsOnCampfireBlock(false);
    return;
  }
  SetIsOnMagmaBlock(!Vehicle() && IsTouchingMagma(around));
  const ItemId feetId = feet.BlockData().ItemId();
  SetIsOnCampfireBlock(feetId == ItemId::Campfire);
  SetIsInCobweb(feetId == ItemId::Cobweb || around.Head.BlockData().ItemId() == ItemId::Cobweb);
}

// The player's controller sends him through portals, and the pets that follow him come along. Other entities wait
// inside one until the player comes through it, too.
void DamageableEntity::CheckPortals(const VoxelPtr& feet) {
  PortalManager* portals = _container.PortalManager();
  const bool isInside = feet.BlockData().ItemId() == ItemId::Portal && !Vehicle();
  // Change has to stand on the left: the other way round, && would skip it on leaving, and the
  // next entry would go unnoticed.
  const bool hasJustEntered = Change(_isInPortal, isInside) && isInside;
  if (!portals || !isInside) return;
  const GameRules& rules = RulesOf(_container);
  if (_id == EntityId::Player && !rules.PortalsLead) {
    // On the tick of entering alone, or the notice would come up again on each tick inside.
    if (hasJustEntered && _container.UIManager()) _container.UIManager()->ShowNotice(UIElement::RestsTogether);
    return;
  }
  if (_id != EntityId::Player && !rules.DecidesForCreatures) return;  // the host decides
  const PlayerMob* player = LocalBody(_container);
  IVehicle* ridden = player ? player->Vehicle() : nullptr;
  // What the player rides is left to the player's own journey; sending it from here too would make
  // it travel twice.
  if (ridden && &ridden->Entity() == this) return;
  const auto* pet = dynamic_cast<const LivingCreature*>(this);
  if (pet && player && pet->NeedSaveWithPlayer(player->PlayerController().PlayerOfflineId())) return;

  const Vector3i place = feet.WorldPos();
  PortalResult entered = portals->Find(_dimension, place);
  // A portal block may belong to a portal that is not registered yet, so it is activated and
  // looked up once more.
  if (!entered.PortalIsFound && portals->ActivatePortal(nullptr, _dimension, place))
    entered = portals->Find(_dimension, place);
  if (!entered.PortalIsFound) return;
  // Before the journey begins: its loading screen lets no sound start.
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayPortalSound();
  // Raised for the player as well, for whom the work here ends with it.
  NetherPortalEntered.Raise(entered);
  if (_id == EntityId::Player) return;

  EntityData record = GetEntityData();
  // Reads the dimension the entity is leaving, so it has to come before record.Dimension is
  // overwritten.
  const PortalData target = PortalManager::TranslateCoordinates(entered.PortalData.Position, record.Dimension);
  const PortalResult exit = portals->FindOrCreateNew(target.Position, target.DimensionType);
  record.Dimension = target.DimensionType;
  // Without a portal on the other side the translated position has to do.
  record.Pos = exit.PortalIsFound ? exit.PortalData.PlayerPosition : target.Position;
  // The entity goes only after the portal has taken over its record, so it is neither lost nor
  // there twice.
  if (portals->AddPortalEntity(entered.PortalData, record))
    _container.EntityLifeCycleSystem()->DisposeEntity(_chunk, *this);
  else
    Core::DebugQel::LogError("Can't find portal for " + entered.PortalData.Position.ToString() + " position");
}

// --- Steps

void DamageableEntity::ProgressStepCycle() {
  ISoundManager* sounds = _container.SoundsManager();
  const bool isCart = IsCart(_id);
  if (!sounds || !(_id == EntityId::Player || _id == EntityId::QuadCopter || isCart || HasPlayerDriver())) return;
  const IWorld& world = *_container.World();
  const Vector3i start = VoxelPosition();
  Vector3i place = start;
  BlockData block = world.GetBlock(_dimension, place);
  if (!isCart) {
    // In the air, soaring or sneaking there are no steps, but there may be swimming sounds. A boat
    // skips this test and looks for a block below like the others.
    if (_id != EntityId::Boat && (!IsGrounded() || InSoarState() || IsSneaking())) {
      if (_inWater != InLiquidState::None) sounds->PlaySwimming(Position());
      return;
    }
    // Looks down through the air for the block that is stood on. One cell below any block will do,
    // two below only a fence, and with anything else there is no sound.
    while (block.ItemId() == ItemId::Air) {
      --place.y;
      const int depth = start.y - place.y;
      block = world.GetBlock(_dimension, place);
      const bool isFence = BlockCollisions().Of(block.ItemId()) == CollisionClass::Fence;
      if (depth > 2 || (depth == 2 && !isFence)) return;
    }
  }
  Entity* self = _id == EntityId::Player ? nullptr : this;  // carts, boats and mounts have step sounds of their own
  const double now = _container.VantorEvents()->VantorTime();
  // The length of a step depends on the block and on running. Until it has passed, calls end here,
  // so this method may be called as often as one likes.
  if (now - _stepSoundLastTime < sounds->GetStepCycleLength(block, self, IsRunning())) return;
  if (!Vehicle()) sounds->PlayStep(block, Position(), self, IsRunning());
  // Also set while riding, when no sound is played, so that getting off doesn't bring a step at
  // once.
  _stepSoundLastTime = now;
}

}  // namespace Qel::Quarvo
