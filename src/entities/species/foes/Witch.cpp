/*
 * Runs a witch's two uses of potions: one is thrown at the target in Attack, the other is drunk
 * from Think. Drinking lasts as long as a timed routine: Think picks a potion, gives its effect,
 * makes her idle and starts Drink, which later ends the animation and plans the next action.
 * Meanwhile Think returns at once, and WillAttack and WillHitBack refuse. The chosen potion stays
 * in a field, because the death drop needs it.
 */
#include "entities/species/foes/Witch.h"

#include <algorithm>

#include "blocks/Loot.h"
#include "core/RandomManager.h"
#include "entities/ai/actions/ChaseAndAttackCreatureAction.h"
#include "entities/ai/actions/SimpleActions.h"
#include "entities/effects/IEffectManager.h"
#include "entities/projectiles/ProjectileHelper.h"
#include "entities/species/Habits.h"
#include "entities/vehicles/IVehicle.h"
#include "entities/views/AnimProp.h"
#include "entities/views/AnimatorUser.h"
#include "items/ItemSet.h"
#include "mechanics/potions/PotionSet.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IDropManager.h"

namespace Qel::Quarvo {

using Engine::Vec3;
using enum KitloCore::PotionType;

namespace {

constexpr int64_t JUST_BURNED = 40;  // ticks
constexpr FoeKind WITCH{.Id = EntityId::Witch, .Blow = DamageType::None, .AttacksGolems = true};

}  // namespace

Witch::Witch(IServiceLocator& container) : Foe(container, WITCH) {}

void Witch::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  _drinking.Stop();
  // Keeps a new witch from counting as just burned: at tick 0 the difference is 0 - (-40) = 40,
  // which is not below 40.
  _lastBurn = -JUST_BURNED;
  Foe::Init(chunk, data, loaded);
}

void Witch::Dispose() {
  _drinking.Stop();
  Foe::Dispose();
}

bool Witch::ProduceImpact(float damage, Vec3 direction, const std::shared_ptr<Item>& item, DamageType type,
                          Entity* who) {
  constexpr float POISON_LEFT = 0.15f;  // share of poison damage that a witch takes
  // Of 10 points of poison damage 1.5 are passed on; other kinds go through whole.
  return Foe::ProduceImpact(type == DamageType::Poison ? damage * POISON_LEFT : damage, direction, item, type, who);
}

void Witch::OnHit(float damage, DamageType type, Vec3 direction, Entity* attacker) {
  if (type == DamageType::Fire) _lastBurn = _container.VantorEvents()->Time();
  Foe::OnHit(damage, type, direction, attacker);
}

void Witch::OnDead() {
  Foe::OnDead();
  // Stopped only after the base call, since DoDeathDrop asks IsDrinking: a drop made during that
  // call still finds her drinking.
  _drinking.Stop();
}

void Witch::DoDeathDrop(bool isBurning) {
  if (IsDrinking() && _container.DropManager()) {
    const ItemPtr potion = ItemSet::GetItemClone(ItemId::Potion, int(_potionToDrink));
    // The loot holds a plain pointer, so potion has to live until the drop call has returned.
    const LootData loot{{.Id = ItemId::Potion, .Probability = 0.085f, .Item = potion.get()}};
    _container.DropManager()->DropItemEquiped(Creature()->Dimension(), Creature()->VoxelPosition(), loot);
  }
  Foe::DoDeathDrop(isBurning);
}

// --- Drinking

void Witch::Think(int64_t tick) {
  if (IsDrinking()) return;
  _potionToDrink = ChoosePotionToDrink(tick);
  if (_potionToDrink == None) return;
  // The effect is given at the start of drinking; Drink itself only waits and tidies up.
  if (auto effect = PotionSet::GetPotion(_potionToDrink, 0)) Creature()->Effects()->AddPotion(std::move(effect));
  Creature()->AnimatorUser().SetBool(AnimProp().DrinkId, true);
  CreatureActions::Play<IdleCreatureAction>(*this, false);
  _drinking.Start(_container, Drink());
}

