// See IEffectManager. One for each living thing, for as long as that object lives: emptied between two lives, not made
// anew. Whoever ticks its owner ticks it too; without potions that costs nothing.
#pragma once

#include <map>

#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"
#include "entities/effects/IEffectManager.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class DamageableEntity;
class IServiceLocator;

class EffectManager final : public IEffectManager {
 public:
  // Upper bound of the protection factor, however many enchanted pieces are worn.
  static constexpr int MaxEpf = 20;

  EffectManager(DamageableEntity& owner, IServiceLocator& container) : _owner(&owner), _container(container) {}
  // Does nothing if Dispose has already run. Otherwise the owner is still used here, to detach
  // handlers and end potions, so it must not be gone before this object.
  ~EffectManager() override { Dispose(); }

  void Init() override;
  void Dispose() override;
  void OnTick(int64_t tick) override;

  void ResetAllEffects() override;
  void ResetArmorEffects() override;
  // Leaves the Mending list alone; ResetMendingItems empties that, for worn and held items
  // together.
  void ResetWeaponEffects() override { _hand = {}; }
  void ResetPotionEffects(bool isDestroyPotions) override;
  void ResetMendingItems() override { _mendingItems.clear(); }

  bool AddPotion(PotionPtr potion) override;
  void AddFood(const Item& item) override;
  const std::vector<PotionPtr>& Potions() const override { return _potions; }

  float MeleeDamageBoost() const override { return _meleeDamageBoost; }
  float MeleeDamageReducing() const override { return _meleeDamageReducing; }
  float PercentSpeedBoost() const override { return Largest(_percentSpeedBoostSet); }
  float PercentSpeedReducing() const override { return Largest(_percentSpeedReducingSet); }
  // Both sides are percentages: a boost of 40 and a reduction of 15 give 1 + 25 / 100 = 1.25.
  float AccumulatedSpeedBoost() const override { return 1 + (PercentSpeedBoost() - PercentSpeedReducing()) / 100; }
  float JumpBoost() const override { return Largest(_jumpBoostSet); }
  float PercentFallDamageReducing() const override { return Largest(_percentFallDamageReducingSet); }
  // A list and not a single flag, so that the resistance lasts until the last potion that grants
  // it has ended.
  bool IsFireResistance() const override { return !_fireResistances.empty(); }
  bool IsInvisible() const override { return !_invisibles.empty(); }
  bool IsNightVision() const override { return !_nightVisions.empty(); }
  bool IsStopOxygenConsumption() const override { return !_oxygenConsumptionStops.empty(); }
  float UnderwaterVisibilityBoost() const override { return _underwaterVisibilityBoost; }
  float HasteFactor() const override;

  // The end of the potion must pass the same number negated, or its entry stays in the set.
  void UpdateSpeedBoost(const Potion& potion, float boost) override { Add(_percentSpeedBoostSet, potion, boost); }
  void UpdateSpeedReducing(const Potion& potion, float decrease) override {
    Add(_percentSpeedReducingSet, potion, decrease);
  }
  void UpdateMeleeDamageBoost(float boost) override;
  void UpdateMeleeDamageRedusing(float decrease) override;
  void UpdateLeaping(const Potion& potion, float jumpBoost, float fallDamageReducing) override;
  void UpdateFireResistance(const Potion& potion, bool isOn) override { Set(_fireResistances, potion, isOn); }
  void UpdateInvisibility(const Potion& potion, bool isInvisible) override;
  void UpdateWaterBreathing(const Potion& potion, float visibilityBoost, bool isStopOxygenConsumption) override;
  void UpdateNightVision(const Potion& potion, bool isNightVision) override {
    Set(_nightVisions, potion, isNightVision);
  }
  // Takes the factor itself, not a difference from 1: 0.8 at the beginning, -0.8 at the end.
  void UpdateHasteFactor(const Potion& potion, float hasteFactor) override { Add(_hasteFactors, potion, hasteFactor); }

  void UpdateArmor(const ItemPtr& old, const ItemPtr& current,
                   std::span<const KitloCore::EnchantmentType> enchantments) override;
  int GetEnchantmentProtectionFactor(KitloCore::DamageType type) const override;
  int BurningTimeReduction() const override { return _worn.BurningTimeReduction; }
  int UnderwaterBreathingTime() const override { return _worn.Respiration * 15; }
  // Level 1 gives 0.5, level 3 gives 0.75, and without the enchantment it is 0.
  float RejectDrowningDamageChance() const override { return float(_worn.Respiration) / float(_worn.Respiration + 1); }
  float UnderwaterVisionDistance() const override { return float(_worn.Respiration * 10); }
  // Level 3, the highest that AddWorn lets through, gives the full 1.
  float UnderwaterMovementSpeedBoost() const override { return float(_worn.DepthStrider) / 3; }
  bool AquaAffinity() const override { return _worn.AquaAffinity; }
  bool IsThorns() const override { return !_worn.ThornsChances.empty(); }
  // A copy, so the caller may go on drawing from it while a change of armour rebuilds _worn.
  std::vector<float> GetThornChances() const override { return _worn.ThornsChances; }

