// See IPlayerStats.
#pragma once

#include "core/signals/Subscriptions.h"
#include "kitlo/enums/WorldTypes.h"
#include "player/stats/IPlayerStats.h"

namespace Qel::Quarvo {

class IPlayerController;
class IServiceLocator;

// Used only by the constructor, which brings the values into range. The tick counters are not part
// of it and start at 0.
struct StatsRecord {  // the values of a player's record; a dead player starts afresh
  float Health = 20;
  int Hunger = 20;
  float Saturation = 20, Exhaustion = 0;
  int Armor = 20, Oxygen = 20;
};

// Holds the values and the counters that time their changes. Setters correct their input and raise
// the events, so code that writes a field directly has to take care of both itself. OnTick expects
// to be called once per tick, since the counters count calls rather than time.
class PlayerStats final : public IPlayerStats {
 public:
  // Most of these are limits for counters that fire on the call after the limit is reached, so 80
  // means every 81st tick. RegeneratingTickCount divides the tick number instead and gives exactly
  // every 20th.
  static constexpr int HealthTickCount = 80, HealthRegenT1TickCount = 10, HealthRegenT2TickCount = 30,
                       HungerTickCount = 2400, DrowningTickCount = 20, RegeneratingTickCount = 20;

  PlayerStats(IServiceLocator& container, IPlayerController& player, bool immortal, const StatsRecord& record = {});
  ~PlayerStats() override;

  KitloCore::DamageType LastHitType() const override { return _lastHitType; }
  bool IsDead() const override { return _health <= 0; }
  float Health() const override { return _health; }
  void SetHealth(float value) override;
  void RestoreHealth(float value) override;
  int Hunger() const override { return _hunger; }
  void SetHunger(int value) override;
  float Exhaustion() const override { return _exhaustion; }
  void SetExhaustion(float value) override;
  float Saturation() const override { return _saturation; }
  void SetSaturation(float value) override;
  int Armor() const override { return _armor; }
  void SetArmor(int value) override;
  int Oxygen() const override { return _oxygen; }
  void SetOxygen(int value) override;
  float Absorption() const override { return _absorption; }
  void SetAbsorption(float value) override;
  float Damage() const override { return _damage; }
  int DigDistance() const override { return _digDistance; }
  int MeleeAttackDistance() const override { return _meleeAttackDistance; }

  int TotalExperience() const override { return _totalExperience.Value().TotalExperience(); }
  int Level() const override { return _totalExperience.Value().Level(); }
  float LevelExperience() const override { return _totalExperience.Value().LevelExperience(); }
  float ExpToLvlUp() const override { return _totalExperience.Value().ExpToLvlUp(); }
  void ChangeExperience(int value) override;
  void PayLevel(int level) override;
  void WipeExperience() override { SetTotalExperience(0); }
  // Sets the value without the level-up sound or the report to the game services; these belong to
  // ChangeExperience.
  void SetTotalExperience(int value) override;

  void OnTick(int64_t tick) override;
  void ReceiveDamage(float damage, KitloCore::DamageType type, KitloCore::EntityId attacker) override;
  void IncreaseExhaustion(KitloCore::ExhaustionType type) override;
  void EatFood(const FoodProperties& food) override;
  void ChangeDamage(const std::shared_ptr<Item>& previous, const std::shared_ptr<Item>& current) override;
  void RestoreParametersAfterDeath() override;
  void ReceiveStatsFromNetwork(float health, int hunger, int armor, int oxygen, int totalExp, float saturation,
                               float exhaustion, float absorption) override;
  void ReadHealth(float value) override;

 private:
  void OnDifficultyChanged(KitloCore::LevelDifficulty difficulty);
  void OnGameEjected();
  void Die();
  void ProcessHunger();
  void ProcessHealth();
  void Waste(float health, KitloCore::DamageType why);
  void ProcessExhaustion();
  bool CanLoseHunger() const;
  void HurtShown();  // his body blinks red, with the arm before his eyes, and he cries out

  IServiceLocator& _container;
  IPlayerController& _player;
  // Guards the setters of health, hunger, saturation, exhaustion and oxygen. Armour, absorption
  // and experience change for an immortal player as well.
  const bool _immortal;
  int _minHealth = 0;  // hunger does not lower health below this
  KitloCore::LevelDifficulty _difficulty = KitloCore::LevelDifficulty::Normal;
  KitloCore::DamageType _lastHitType = KitloCore::DamageType::None;
  KitloCore::EntityId _lastAttacker = KitloCore::EntityId::NotSet;
  // Starts far enough back that a hit at tick 0 does not fall within the immune ticks.
  int64_t _lastTimeHit = -1000;  // tick
  // The hardest hit of the present immune span; later hits are measured against it.
  float _lastDamageAmount = 0;
  float _health = 20, _saturation = 20, _exhaustion = 0, _absorption = 0, _damage = 1;
  int _hunger = 20, _armor = 0, _oxygen = 20;
  // These have no default, so the constructor must set both.
  int _digDistance, _meleeAttackDistance;
  // Drowning and starving both use _healthLoseTick. ProcessExhaustion sets _hungerLoseTick to its
  // limit to make a loss of hunger due.
  int _healthRegenerateTick = 0, _healthLoseTick = 0, _hungerLoseTick = 0;
  // Declared last and so destroyed first, while the fields that its handlers write still exist.
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
