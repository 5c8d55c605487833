// The local player's health, hunger, air, armour points and experience, with the rules by which they change. Each value
// stays in its range and tells when it changes. In a creative world the player loses nothing. Main thread.
#pragma once

#include <cstdint>
#include <memory>

#include "engine/base/Event.h"
#include "kitlo/enums/DamageType.h"
#include "kitlo/enums/EntityId.h"
#include "kitlo/enums/PlayerTypes.h"
#include "player/stats/Exp.h"

namespace Qel::Quarvo {

class Item;
struct FoodProperties;

class IPlayerStats {
 protected:
  ReactExp _totalExperience;

 public:
  virtual ~IPlayerStats() = default;

  // Each event has the new value and, if there is a second one, its maximum.
  Engine::Event<float, int> OnHealthChange;
  Engine::Event<int, int> OnHungerChange, OnArmorChange, OnOxygenChange;
  Engine::Event<float, float> OnSaturationChange, OnExhaustionChange;
  Engine::Event<float> OnAbsorptionChange;
  Engine::Event<KitloCore::DamageType> PlayerDied;
  Engine::Event<float, KitloCore::DamageType> OnReceiveDamage;  // the damage that is left after absorption
  Engine::Event<> OnRestore;                                    // the player lives again
  RememberingEvent<Exp>& OnExperienceChange = _totalExperience.OnChange;
  RememberingEvent<int>& OnLevelChange = _totalExperience.OnChangeLevel;

  virtual KitloCore::DamageType LastHitType() const = 0;
  virtual bool IsDead() const = 0;
  virtual float Health() const = 0;  // 0..20
  virtual void SetHealth(float value) = 0;
  virtual void RestoreHealth(float value) = 0;  // adds health
  virtual int Hunger() const = 0;               // 0..20, 20: full
  virtual void SetHunger(int value) = 0;
  virtual float Exhaustion() const = 0;  // 0..100
  virtual void SetExhaustion(float value) = 0;
  virtual float Saturation() const = 0;  // 0..Hunger()
  virtual void SetSaturation(float value) = 0;
  virtual int Armor() const = 0;
  virtual void SetArmor(int value) = 0;
  virtual int Oxygen() const = 0;  // 20: full
  virtual void SetOxygen(int value) = 0;
  virtual float Absorption() const = 0;  // spent before health
  virtual void SetAbsorption(float value) = 0;
  virtual float Damage() const = 0;  // of the held item in a melee attack; at least 1
  virtual int DigDistance() const = 0;
  virtual int MeleeAttackDistance() const = 0;

  // --- Experience
  virtual int TotalExperience() const = 0;
  virtual int Level() const = 0;
  virtual float LevelExperience() const = 0;  // experience since the current level began
  virtual float ExpToLvlUp() const = 0;       // experience from this level to the next
  virtual void ChangeExperience(int value) = 0;
  virtual void PayLevel(int level) = 0;
  virtual void WipeExperience() = 0;
  virtual void SetTotalExperience(int value) = 0;

  // --- Time, damage and food
  virtual void OnTick(int64_t tick) = 0;
  virtual void ReceiveDamage(float damage, KitloCore::DamageType type, KitloCore::EntityId attacker) = 0;
  virtual void IncreaseExhaustion(KitloCore::ExhaustionType type) = 0;
  virtual void EatFood(const FoodProperties& food) = 0;
  virtual void ChangeDamage(const std::shared_ptr<Item>& previous, const std::shared_ptr<Item>& current) = 0;
  virtual void RestoreParametersAfterDeath() = 0;
  virtual void ReceiveStatsFromNetwork(float health, int hunger, int armor, int oxygen, int totalExp, float saturation,
                                       float exhaustion, float absorption) = 0;
  virtual void ReadHealth(float value) = 0;  // from a saved record, where 0 means full health
};

}  // namespace Qel::Quarvo
