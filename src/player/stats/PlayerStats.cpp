/*
 * Applies the survival rules to the local player's values. OnTick runs hunger, health and
 * exhaustion in turn, and these feed each other: healing adds exhaustion, exhaustion eats
 * saturation, and an empty saturation costs hunger. Harm goes through ReceiveDamage, which takes
 * absorption and the immune ticks into account and then calls SetHealth, where death and revival
 * are detected. Saturation is capped by hunger, so hunger has to be set first wherever both
 * change.
 */
#include "player/stats/PlayerStats.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "core/DebugQel.h"
#include "entities/views/EntityGo.h"
#include "helpers/game/EntityKinds.h"
#include "input/body/PlayerMob.h"
#include "items/Item.h"
#include "kitlo/Utils.h"
#include "kitlo/records/PlayerData.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IGameServicesController.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/ISoundManager.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

namespace {

constexpr int FULL = 20;          // health, hunger, air
constexpr float TIRED = 4;        // exhaustion that costs a point of saturation
constexpr int IMMUNE_TICKS = 10;  // after a hit only harder ones hurt, by the difference

// Equal up to the precision of a float.
bool IsSameValue(float a, float b) { return std::abs(a - b) < 1e-6f * std::max(std::abs(a), std::abs(b)) || a == b; }

// Saved values may be infinite or no numbers at all: these become `otherwise`.
float ClampOr(float value, float low, float high, float otherwise) {
  return std::isfinite(value) ? std::clamp(value, low, high) : otherwise;
}

float AmountOf(ExhaustionType type) {
  using enum KitloCore::ExhaustionType;
  switch (type) {
    case Swimming:
      return 0.01f;
    case BreakingABlock:
      return 0.005f;
    case Sprinting:
      return 0.1f;
    case Jumping:
      return 0.05f;
    case AttackingAnEnemy:
      return 0.1f;
    case TakingDamageThatIsNormallyProtectedByArmor:
      return 0.1f;
    case HungerStatusEffect:
      return 0.005f;
    case JumpingWhileSprinting:
      return 0.2f;
    case RegeneratingHealth:
      // More than TIRED, so a healed point always brings ProcessExhaustion to act: from 0 the
      // value goes to 6, then to 2, for one point of saturation.
      return 6;
    case FoodPoisoning:
      return 0.005f;
    case FoodPoisoningFromPufferfish:
      return 0.015f;
  }
  throw std::out_of_range("exType");
}

// Counts ticks. True when the counter has reached its limit, and starts again from 0.
bool IsDue(int& counter, int limit) {
  // The call that finds the counter at its limit is the one that is due. A limit of 20 therefore
  // gives false 20 times and true on the 21st call.
  if (counter < limit) return ++counter, false;
  counter = 0;
  return true;
}

}  // namespace

PlayerStats::PlayerStats(IServiceLocator& container, IPlayerController& player, bool immortal,
                         const StatsRecord& record)
    : _container(container), _player(player), _immortal(immortal), _armor(record.Armor) {
  // Without health in the record the defaults of the fields stay, except for armour. The fields
  // are written directly because the setters refuse changes for an immortal player and would raise
  // events.
  if (record.Health > 0) {
    _health = ClampOr(record.Health, 0, FULL, FULL);
    _hunger = std::clamp(record.Hunger, 0, FULL);
    // Needs the hunger from the line above as its upper limit.
    _saturation = ClampOr(record.Saturation, 0, float(_hunger), 0);
    _exhaustion = ClampOr(record.Exhaustion, 0, 100, 0);
    _oxygen = std::max(record.Oxygen, 0);
  }
  const bool isCreative = _container.GameData()->IsCreative();
  _digDistance = isCreative ? 12 : 6;
  _meleeAttackDistance = isCreative ? 7 : 5;
  _subscriptions.Add<&PlayerStats::OnGameEjected>(_container.EjectedGame, this);
  IGameSettings& settings = *_container.GameSettings();
  _subscriptions.Add<&PlayerStats::OnDifficultyChanged>(settings.OnDifficultyChanged, this);
  // The subscription only reports later changes, so the present difficulty is applied by hand.
  OnDifficultyChanged(settings.Difficulty());
}

PlayerStats::~PlayerStats() = default;