  void UpdateItemInHand(const ItemPtr& item) override;
  int KnockBack() const override { return _hand.KnockBack; }
  int FireTicks() const override { return _hand.FireTicks; }
  int FireArrowTicks() const override { return _hand.FireArrowTicks; }
  float PureDamage() const override { return _hand.PureDamage; }
  float UndeadDamage() const override { return _hand.UndeadDamage; }
  float ArthropodsDamage() const override { return _hand.ArthropodsDamage; }
  float BowDamage() const override { return _hand.BowDamage; }
  float ImpalerDamage() const override { return _hand.ImpalerDamage; }
  int CommonDrop() const override { return _hand.CommonDrop; }
  float UncommonDrop() const override { return _hand.UncommonDrop; }
  float RareDrop() const override { return _hand.RareDrop; }
  float EquipmentDrop() const override { return _hand.EquipmentDrop; }
  int DigMultiplayer() const override { return _hand.DigMultiplayer; }
  bool SilkTouchEnabled() const override { return _hand.SilkTouchEnabled; }
  bool InfinityEnabled() const override { return _hand.InfinityEnabled; }
  int FortuneLvl() const override { return _hand.FortuneLvl; }
  int FortuneMultiplyer() const override;

  bool ApplyMending(int expCount) override;
  bool CanDrop(const Item& item) const override;

 private:
  using Values = std::vector<std::pair<const Potion*, float>>;  // of the potions that work now: a few
  using Flags = std::vector<const Potion*>;

  // A value here counts only until the next UpdateArmor, so nothing may be written to it that
  // cannot be worked out again from the pieces worn.
  struct Worn {  // what all pieces of armour give together; made anew whenever one changes
    int AllProtection = 0, FireProtection = 0, BlastProtection = 0, ProjectileProtection = 0, FallingProtection = 0;
    int BurningTimeReduction = 0, Respiration = 0, DepthStrider = 0, FrostWalkerRadius = 0;
    bool AquaAffinity = false;
    std::vector<float> ThornsChances;
  };
  // What the held item gives. UpdateItemInHand empties it first, so the zeros here are also the
  // answers for an empty hand.
  struct Hand {
    int KnockBack = 0, FireTicks = 0, FireArrowTicks = 0, CommonDrop = 0, DigMultiplayer = 0, FortuneLvl = 0;
    float PureDamage = 0, UndeadDamage = 0, ArthropodsDamage = 0, BowDamage = 0, ImpalerDamage = 0;
    float UncommonDrop = 0, RareDrop = 0, EquipmentDrop = 0;
    bool SilkTouchEnabled = false, InfinityEnabled = false;
  };

  static float Largest(const Values& values);
  // Adds to the potion's own entry and drops it once the sum is no longer above 0.
  static void Add(Values& values, const Potion& potion, float value);
  static void Set(Flags& flags, const Potion& potion, bool isOn);
  // Adds one piece to _worn without emptying it, so UpdateArmor has to do that before the first
  // piece.
  void AddWorn(const Item& item, std::span<const KitloCore::EnchantmentType> enchantments);
  // Needs a living _owner as soon as an item of the same kind is listed, because it then asks what
  // is worn.
  void AddMending(const ItemPtr& item);
  void RemoveMending(const ItemPtr& item);
  // Attaches or detaches OnEntityPositionChanged, so that only those who wear the enchantment pay
  // for it with each step.
  void SetFrostWalker(int radius);
  // The last two arguments are not used: a piece counts the same wherever it came from.
  void OnArmorChange(const ItemPtr& old, const ItemPtr& current, bool fromSave, bool send);
  void OnItemInHandChanged(const ItemPtr& old, const ItemPtr& current);
  void OnEntityPositionChanged(Vector3i position);
  void OnWorldBuilded();

  // Not owned. Null after Dispose, which the methods that need it take as a sign to do nothing.
  DamageableEntity* _owner;
  IServiceLocator& _container;
  // The second one tells whether the handler for steps is attached now, and must change together
  // with it.
  bool _isInited = false, _isFrostWaking = false;
  // May hold potions that have ended, until the next OnTick announces and removes them.
  std::vector<PotionPtr> _potions;
  // Running sums without a record of who gave what, so each potion must subtract exactly what it
  // added.
  float _meleeDamageBoost = 0, _meleeDamageReducing = 0, _underwaterVisibilityBoost = 0;
  // The keys are bare pointers that own nothing. An entry must go before its potion does.
  Values _percentSpeedBoostSet, _percentSpeedReducingSet, _jumpBoostSet, _percentFallDamageReducingSet, _hasteFactors;
  Flags _fireResistances, _invisibles, _oxygenConsumptionStops, _nightVisions;
  Worn _worn;
  Hand _hand;
  std::vector<ItemPtr> _mendingItems;  // worn or held items with Mending, one of each kind
  // The first lasts until Dispose, the second only until the world has been built once.
  Core::Subscriptions _subscriptions, _untilBuilt;
};

}  // namespace Qel::Quarvo
