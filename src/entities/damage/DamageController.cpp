/*
 * Turns the surroundings of an entity into hits that repeat, and its landings into falling damage.
 * The handlers for changed states note the tick from which each harm counts, and OnTick compares
 * its own tick with those notes, so both must come from the same clock. Whatever is due goes to
 * the entity, which applies it. Falls come last in a tick, because they use up the landing that
 * the movement controller reports, along with the mark that makes one fall harmless.
 */
#include "entities/damage/DamageController.h"

#include <algorithm>
#include <stdexcept>

#include "core/DebugQel.h"
#include "entities/CreatureInfo.h"
#include "entities/DamageableEntity.h"
#include "entities/effects/IEffectManager.h"
#include "entities/movement/MovementController.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

using Engine::Vec3;

DamageController::DamageController(DamageableEntity& entity, IServiceLocator& container)
    : _entity(entity), _container(container), _isPlayer(entity.Id() == EntityId::Player), _fireState(FireState::None) {
  InitParameters();
}

void DamageController::InitParameters() {
  // Without settings the fire damage stays as it was until a difficulty is announced.
  if (const IGameSettings* settings = _container.GameSettings()) OnDifficultyChanged(settings->Difficulty());
}

void DamageController::OnDifficultyChanged(LevelDifficulty difficulty) {
  switch (difficulty) {
    case LevelDifficulty::Peaceful:
    case LevelDifficulty::Easy:
      _fireDamageAmount = 1;
      return;
    case LevelDifficulty::Normal:
      _fireDamageAmount = 2;
      return;
    case LevelDifficulty::Hard:
      _fireDamageAmount = 3;
      return;
  }
  throw std::out_of_range("difficulty");
}

int64_t DamageController::Now() const { return _container.VantorEvents()->Time(); }

// The end is exclusive in OnTick, hence the extra tick: set at tick 100 for 40 ticks, the effect
// still holds at 140 and is over at 141.
void DamageController::SetFire(int duration) { _fireEffectTick = Now() + duration + 1; }

void DamageController::ResetParameters() {
  _fireState = FireState::None;
  _isInWater = _isMagma = _isInCobweb = _isCactus = _isInLava = _isSuffocating = _isOnCampfire = false;
  _isFallHarmless = false;
  _fireEffectTick = 0;
  // Zero means that no burn or lava contact has begun; the handlers set a new start only then.
  _startBurningTime = _startLavaTime = _startSuffocationTime = _startPrickingTime = _startCampfireTime = 0;
}

void DamageController::ResetDamageFromFalling() {
  // The mark covers a fall still under way, and the call below discards a landing that has already
  // been reported. CheckFall removes the mark at the next landing, or when it finds the entity no
  // longer falling.
  _isFallHarmless = true;
  if (MovementController* movement = _entity.MovementController()) movement->TakeLanding();
}

// --- What begins and ends

void DamageController::OnFireStateChanged(FireState state) {
  _fireState = state;
  if (state == FireState::None)
    _startBurningTime = 0;
  else if (_startBurningTime == 0)  // afterburning continues the same burn
    _startBurningTime = Now() + 1;
}

void DamageController::OnInLavaStateChanged(InLiquidState state) {
  // A change between two states that both count as being in lava keeps the start, so the rhythm of
  // the hits goes on unbroken.
  _isInLava = state != InLiquidState::None;
  if (!_isInLava)
    _startLavaTime = 0;
  else if (_startLavaTime == 0)
    _startLavaTime = Now() + 1;
}

void DamageController::OnInWaterStateChanged(InLiquidState state) { _isInWater = state != InLiquidState::None; }

void DamageController::OnSuffocatingStateChanged(bool value) {
  // Only a real change touches the start; the same value reported again must not put off the next
  // hit.
  if (std::exchange(_isSuffocating, value) != value) _startSuffocationTime = value ? Now() + SUFFOCATION_TICK : 0;
}

// Cactus and magma share one start. When either changes while the other still holds, the count
// begins anew at the next tick.
void DamageController::UpdatePricking() { _startPrickingTime = _isCactus || _isMagma ? Now() + 1 : 0; }

void DamageController::OnNearCactusStateChanged(bool value) {
  if (std::exchange(_isCactus, value) != value) UpdatePricking();
}

void DamageController::OnOnMagmaBlockStateChanged(bool value) {
  if (std::exchange(_isMagma, value) != value) UpdatePricking();
}

void DamageController::OnCampfireBlockStateChanged(bool value) {
  if (std::exchange(_isOnCampfire, value) != value) _startCampfireTime = value ? Now() + 1 : 0;
}

// --- Hits