void PlayerStats::OnGameEjected() { _subscriptions.Clear(); }

void PlayerStats::OnDifficultyChanged(LevelDifficulty difficulty) {
  // Peaceful sets no floor of its own and keeps the one before it.
  _difficulty = difficulty;
  if (difficulty == LevelDifficulty::Easy) _minHealth = 10;
  if (difficulty == LevelDifficulty::Normal) _minHealth = 1;
  if (difficulty == LevelDifficulty::Hard) _minHealth = 0;
}

// --- Values

void PlayerStats::SetHealth(float value) {
  // A value that is not finite turns into the present health, which the next line then treats as
  // no change.
  value = ClampOr(value, 0, FULL, _health);
  // Also keeps a dead player from dying again: a further hit is clamped to 0, which equals his
  // health.
  if (_immortal || IsSameValue(value, _health)) return;
  const float old = std::exchange(_health, value);
  // Rising from 0 is a revival and resets the other values too. Hunger goes first, since it caps
  // the saturation.
  if (old <= 0) {
    OnHealthChange.Raise(value, FULL);
    SetHunger(FULL);
    SetSaturation(5);
    SetExhaustion(0);
    return;
  }
  if (value <= 0) return Die();
  OnHealthChange.Raise(value, FULL);
  if (value < old) HurtShown();
}

void PlayerStats::Die() {
  OnHealthChange.Raise(0, FULL);
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayPain(_player.TrPosition());
  DeathData& death = _player.PlayerData().LastDeathData;
  // The right side is complete before it is assigned, so DeathCount + 1 still reads the previous
  // record.
  death = {.WorldPos = _player.CurrentPosWorld(),
           .ChunkPos = _player.CurrentPosChunk(),
           .DimensionType = _player.PlayerData().DimensionType,
           .DamageType = _lastHitType,
           .DeathCount = death.DeathCount + 1};
  if (IAnalyticsReporter* statistic = _container.AnalyticsReporter())
    statistic->SendPlayerDeath(
        _lastHitType, _lastAttacker == KitloCore::EntityId::NotSet ? ToString(_lastHitType) : ToString(_lastAttacker));
  // Raised last, so that listeners find LastDeathData filled in.
  PlayerDied.Raise(_lastHitType);
}

void PlayerStats::HurtShown() {
  PlayerMob* body = _player.PlayerMob();
  if (EntityGo* view = body ? body->View() : nullptr) view->PlayBlinkOnHit();
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayPain(_player.TrPosition());
}

void PlayerStats::RestoreHealth(float value) { SetHealth(std::min(_health + value, float(FULL))); }

void PlayerStats::ReadHealth(float value) { SetHealth(std::abs(value) < 1e-5f ? FULL : value); }

void PlayerStats::SetHunger(int value) {
  if (_immortal || value == _hunger) return;
  // Compares before clamping: eating 4 points at 20 leaves hunger at 20 but still restarts the
  // wait for the next loss and raises the event.
  if (value > _hunger) _hungerLoseTick = 0;
  _hunger = std::clamp(value, 0, FULL);
  OnHungerChange.Raise(_hunger, FULL);
}

void PlayerStats::SetSaturation(float value) {
  if (_immortal || IsSameValue(value, _saturation)) return;
  _saturation = ClampOr(value, 0, float(_hunger), _saturation);
  OnSaturationChange.Raise(_saturation, float(_hunger));
}

void PlayerStats::SetExhaustion(float value) {
  if (_immortal || IsSameValue(value, _exhaustion)) return;
  _exhaustion = ClampOr(value, 0, 100, _exhaustion);
  // The maximum reported is TIRED, the amount at which saturation is charged, although the value
  // itself may reach 100.
  OnExhaustionChange.Raise(_exhaustion, TIRED);
}

void PlayerStats::SetOxygen(int value) {
  if (_immortal) return;
  _oxygen = std::max(value, 0);
  OnOxygenChange.Raise(_oxygen, FULL);
}

void PlayerStats::SetAbsorption(float value) {
  // Negative amounts become 0, which ReceiveDamage relies on when a hit exceeds the absorption.
  _absorption = value > 0 && std::isfinite(value) ? value : 0;
  OnAbsorptionChange.Raise(_absorption);
}

