// Everything that potions, food, enchantments of worn armour and of the held item do to one living thing, gathered into
// the values that the rules read. Lasting potions tell it their values when they begin, and the same ones negated when
// they end. Main thread.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "engine/base/Event.h"
#include "kitlo/enums/DamageType.h"
#include "kitlo/enums/EnchantmentType.h"

namespace Qel::Quarvo {

class Item;
class Potion;

class IEffectManager {
 public:
  using ItemPtr = std::shared_ptr<Item>;
  using PotionPtr = std::shared_ptr<Potion>;

  virtual ~IEffectManager() = default;

  Engine::Event<Potion&, bool, int> PotionEffectChanged;  // has it begun (or ended), how many last now

  virtual void Init() = 0;  // listens to what its owner wears and holds; once more after each resurrection
  virtual void Dispose() = 0;
  virtual void OnTick(int64_t tick) = 0;

  virtual void ResetAllEffects() = 0;
  virtual void ResetArmorEffects() = 0;
  virtual void ResetWeaponEffects() = 0;
  virtual void ResetPotionEffects(bool isDestroyPotions) = 0;
  virtual void ResetMendingItems() = 0;

  // --- Potions and food. Refused: a potion that is weaker than a lasting one of its type, or ends before an equal one,
  // and every one in a shared game.
  virtual bool AddPotion(PotionPtr potion) = 0;  // false: refused
  virtual void AddFood(const Item& item) = 0;
  virtual const std::vector<PotionPtr>& Potions() const = 0;  // those that last; changes with every hit and tick

  virtual float MeleeDamageBoost() const = 0;
  virtual float MeleeDamageReducing() const = 0;
  virtual float PercentSpeedBoost() const = 0;
  virtual float PercentSpeedReducing() const = 0;
  virtual float AccumulatedSpeedBoost() const = 0;  // a factor
  virtual float JumpBoost() const = 0;
  virtual float PercentFallDamageReducing() const = 0;
  virtual bool IsFireResistance() const = 0;
  virtual bool IsInvisible() const = 0;
  virtual bool IsNightVision() const = 0;
  virtual bool IsStopOxygenConsumption() const = 0;
  virtual float UnderwaterVisibilityBoost() const = 0;
  virtual float HasteFactor() const = 0;  // factor of the time that digging takes

  virtual void UpdateSpeedBoost(const Potion& potion, float boost) = 0;
  virtual void UpdateSpeedReducing(const Potion& potion, float decrease) = 0;
  virtual void UpdateMeleeDamageBoost(float boost) = 0;
  virtual void UpdateMeleeDamageRedusing(float decrease) = 0;
  virtual void UpdateLeaping(const Potion& potion, float jumpBoost, float fallDamageReducing) = 0;
  virtual void UpdateFireResistance(const Potion& potion, bool isOn) = 0;
  virtual void UpdateInvisibility(const Potion& potion, bool isInvisible) = 0;
  virtual void UpdateWaterBreathing(const Potion& potion, float visibilityBoost, bool isStopOxygenConsumption) = 0;
  virtual void UpdateNightVision(const Potion& potion, bool isNightVision) = 0;
  virtual void UpdateHasteFactor(const Potion& potion, float hasteFactor) = 0;

  // --- Worn armour. `enchantments`: only these count; empty: all.
  virtual void UpdateArmor(const ItemPtr& old, const ItemPtr& current,
                           std::span<const KitloCore::EnchantmentType> enchantments) = 0;
  virtual int GetEnchantmentProtectionFactor(KitloCore::DamageType type) const = 0;  // 0..20
  virtual int BurningTimeReduction() const = 0;                                      // percent
  virtual int UnderwaterBreathingTime() const = 0;
  virtual float RejectDrowningDamageChance() const = 0;
  virtual float UnderwaterVisionDistance() const = 0;  // blocks
  virtual float UnderwaterMovementSpeedBoost() const = 0;
  virtual bool AquaAffinity() const = 0;
  virtual bool IsThorns() const = 0;
  virtual std::vector<float> GetThornChances() const = 0;

  // --- The held item
  virtual void UpdateItemInHand(const ItemPtr& item) = 0;
  virtual int KnockBack() const = 0;
  virtual int FireTicks() const = 0;
  virtual int FireArrowTicks() const = 0;
  virtual float PureDamage() const = 0;
  virtual float UndeadDamage() const = 0;
  virtual float ArthropodsDamage() const = 0;
  virtual float BowDamage() const = 0;
  virtual float ImpalerDamage() const = 0;
  virtual int CommonDrop() const = 0;
  virtual float UncommonDrop() const = 0;
  virtual float RareDrop() const = 0;
  virtual float EquipmentDrop() const = 0;
  virtual int DigMultiplayer() const = 0;
  virtual bool SilkTouchEnabled() const = 0;
  virtual bool InfinityEnabled() const = 0;
  virtual int FortuneLvl() const = 0;
  virtual int FortuneMultiplyer() const = 0;  // drawn anew each time
  virtual bool VanishingEnabled() const { return false; }
  virtual int GetEnchantmentDamageFactor() const { return 0; }

  virtual bool ApplyMending(int expCount) = 0;  // did an item take the experience?
  virtual bool CanDrop(const Item& item) const = 0;
};

}  // namespace Qel::Quarvo
