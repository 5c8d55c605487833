/*
 * Gives three seasonal foes their own rules for whom they attack and how they take hits. They
 * share one set of traits from SeasonalFoe and stroll around themselves, so Foe starts their
 * strolls again when these end. The pumpkin jack also carries a visible piece: it appears when an
 * attack begins, vanishes with the throw, and its state is remembered for when the view is shown
 * again.
 */
#include "entities/species/foes/RoamingFoes.h"

#include "engine/gfx/BodyRenderer.h"
#include "entities/ai/actions/ChaseAndAttackCreatureAction.h"
#include "entities/lifecycle/EntityIds.h"
#include "entities/species/Habits.h"
#include "entities/views/EntityGo.h"
#include "input/body/PlayerMob.h"
#include "items/Item.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/ISoundManager.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/DayNightTimeManager.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr FoeKind SeasonalFoe(EntityId id, DamageType blow, bool attacksGolems = false) {
  return {.Id = id,
          .Blow = blow,
          .AttacksGolems = attacksGolems,
          .Strolls = FoeKind::AroundItself,
          .DropsWhenYoung = true,
          .HasRunClip = true};
}
constexpr FoeKind GHOST = SeasonalFoe(EntityId::Ghost, DamageType::Ghost);
// The flag for golems is read in Foe::WillAttack, so it works for this one, whose WillAttack calls
// that method; the other two replace it altogether.
constexpr FoeKind PUMPKIN_JACK = SeasonalFoe(EntityId::PumpkinJack, DamageType::PumpkinJack, true);
constexpr FoeKind CURSED_FRANK = SeasonalFoe(EntityId::CursedFrank, DamageType::CursedFrank);

// An empty hand gives false. Iron alone is not enough: a piece of iron that is neither weapon nor
// tool does not count.
bool IsIronArm(const Item* item) {
  return item && GetItemMaterial(*item) == ItemMaterial::Iron &&
         (item->ItemProperties.Weapon.WeaponType != WeaponType::None ||
          item->ItemProperties.Tool.ToolType != ToolType::None);
}

}  // namespace

// --- Ghost

Ghost::Ghost(IServiceLocator& container) : Foe(container, GHOST) {}

bool Ghost::WillAttack(LivingCreature& who) {
  // Without a clock it counts as day, and then it attacks nobody but its enemies.
  const bool isNight = _container.DayNightTime() && _container.DayNightTime()->IsNight();
  return (isNight && who.Id() == EntityId::Player) || Creature()->IsEnemy(who);
}

void Ghost::OnHit(float damage, DamageType type, Vec3 direction, Entity* attacker) {
  constexpr float FROM_IRON = 1.5f;
  const auto* player = dynamic_cast<PlayerMob*>(attacker);
  // Raised before the base gets the hit: a blow of 4 with an iron sword arrives as 6.
  if (player && IsIronArm(player->ItemInHand.get())) damage *= FROM_IRON;
  Foe::OnHit(damage, type, direction, attacker);
}

// --- Pumpkin jack

PumpkinJack::PumpkinJack(IServiceLocator& container) : Foe(container, PUMPKIN_JACK) {}

bool PumpkinJack::WillAttack(LivingCreature& who) {
  return Foe::WillAttack(who) || SpawnManagerExtentions::IsTrader(who.Id());
}

void PumpkinJack::AttackBegin(LivingCreature& target) {
  HoldPumpkin(true);
  Foe::AttackBegin(target);
}

void PumpkinJack::Attack(LivingCreature& target) {
  // Skips Foe::Attack on purpose of the throw: that one would add a direct strike to the
  // projectile.
  CreatureBrains::Attack(target);
  HoldPumpkin(false);
  const Vec3 start = Position() + Vec3(0, 1, 0);
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayProjectileShoot(start, ItemId::Snowball);
  Habits::Shoot(*this, target, ItemId::PumpkinProjectile, start, DamageType::PumpkinJack);
}

void PumpkinJack::InitView() {
  HoldPumpkin(false);
  Foe::InitView();
}

void PumpkinJack::HoldPumpkin(bool holds) {
  // Remembered apart from the view, so that SetMeshRendererVisibility can restore the right state
  // after the body has shown all its pieces.
  _holdsPumpkin = holds;
  Habits::ShowPiece(*Creature(), "Pumpkin", holds);
}

// A body that comes into view shows all its pieces.
void PumpkinJack::SetMeshRendererVisibility(bool, EntityGo*, bool) { HoldPumpkin(_holdsPumpkin); }

// --- Cursed Frank

CursedFrank::CursedFrank(IServiceLocator& container) : ShyFoe(container, CURSED_FRANK) {}

Engine::Bounds CursedFrank::BoundBoxHead() const { return Engine::Bounds::Around({0, 2, 0}, Vec3(0.6f)); }

// The player is not looked at, which is why WillAttack can pass a null.
bool CursedFrank::WillHitBack(IPlayerController*) {
  return _container.GameSettings()->Difficulty() != LevelDifficulty::Peaceful;
}

bool CursedFrank::WillAttack(LivingCreature& who) {
  // The difficulty limits the hunt for players alone; endermen are attacked on Peaceful as well.
  return who.Id() == EntityId::Enderman ||
         (who.Id() == EntityId::Player && Creature()->IsEnemy(who) && WillHitBack(nullptr));
}

void CursedFrank::OnHit(float damage, DamageType type, Vec3 direction, Entity* attacker) {
  // During a chase the hit ends here and reaches neither the doubling nor the base class.
  if (Active<ChaseAndAttackCreatureAction>()) return;
  const bool isHot = type == DamageType::Fire || type == DamageType::Lava;
  // Heat counts twice: 3 from lava is passed on as 6.
  ShyFoe::OnHit(isHot ? damage * 2 : damage, type, direction, attacker);
}

}  // namespace Qel::Quarvo