void PlayerStats::SetArmor(int value) {
  _armor = value;
  OnArmorChange.Raise(value, FULL);
}

void PlayerStats::RestoreParametersAfterDeath() {
  // For a dead player this already resets hunger, saturation and exhaustion and raises their
  // events. The direct writes below raise none, but also work for an immortal player.
  SetHealth(FULL);
  _hunger = FULL;
  SetOxygen(FULL);
  _exhaustion = 0;
  OnRestore.Raise();
}

void PlayerStats::EatFood(const FoodProperties& food) {
  // Hunger first, as it caps saturation. With hunger 10, saturation 8 and food worth 5 and 6 the
  // result is 15 and 14; in the other order saturation would stop at 10.
  SetHunger(_hunger + food.FoodPoints);
  SetSaturation(_saturation + food.SaturationPoints);
  SetExhaustion(0);
}

void PlayerStats::ReceiveStatsFromNetwork(float health, int hunger, int armor, int oxygen, int totalExp,
                                          float saturation, float exhaustion, float absorption) {
  // Health must come first: if it rises from 0, SetHealth overwrites hunger, saturation and
  // exhaustion, and the lines below then put the received values in place.
  SetHealth(health);
  SetHunger(hunger);
  SetArmor(armor);
  SetOxygen(oxygen);
  SetSaturation(saturation);
  SetExhaustion(exhaustion);
  SetAbsorption(absorption);
  SetTotalExperience(totalExp);
}

void PlayerStats::ChangeDamage(const std::shared_ptr<Item>& previous, const std::shared_ptr<Item>& current) {
  // Only a previous item resets the damage to that of the bare hand. Without one the new item adds
  // to the stored value, so callers must pass the item that was held.
  if (previous) _damage = 1;
  if (current) {
    const ItemProperties& item = current->ItemProperties;
    // The 1 of the bare hand is already counted: a tool with damage 5 gives 1 + 5 - 1 = 5. An item
    // that is both tool and weapon adds both parts.
    if (item.Tool.ToolType != ToolType::None) _damage += item.Tool.Damage - 1;
    if (item.Weapon.WeaponType != WeaponType::None) _damage += item.Weapon.Damage - 1;
  }
  _damage = std::max(_damage, 1.0f);
}

// --- Experience

void PlayerStats::SetTotalExperience(int value) { _totalExperience.SetValue(Exp(value)); }

void PlayerStats::ChangeExperience(int value) {
  const int level = Level();
  // At the highest level gains are ignored, while losses still count.
  if (value > 0 && level >= Exp::MaxLevel) return;
  // The sum is formed in 64 bits, because two ints could overflow before the clamp.
  SetTotalExperience(Exp::ClampLong(int64_t(TotalExperience()) + value, 0, Exp::MaxTotalExperience));
  if (Level() <= level) return;
  const WorldData& world = _container.GameData()->WorldData;
  if (IGameServicesController* services = _container.GameServicesController())
    services->UpdateExpirience(Level(), world.WasCreative);
  ISoundManager* sounds = _container.SoundsManager();
  if (sounds && world.GameType == GameType::Survival) sounds->PlayLvlUp();
}

void PlayerStats::PayLevel(int level) {
  if (Level() < level) return Core::DebugQel::LogWarning("I can't pay this price! It's so expensive!");
  // Leaves one point above the start of the lower level, so progress within the present level is
  // lost too. Paying 2 levels at a total of 400, which is level 17, leads to 315 + 1 = 316.
  ChangeExperience(ExperienceCalculator::LevelToExp(Level() - level) + 1 - TotalExperience());
}

// --- Time

bool PlayerStats::CanLoseHunger() const {
  return _hunger > 0 && _difficulty != LevelDifficulty::Peaceful && RulesOf(_container).HungerGrows;
}

void PlayerStats::OnTick(int64_t tick) {
  if (_immortal || IsDead()) return;
  if (tick % RegeneratingTickCount == 0 && _difficulty == LevelDifficulty::Peaceful) {
    RestoreHealth(1);
    if (_hunger != FULL) SetHunger(_hunger + 1);
  }
  // Hunger goes before health, so healing and starving are judged by this tick's hunger.
  ProcessHunger();
  ProcessHealth();
  ProcessExhaustion();
}

