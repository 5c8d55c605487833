/*
 * Turns a potion type and level into an effect object and gives it its time. Make picks the class
 * and checks the levels of some types, then GetPotion fills in the durations, which must happen
 * before Apply because a periodic effect reads from them how far it had come. Meals and saved
 * records go through the same GetPotion. The effects work on their target in Apply, in TickAction
 * while they last, and in Finish when they are destroyed.
 */
#include "mechanics/potions/PotionSet.h"

#include <algorithm>
#include <stdexcept>

#include "core/DebugQel.h"
#include "core/RandomManager.h"
#include "entities/LivingCreature.h"
#include "entities/effects/IEffectManager.h"
#include "entities/lifecycle/EntityIds.h"
#include "input/body/PlayerMob.h"
#include "items/ItemDescription.h"
#include "player/stats/IPlayerStats.h"
#include "shell/ports/IClientPlayerController.h"

namespace Qel::Quarvo {

using KitloCore::ExhaustionType;

namespace {

// Whoever fears the sun counts as undead; periodic effects pass over them, and instant ones are
// reversed for them.
bool IsUndead(const LivingCreature& creature) { return SpawnManagerExtentions::IsFearOfSun(creature.Id()); }

// Changes a value of the creature while it lasts.
class DurablePotion final : public Potion {
 public:
  DurablePotion(KitloCore::PotionType type, int lvl, bool isStatusEffect) : Potion(type, lvl, isStatusEffect) {}

  void Apply(LivingCreature& target) override {
    Potion::Apply(target);
    Change(1);
  }

 private:
  // Takes back what Apply added by running the same code with the other sign. Lvl is const, so the
  // amounts match: Swiftness of level 2 gives 40 and later takes 40.
  void Finish() override { Change(-1); }

  void Change(float sign) {
    using enum KitloCore::PotionType;
    // Only level 2 is strong; levels 0 and 1 change the value by the same amount.
    const bool isOn = sign > 0, isStrong = Lvl == 2;
    IEffectManager* effects = Target() ? Target()->Effects() : nullptr;
    if (!effects) return;
    switch (PotionType) {
      case Swiftness:
        return effects->UpdateSpeedBoost(*this, sign * (isStrong ? 40 : 20));
      case Slowness:
        return effects->UpdateSpeedReducing(*this, sign * 50);
      case Haste:
        return effects->UpdateHasteFactor(*this, sign * (isStrong ? 0.8f : 0.9f));
      case Strength:
        return effects->UpdateMeleeDamageBoost(sign * (isStrong ? 6 : 3));
      case Weakness:
        return effects->UpdateMeleeDamageRedusing(sign * 4);
      case Leaping:
        return effects->UpdateLeaping(*this, sign * (isStrong ? 3 : 2), sign * (isStrong ? 50 : 25));
      case FireResistance:
        effects->UpdateFireResistance(*this, isOn);
        // Puts out a fire only at the start; at the end there is nothing of it to take back.
        if (isOn) Target()->StopBurning(true);
        return;
      case Invisibility:
        return effects->UpdateInvisibility(*this, isOn);
      case NightVision:
        return effects->UpdateNightVision(*this, isOn);
      case WaterBreathing:
        return effects->UpdateWaterBreathing(*this, sign * 5, isOn);
      default:
        return;
    }
  }
};

// Hurts or heals by one point at once, and then again and again. One that comes from a save goes on where it was.
class PotionPeriodic final : public Potion {
 public:
  PotionPeriodic(KitloCore::PotionType type, int lvl, bool isStatusEffect, int interval, int steps)
      : Potion(type, lvl, isStatusEffect), _interval(interval), _steps(steps) {}

  void Apply(LivingCreature& target) override {
    Potion::Apply(target);
    // Time already used up tells a resumed effect from a fresh one, which takes its first step at
    // once. Example: interval 25, 36 steps, 50 of 80 ticks left. 30 have passed, so the steps at 0
    // and 25 are done: 36 - 1 - 1 = 34 remain, and the countdown is 25 - 1 - 5 = 19, just as if it
    // had run through.
    const int passed = int(FullDuration - Duration);
    if (passed <= 0) return Step();
    _steps = std::max(_steps - 1 - passed / _interval, 0);
    _countdown = _interval - 1 - passed % _interval;
  }

 private:
  void TickAction(int64_t) override {
    if (_countdown > 0)
      --_countdown;
    else
      Step();
  }

