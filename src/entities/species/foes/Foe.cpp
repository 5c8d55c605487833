/*
 * Turns a row of traits into a working foe. MakeFoe finds the row by id and hangs a Foe on a new
 * LivingCreature as its controller; species with a class of their own inherit the same methods and
 * hand in their own row. In a tick the common brains run first, then the Think hook, and then a
 * foe that strolls around itself gets a new stroll if it has nothing to do.
 */
#include "entities/species/foes/Foe.h"

#include <algorithm>
#include <stdexcept>

#include "entities/CreatureInfo.h"
#include "entities/ai/actions/ChaseAndAttackCreatureAction.h"
#include "entities/ai/actions/RoamActions.h"
#include "entities/lifecycle/EntityIds.h"
#include "entities/species/Habits.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

namespace {

// Foe keeps a reference to its row, so a row has to outlive the creatures made from it; these live
// as long as the program.
constexpr FoeKind KINDS[] = {
    {.Id = EntityId::Mantis, .Blow = DamageType::Mantis, .IsFireresistant = true, .AttacksGolems = true},
    {.Id = EntityId::Mummy, .Blow = DamageType::Mummy, .IsFireresistant = true, .AttacksGolems = true},
    {.Id = EntityId::BlackSkeleton, .Blow = DamageType::BlackSkeleton, .IsFireresistant = true},
    {.Id = EntityId::Scorpion, .Blow = DamageType::Scorpion},
    {.Id = EntityId::PolarBear, .Blow = DamageType::PolarBear},
    {.Id = EntityId::GrizzlyBear, .Blow = DamageType::GrizzlyBear},
    {.Id = EntityId::Lion, .Blow = DamageType::Lion},
    {.Id = EntityId::CookieAngry, .Blow = DamageType::CookieAngry, .Strolls = FoeKind::AroundItself},
    {.Id = EntityId::Creebez,
     .Blow = DamageType::Creebez,
     .Strolls = FoeKind::AroundItself,
     .DropsWhenYoung = true,
     .HasRunClip = true},
};

}  // namespace

std::unique_ptr<Entity> MakeFoe(IServiceLocator& container, EntityId id) {
  const auto kind = std::ranges::find(KINDS, id, &FoeKind::Id);
  // A missing row is an error in the tables, so it throws instead of making a foe without a blow.
  if (kind == std::end(KINDS)) throw std::logic_error(ToString(id) + " has no row in Foe.cpp");
  auto creature = std::make_unique<LivingCreature>(container, id);
  creature->SetController(std::make_unique<Foe>(container, *kind));
  return creature;
}

void Foe::Attack(LivingCreature& target) {
  CreatureBrains::Attack(target);
  Habits::Strike(*this, target, _kind.Blow);
}

// A cow is the enemy of the skeleton whose arrow hit it by mistake, but no prey: else all cows of a pen would die, one
// after another.
bool Foe::WillAttack(LivingCreature& who) {
  // This comes before the base test, so even a harmless animal that counts as an enemy is refused.
  // An animal that can attack goes on to the tests below.
  if (SpawnManagerExtentions::IsAnimal(who.Id()) && !who.Info().CanAttack()) return false;
  return CreatureBrains::WillAttack(who) || (_kind.AttacksGolems && who.Id() == EntityId::IronGolem);
}

void Foe::PlanAction() {
  if (_kind.Strolls == FoeKind::AroundItself)
    CreatureActions::Play<RoamCreatureActionExt>(*this, nullptr, 5);
  else if (_kind.Strolls == FoeKind::Anywhere || Creature()->IsInBoat())
    CreatureBrains::PlanAction();
  else
    CreatureActions::Play<RoamSkeletonCreatureAction>(*this);
}

void Foe::OnTick(int64_t tick) {
  CreatureBrains::OnTick(tick);
  // Asked after the base tick, so Think sees the state which that tick has left.
  if (IsDead() || !Creature()->Chunk() || !RulesOf(_container).CreaturesHaveHabits) return;
  Think(tick);
  // IsDead is asked again because Think runs code of the species, which may have killed the
  // creature.
  if (_kind.Strolls == FoeKind::AroundItself && !IsBusy() && !IsDead() && !Active<ChaseAndAttackCreatureAction>() &&
      !Active<RoamCreatureActionExt>())
    PlanAction();
}

void Foe::OnHit(float damage, DamageType type, Engine::Vec3 direction, Entity* attacker) {
  if (_kind.Strolls == FoeKind::AroundItself && Active<ChaseAndAttackCreatureAction>())
    return;  // a hit does not change its target
  CreatureBrains::OnHit(damage, type, direction, attacker);
}

bool Foe::ConfirmMove(bool willMove, Vector3i newPos) {
  // A step that is not going to happen is confirmed without a look at the place. A refused one
  // also sets a running skeleton stroll to idle.
  if (!willMove || CheckPosition(newPos)) return true;
  if (auto* roam = Active<RoamSkeletonCreatureAction>()) roam->StartIdle(5);
  return false;
}

}  // namespace Qel::Quarvo