// One roll serves all the tests. Below 15 the dangers are looked at in order, and healing needs a
// roll below 5. What matches nothing falls through to Swiftness, which needs a roll below 50 and a
// distant target. A roll of 10 in lava gives FireResistance; a roll of 60 always gives None.
KitloCore::PotionType Witch::ChoosePotionToDrink(int64_t tick) const {
  constexpr float FAR = 11;  // blocks
  const LivingCreature& self = *Creature();
  const int chance = Core::RandomManager::Next(100);
  if (chance < 15) {
    if (self.InLiquid() && self.IsSuffocating()) return WaterBreathing;
    if (self.InLava() || self.InFire() != FireState::None) return FireResistance;
    if (self.LastHitType == DamageType::Fire && tick - _lastBurn < JUST_BURNED) return FireResistance;
    if (chance < 5 && self.CurHealth() < MaxHealth()) return Healing;
  }
  const auto* chase = Active<ChaseAndAttackCreatureAction>();
  const LivingCreature* target = chase ? chase->Target() : nullptr;
  const bool isFar = target && Engine::SquaredLength(target->Position() - Position()) > FAR * FAR;
  return isFar && chance < 50 && !Habits::HasEffect(self, Swiftness) ? Swiftness : None;
}

Engine::Routine Witch::Drink() {
  // A missing or short animation counts as one second, so the wait is at least 0.9 s.
  co_await Engine::Seconds(std::max(StateLength("Drink"), 1.0f) * 0.9f);
  Creature()->AnimatorUser().SetBool(AnimProp().DrinkId, false);
  // Has to come before PlanAction, because WillAttack refuses everybody while the routine runs.
  _drinking.Stop();
  PlanAction();
}

// --- Throwing

void Witch::Attack(LivingCreature& target) {
  CreatureBrains::Attack(target);
  ShootPotion(ChoosePotionToThrow(target), target);
}

// The distance stays squared, so 8 blocks are compared as 64 and 3 blocks as 9. The first match
// wins, and Harming is what remains: a target 5 blocks away with 6 health is too near for
// Slowness, too weak for Poison and too far for Weakness.
KitloCore::PotionType Witch::ChoosePotionToThrow(const LivingCreature& target) const {
  constexpr float FAR = 8, NEAR = 3;  // blocks
  const float distance = Engine::SquaredLength(target.Position() - Position());
  if (distance >= FAR * FAR && !Habits::HasEffect(target, Slowness)) return Slowness;
  if (target.CurHealth() >= 8 && !Habits::HasEffect(target, Poison)) return Poison;
  const bool isWeakening = distance <= NEAR * NEAR && Core::RandomManager::Next(100) < 25;
  return isWeakening && !Habits::HasEffect(target, Weakness) ? Weakness : Harming;
}

// The speed grows with the distance so that the flight time stays the same: 10 blocks in 0.2 s
// make 50 blocks a second. Both ends are raised by one block, which leaves the direction as it is
// between the two positions.
void Witch::ShootPotion(PotionType type, const LivingCreature& target) {
  constexpr float POTION_FLY_TIME = 0.2f;  // s
  const Vec3 from = Position() + Vec3(0, 1, 0), way = target.Position() + Vec3(0, 1, 0) - from;
  const Vec3 direction = Engine::Normalize(way);
  IVehicle* vehicle = Creature()->Vehicle();
  ProjectileHelper::ShootProjectile({.Item = ItemSet::GetItemClone(ItemId::Splash_Potion, int(type)),
                                     .Dimension = Creature()->Dimension(),
                                     .Position = from,
                                     .Angle = Engine::ToEuler(Engine::LookRotation(direction)),
                                     .ShootDirection = direction,
                                     .DamageDirection = direction,
                                     .Speed = Engine::Length(way) / POTION_FLY_TIME,
                                     .Exclude1 = Creature(),
                                     .Exclude2 = vehicle ? &vehicle->Entity() : nullptr},
                                    _container);
}

}  // namespace Qel::Quarvo