  void Step() {
    LivingCreature& target = *Target();
    const bool heals = PotionType == KitloCore::PotionType::Regeneration;
    const bool isPoison = PotionType == KitloCore::PotionType::Poison;  // poison leaves the last point of health
    // Returning here leaves the countdown at 0, so the step is tried again in the next tick.
    // Poison that waits at the last point of health thus goes on as soon as health rises, and the
    // wait costs no steps.
    if (_steps == 0 || target.IsDead() ||
        (isPoison && (target.CurHealth() <= 1 || target.HasImmunity(KitloCore::PotionType::Poison))))
      return;
    --_steps;
    // One less than the interval, because the tick that finds 0 is the one that steps: 24 ticks of
    // counting and one step make 25.
    _countdown = _interval - 1;
    // The undead use up their steps in the usual rhythm, but feel nothing.
    if (IsUndead(target)) return;
    if (heals)
      target.RestoreHealth(1);
    else
      target.ProduceImpact(1, {}, nullptr, KitloCore::DamageType::Poison, nullptr);
  }

  // Steps still to take, and ticks to wait before the next; either the steps or the duration may
  // run out first.
  int _interval, _steps, _countdown = 0;
};

// Heals or hurts once, and the undead the other way round. The base potions do nothing.
class PotionInstant final : public Potion {
 public:
  PotionInstant(KitloCore::PotionType type, int lvl) : Potion(type, lvl, false, true) {}

  void Apply(LivingCreature& target) override {
    using enum KitloCore::PotionType;
    const bool heals = PotionType == Healing;
    // Any level other than 0 doubles the amount. Types other than Healing and Harming get 0 and
    // stop below.
    const float amount = PotionType == Healing ? (Lvl == 0 ? 4 : 8) : PotionType == Harming ? (Lvl == 0 ? 6 : 12) : 0;
    // Ends the effect before it acts, so it is already Disposed when health changes.
    Potion::Apply(target);
    if (amount == 0 || target.IsDead()) return;
    // Heals if exactly one of the two holds: Healing on the living, or Harming on the undead.
    if (heals != IsUndead(target))
      target.RestoreHealth(amount);
    else
      target.ProduceImpact(amount, {}, nullptr, KitloCore::DamageType::Potion, nullptr);
  }
};

// Makes hungry. Its level is the kind of exhaustion, so that worse food wins.
class FoodHunger final : public Potion {
 public:
  explicit FoodHunger(ExhaustionType exhaustion) : Potion(KitloCore::PotionType::Hunger, int(exhaustion)) {}

 private:
  void TickAction(int64_t) override { Target()->IncreaseExhaustion(ExhaustionType(Lvl)); }
};

// Gives the player points that are lost before his health, and ends with them.
class Absorption final : public Potion {
 public:
  Absorption(int lvl, bool isStatusEffect) : Potion(KitloCore::PotionType::Absorption, lvl, isStatusEffect) {}

  // Sets the points rather than adding to them: level 2 gives 8, whatever was there. A target
  // without player stats ends the effect at once.
  void Apply(LivingCreature& target) override {
    Potion::Apply(target);
    if (IPlayerStats* stats = Stats())
      stats->SetAbsorption(4 * float(Lvl));
    else
      DestroyPotion();
  }