void DamageController::OnTick(int64_t tick) {
  MovementController* movement = _entity.MovementController();
  if (_isDisposed || !movement) return;
  if (_isPlayer && _container.GameData()->IsCreative()) {
    // The landing is taken and dropped, so that it cannot hurt the player after creative mode has
    // ended.
    movement->TakeLanding();
    return;
  }
  // Hits come at whole periods from the start, and `first` decides whether the start itself
  // counts. With start 101 and a period of 10, AT_ONCE strikes at 101 and 111, LATER not before
  // 111.
  auto isDue = [tick](int64_t start, int period, int64_t first) {
    const int64_t elapsed = tick - start;
    return elapsed % period == 0 && elapsed >= first;
  };
  constexpr int64_t AT_ONCE = INT64_MIN, LATER = 1;
  if (!_entity.IsFireresistant()) {
    if (_fireState == FireState::Burning && isDue(_startBurningTime, BURNING_TICK, AT_ONCE))
      ProduceImpact(DamageType::Fire);
    // SetFire's span hits in the same rhythm as afterburning. It sets no start of its own, so
    // without a burn the start is 0 and hits fall on multiples of the period.
    if ((_fireState == FireState::Afterburning || tick < _fireEffectTick) &&
        isDue(_startBurningTime, AFTERBURNING_TICK, LATER))
      ProduceImpact(DamageType::AfterBurning);
    if (_isInLava && isDue(_startLavaTime, LAVA_TICK, LATER)) ProduceImpact(DamageType::Lava);
  }
  if (_isSuffocating && isDue(_startSuffocationTime, SUFFOCATION_TICK, AT_ONCE) &&
      !(_isPlayer && movement->IsHeadInLiquid()))
    ProduceImpact(DamageType::Suffocation);
  if ((_isCactus || _isMagma) && isDue(_startPrickingTime, PRICKING_TICK, AT_ONCE)) {
    if (_isCactus) ProduceImpact(DamageType::Cactus);
    if (_isMagma && _entity.Effects() && !_entity.Effects()->IsFireResistance()) ProduceImpact(DamageType::Magma);
  }
  if (_isOnCampfire && isDue(_startCampfireTime, BURNING_TICK, AT_ONCE)) ProduceImpact(DamageType::Campfire);
  CheckFall();
}

void DamageController::CheckFall() {
  MovementController* movement = _entity.MovementController();
  if (!movement) return;  // a hit has ended its life
  const auto landing = movement->TakeLanding();
  if (!landing) {
    if (movement->State() != StateKind::Falling) _isFallHarmless = false;  // that fall has ended, perhaps in water
    return;
  }
  // Taking the mark here limits it to this one landing; the next fall hurts again.
  if (std::exchange(_isFallHarmless, false)) return;
  // Slime softens the landing only for those who do not sneak.
  if (_isInWater || _isInLava || _isInCobweb || (landing->IsOnSlime && !_entity.IsSneaking())) return;
  // What it falls before its first tick in the air does not count. So one block more than the safe height is harmless,
  // and nobody is hurt who runs down steps and takes four at once.
  constexpr float UNSEEN = 0.01f;
  float damage = landing->Height - UNSEEN - float(_entity.Info().SafeFallingDistance);
  if (const IEffectManager* effects = _entity.Effects()) damage -= effects->JumpBoost();
  if (damage <= 0) return;
  // Told before the checks below, so the entity learns of a high fall even where no damage
  // follows, as for a creature that has air as its ground.
  _entity.LandedFromHighAltitude();
  if (_isPlayer && _container.GameData()->IsCreative()) return;
  if (landing->Ground == ItemId::Air && !_isPlayer) return;
  if (landing->Ground == ItemId::Bed) damage *= 0.5f;
  if (landing->Ground == ItemId::Hay_Bale) damage *= 0.2f;
  // Fractions are cut off only after the ground has had its say. With a safe distance of 3, a fall
  // of 10 leaves 6.99: 6 on plain ground, 3 on a bed, 1 on hay.
  ProduceFallingImpact(float(int(damage)));
}

void DamageController::ProduceImpact(DamageType type) {
  _entity.ProduceImpact(CalculateDamage(type), Vec3(0), nullptr, type, nullptr);
}

void DamageController::ProduceFallingImpact(float damage) {
  _entity.ProduceImpact(damage, {0, -1, 0}, nullptr, DamageType::Falling, nullptr);
}

float DamageController::CalculateDamage(DamageType type) const {
  if (type == DamageType::Lava) return 4;
  // Difficulty matters only to a burning player. Other entities take 1 from fire, and so does
  // everybody from the remaining harms, lava aside.
  if (!_isPlayer || (type != DamageType::Fire && type != DamageType::AfterBurning)) return 1;
  switch (_fireState) {
    case FireState::Burning:
      return float(_fireDamageAmount);
    case FireState::Afterburning:
      return float(_afterFireDamageAmount);
    case FireState::None:
      break;
  }
  Core::DebugQel::LogError("Fire damage without burning!");
  return 0;
}

}  // namespace Qel::Quarvo