void PlayerStats::ProcessHunger() {
  const bool canLose = CanLoseHunger();
  if (_hunger == FULL && !canLose) {
    _hungerLoseTick = 0;
  } else if (_hungerLoseTick >= HungerTickCount && canLose) {
    _hungerLoseTick = 0;
    SetHunger(_hunger - 1);
  } else {
    ++_hungerLoseTick;  // counts even while no hunger can be lost, which is then due at once
  }
}

void PlayerStats::ProcessHealth() {
  const bool isDrowning = _oxygen == 0 && _health > 0;
  const bool isStarving = _hunger == 0 && _health > float(_minHealth);
  const bool isHealing = _hunger >= 18 && _health < FULL;
  // Drowning comes before healing. It shares its counter with starving, and only a tick with none
  // of the three clears it: a count of 60 from starving makes the first drowning tick hurt at
  // once.
  if (isDrowning) {
    if (IsDue(_healthLoseTick, DrowningTickCount)) Waste(2, DamageType::Drowning);
  } else if (isHealing) {
    // Full hunger with some saturation left heals on every 11th tick, otherwise on every 31st.
    const int limit = _saturation > 0 && _hunger == FULL ? HealthRegenT1TickCount : HealthRegenT2TickCount;
    if (!IsDue(_healthRegenerateTick, limit)) return;
    RestoreHealth(1);
    IncreaseExhaustion(ExhaustionType::RegeneratingHealth);
  } else if (isStarving) {
    if (IsDue(_healthLoseTick, HealthTickCount)) Waste(1, DamageType::Hunger);
  } else {
    _healthLoseTick = 0;
  }
}

// Harm without an attacker, such as hunger. Where a server decides health, it is told like any other hit.
void PlayerStats::Waste(float health, DamageType why) {
  // ReceiveDamage applies the immune ticks here as well, so a weak point of hunger may be
  // swallowed soon after a harder hit.
  if (RulesOf(_container).ServerDecidesHealth)
    _player.PlayerMob()->ProduceImpact(health, Engine::Vec3(0), nullptr, why, nullptr);
  else
    ReceiveDamage(health, why, EntityId::NotSet);
}

void PlayerStats::IncreaseExhaustion(ExhaustionType type) {
  SetExhaustion(_exhaustion + AmountOf(type));
  ProcessExhaustion();
}

void PlayerStats::ProcessExhaustion() {
  if (_exhaustion < TIRED) return;
  // Takes off one portion per call and leaves the rest for later ones: 9 becomes 5, and 1 the next
  // time.
  SetExhaustion(_exhaustion - TIRED);
  SetSaturation(_saturation - 1);
  if (_saturation > 0) return;
  // ProcessHunger still asks CanLoseHunger, so where hunger cannot fall nothing is taken here.
  _hungerLoseTick = HungerTickCount;  // an empty saturation costs a point of hunger at once
  ProcessHunger();
}

void PlayerStats::ReceiveDamage(float damage, DamageType type, EntityId attacker) {
  if (!std::isfinite(damage) || damage < 0) return;
  if (_absorption > 0) {
    // Worked out before SetAbsorption changes the field. Absorption 3 against damage 5 leaves 2
    // for health. This happens before the immunity check, so even a hit that is then ignored uses
    // absorption up.
    const float left = std::max(damage - _absorption, 0.0f);
    SetAbsorption(_absorption - damage);
    damage = left;
  }
  const int64_t now = _container.VantorEvents()->Time();
  // After a hit of 4 at tick 100, one of 6 at tick 105 costs 2 more and one of 5 at tick 108
  // nothing. Time, type and attacker stay those of the first hit, so the span is not extended:
  // tick 110 is still inside, 111 is not.
  if (now - _lastTimeHit <= IMMUNE_TICKS && !DamageDespiteImmunity(type)) {
    if (damage <= _lastDamageAmount) return;
    const float more = damage - std::exchange(_lastDamageAmount, damage);
    return SetHealth(_health - more);
  }
  // Stored before SetHealth, because Die reads the type and the attacker.
  _lastAttacker = attacker;
  _lastHitType = type;
  _lastTimeHit = now;
  _lastDamageAmount = damage;
  SetHealth(_health - damage);
  OnReceiveDamage.Raise(damage, type);
}

}  // namespace Qel::Quarvo