 private:
  IPlayerStats* Stats() const {
    auto* body = dynamic_cast<PlayerMob*>(Target());
    return body ? body->PlayerController().PlayerStats() : nullptr;
  }
  void TickAction(int64_t) override {
    if (Stats() && Stats()->Absorption() <= 0) DestroyPotion();
  }
  void Finish() override {
    // Removes the points that are left when time runs out.
    if (IPlayerStats* stats = Stats()) stats->SetAbsorption(0);
  }
};

void CheckLevel(PotionType type, int level, int min, int max) {
  if (level < min || level > max)
    throw std::out_of_range("There is no " + ToString(type) + " of level " + std::to_string(level));
}

PotionPtr Make(PotionType type, int level, bool isStatusEffect) {
  using enum KitloCore::PotionType;
  switch (type) {
    case WaterBottle:
    case Akward:
    case Thick:
    case Mundane:
    case Experience:
    case Healing:
    case Harming:
      return std::make_shared<PotionInstant>(type, level);
    case Swiftness:
    case Strength:
    case Leaping:
      CheckLevel(type, level, 0, 2);
      return std::make_shared<DurablePotion>(type, level, isStatusEffect);
    case Haste:
      CheckLevel(type, level, 1, 2);
      return std::make_shared<DurablePotion>(type, level, isStatusEffect);
    // These two ignore isStatusEffect and take any level; Change uses one amount for each.
    case Slowness:
    case Weakness:
      return std::make_shared<DurablePotion>(type, level, false);
    case FireResistance:
    case Invisibility:
    case NightVision:
    case WaterBreathing:
      return std::make_shared<DurablePotion>(type, level, isStatusEffect);
    case Poison:
      CheckLevel(type, level, 0, 2);
      // The level changes the number of steps, not the rhythm: 36 steps of 25 ticks reach from
      // tick 0 to tick 875.
      return std::make_shared<PotionPeriodic>(type, level, false, 25, level == 0 ? 36 : level == 1 ? 96 : 38);
    case Decay:
      return std::make_shared<PotionPeriodic>(type, level, false, 20, 40);
    case Regeneration:
      CheckLevel(type, level, 0, 2);
      // Level 1 has more steps at the same pace, level 2 the plain number at double pace.
      return std::make_shared<PotionPeriodic>(type, level, isStatusEffect, level == 2 ? 25 : 50, level == 1 ? 48 : 18);
    case Hunger:
      // The status effect kind is its own lower limit, so only the upper one can refuse it; other
      // kinds must be 9 or 10.
      CheckLevel(type, level, level == int(ExhaustionType::HungerStatusEffect) ? level : 9, 10);
      return std::make_shared<FoodHunger>(ExhaustionType(level));
    case Absorption:
      return std::make_shared<Quarvo::Absorption>(level, isStatusEffect);
    default:
      return nullptr;
  }
}

}  // namespace

PotionPtr PotionSet::GetPotion(PotionType type, int level, bool isArrow, int64_t duration, int64_t fullDuration,
                               bool isStatusEffect) {
  PotionPtr potion = Make(type, level, isStatusEffect);
  // Instant effects need no time, and null goes on to the caller.
  if (!potion || potion->IsInstant) return potion;
  const bool isHunger = type == PotionType::Hunger;
  const int usual = isHunger ? (ExhaustionType(level) == ExhaustionType::FoodPoisoningFromPufferfish ? 300 : 600)
                             : GetPotionDuration(type, level, isArrow).value_or(0);
  // Each duration is replaced on its own. Hunger given only 80 has 80 ticks left of 600, so a
  // caller who wants a fresh effect passes both.
  potion->Duration = duration > 0 ? duration : usual;
  potion->FullDuration = fullDuration > 0 ? fullDuration : usual;
  return potion;
}

std::vector<PotionPtr> PotionSet::GetFood(ItemId itemId) {
  const auto happens = [](float chance) { return Core::RandomManager::NextFloat() <= chance; };
  const auto poison = [](int level, int duration) {
    // Both durations are the same, so that the poison starts fresh: 80 ticks hold steps at 0, 25,
    // 50 and 75, at most 4 points.
    return GetPotion(PotionType::Poison, level, false, duration, duration);
  };
  const auto hunger = [](ExhaustionType type) { return GetPotion(PotionType::Hunger, int(type)); };
  switch (itemId) {
    case ItemId::Golden_Apple:
      // Steps at 0, 25, 50, 75 and 100 restore up to 5 points, since the last tick still acts;
      // Absorption adds 8.
      return {GetPotion(PotionType::Regeneration, 2, false, 100, 100),
              GetPotion(PotionType::Absorption, 2, false, 2400, 2400)};
    case ItemId::Raw_Chicken:
      if (happens(0.3f)) return {hunger(ExhaustionType::FoodPoisoning)};
      return {};
    case ItemId::Rotten_Flesh:
      if (happens(0.8f)) return {hunger(ExhaustionType::FoodPoisoning)};
      return {};
    case ItemId::Spider_Eye:
      return {poison(0, 80)};
    case ItemId::Poisonous_Potato:
      if (happens(0.6f)) return {poison(0, 80)};
      return {};
    case ItemId::Pufferfish:
      // The 38 steps can be used up by tick 925, before the 1200 ticks are over.
      return {poison(2, 1200), hunger(ExhaustionType::FoodPoisoningFromPufferfish)};
    default:
      return {};
  }
}

std::vector<KitloCore::PotionData> PotionSet::ToRecords(const std::vector<PotionPtr>& potions) {
  std::vector<KitloCore::PotionData> records;
  const auto add = [&](const Potion& potion) {
    // Both durations are kept, because their difference is what lets a periodic effect resume.
    records.push_back({potion.PotionType, potion.Lvl, potion.Duration, potion.FullDuration});
  };
  for (const PotionPtr& potion : potions) {
    if (potion->Disposed()) continue;
    if (potion->Interrupted) add(*potion->Interrupted);  // first, so that it is interrupted again
    add(*potion);
  }
  return records;
}

void PotionSet::Restore(const std::vector<KitloCore::PotionData>& records, IEffectManager& effects) {
  // The try is the body of the loop, so a record that throws, for instance for its level, is
  // logged and the next ones are still restored.
  for (const KitloCore::PotionData& record : records) try {
      effects.AddPotion(GetPotion(record.PotionType, record.Lvl, false, record.Duration, record.FullDuration));
    } catch (...) {
      Core::DebugQel::LogCaught("A saved effect");
    }
}

}  // namespace Qel::Quarvo
