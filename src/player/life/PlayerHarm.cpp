/*
 * Takes a hit on the local player through a fixed series of filters, each of which can end it:
 * portal and vehicle, shield, fire resistance, armour. On the way it calls wolves, sets the player
 * on fire and lets thorns strike back. What remains is either reported for a server to decide on
 * or taken from the health here, and then turned into a push. A separate listener on the player's
 * stats closes open screens when damage has arrived.
 */
#include "player/life/PlayerHarm.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/RandomManager.h"
#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "entities/damage/DamageCalculator.h"
#include "entities/effects/IEffectManager.h"
#include "entities/species/tame/Wolf.h"
#include "entities/vehicles/IVehicle.h"
#include "input/body/PlayerMob.h"
#include "input/hands/HandsController.h"
#include "kitlo/Utils.h"
#include "player/stats/IArmor.h"
#include "player/stats/IPlayerStats.h"
#include "player/stats/ShieldController.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IUIManager.h"

namespace Qel::Quarvo {

using Engine::Vec3;

constexpr float NOTHING = 1e-5f;  // health points: less counts as no damage

void PlayerHarm::Follow() {
  _subscriptions.Add<&PlayerHarm::OnReceiveDamage>(_player.PlayerStats()->OnReceiveDamage, this);
}

// Types that are not listed, such as Falling or Hunger, neither wear armour nor set off thorns.
// Armour can still enter into their damage, since the calculation in ProduceImpact is made for
// them too.
bool PlayerHarm::DecreaseArmor(DamageType type) {
  using enum KitloCore::DamageType;
  switch (type) {
    case Mob:
    case Blast:
    case Cactus:
    case Player:
    case Fire:
    case Lava:
    case Zombie:
    case Spider:
    case Skeleton:
    case Lion:
    case Scorpion:
    case PolarBear:
    case GrizzlyBear:
    case ServerPlayer:
    case AggressiveFish:
    case PlayerProjectile:
    case Mummy:
    case BlackSkeleton:
    case Mantis:
    case Anvil:
    case Magma:
    case Potion:
    case Wolf:
    case IronGolem:
    case Enderman:
    case Slime:
    case ZombieTrader:
    case EnderPearl:
    case Poison:
      return true;
    default:
      return false;
  }
}

void PlayerHarm::ProduceImpact(float value, Vec3 direction, const std::shared_ptr<Item>& item, DamageType type,
                               Entity* attacker) {
  // A value that is not finite would spoil the health for good, so the hit is dropped. A bad
  // direction only costs the hit its direction.
  if (_player.IsEnteringPortal() || !std::isfinite(value)) return;
  if (!std::isfinite(Engine::SquaredLength(direction))) direction = Vec3(0);
  PlayerMob& body = *_player.PlayerMob();
  IPlayerStats& stats = *_player.PlayerStats();
  const WorldData& world = _container.GameData()->WorldData;
  const bool isSurvival = world.GameType == GameType::Survival;
  // A vehicle takes the fall for its rider, except a cart, in which he is hurt as if on foot.
  if (IVehicle* vehicle = body.Vehicle();
      type == DamageType::Falling && vehicle && vehicle->Entity().Id() != EntityId::Cart)
    return;

  auto* creature = dynamic_cast<LivingCreature*>(attacker);
  if (HandsController* hands = _player.HandsController()) {
    ShieldController& shields = hands->ShieldController();
    const Vec3 forward = _player.TrForward();
    // A hit that the shield stops ends here, before the attacker is noted as an enemy, wolves are
    // called or armour is worn.
    if (shields.CheckNegateDamage(type, value, forward, direction))
      return shields.PerformOnNegateAction(type, value, forward, direction, creature, item, body);
  }
  if (creature) {
    body.AddEnemy(creature);
    CallWolves(type, value, *creature);
  }
  // Written with a negation so that a health of NaN also counts as dead. Burns comes second
  // because it can set the body on fire, which must not happen to a dead player.
  if (!(stats.Health() > 0) || !Burns(type, creature)) return;

  float damage = value;
  // A reduction of 40 percent turns 10 points into 6. Above 100 percent the factor would be
  // negative and heal, so it stops at 0.
  if (type == DamageType::Falling) damage *= std::max((100 - body.Effects()->PercentFallDamageReducing()) / 100, 0.0f);
  // The loss of health is calculated from this value again further down; starting from `damage`
  // would count the armour twice.
  const float raw = damage;
  if (DecreaseArmor(type) && isSurvival) {
    if (damage > 0) body.Armor()->Hit(type);
    damage = DamageCalculator::CalculateEntityDamageWithArmor(body, damage, type);
    if (body.Effects()->IsThorns()) Thorns(type, direction, attacker);
  }
  if (RulesOf(_container).ServerDecidesHealth) {
    // The event carries only value and direction, so the type is kept for LastDamageType. It must
    // be set before the event is raised, because listeners may ask for it.
    _miniGamesDamageType = type;
    if (std::abs(DamageCalculator::CalculateEntityDamageWithArmor(body, value, type)) > NOTHING)
      _player.ReceiveDamage.Raise(value, direction);
    return;
  }
  // A hit of 0 points, or one outside survival, costs no health but still pushes. A hit that
  // armour reduces to nothing does not even push.
  if (value > 0 && isSurvival) {
    damage = DamageCalculator::CalculateEntityDamageWithArmor(body, raw, type);
    if (std::abs(damage) <= NOTHING) return;
    stats.ReceiveDamage(damage, type, attacker ? attacker->Id() : EntityId::NotSet);
  }
  Push(type, damage, direction);
}

// Whether fire hurts the player. Hits by another player only burn if the attacker's weapon sets things on fire.
bool PlayerHarm::Burns(DamageType type, const LivingCreature* attacker) {
  PlayerMob& body = *_player.PlayerMob();
  const bool resists = body.Effects()->IsFireResistance();
  if (type == DamageType::Fire || type == DamageType::AfterBurning) return !resists;
  const auto* other = dynamic_cast<const Quarvo::PlayerMob*>(attacker);
  // Only another player's effects can set the body on fire here; for a mob, for no attacker or for
  // the player himself the hit simply goes on.
  if (!other || other == &body) return true;
  const int ticks = type == DamageType::PlayerProjectile ? (resists ? 0 : other->Effects()->FireArrowTicks())
                                                         : other->Effects()->FireTicks();
  if (ticks >= 1) body.SetFire(ticks);
  return true;
}

void PlayerHarm::CallWolves(DamageType type, float value, LivingCreature& attacker) {
  const IEntityLifeCycleSystem* lifeCycle = _container.EntityLifeCycleSystem();
  if (!lifeCycle) return;
  // The attacker is left out, so that a wolf which bites the player is not called against itself.
  for (LivingCreature* creature : lifeCycle->GetLivingCreatureEntities())
    if (auto* wolf = creature == &attacker ? nullptr : dynamic_cast<Wolf*>(creature->Controller()))
      wolf->OnOwnerWasAttacked(_player, type, value, attacker);
}

void PlayerHarm::Thorns(DamageType type, Vec3 direction, Entity* attacker) {
  if (!attacker) return;
  int damage = 0;
  std::vector<int> wear;
  for (float chance : _player.PlayerMob()->Effects()->GetThornChances()) {
    const bool pricks = Core::RandomManager::NextFloat() < chance;
    if (pricks) damage = Core::RandomManager::Next(1, 5);
    wear.push_back(pricks ? 3 : 1);
  }
  // Sent even when no chance has come up and the damage is 0. Passing no attacker keeps two
  // players with thorns from answering each other without end, since Thorns returns at once
  // without one.
  attacker->ProduceImpact(float(damage), -direction, nullptr, type, nullptr);
  auto* other = dynamic_cast<Quarvo::PlayerMob*>(attacker);
  // Without any chances the list is empty, and there would be no entry to draw.
  if (!other || wear.empty()) return;
  for (int left = wear[size_t(Core::RandomManager::Next(int(wear.size())))]; left > 0; --left)
    other->Armor()->Hit(type);
}

void PlayerHarm::Push(DamageType type, float damage, Vec3 direction) {
  constexpr float UP = 2 / 3.0f;
  const IPlayerStats& stats = *_player.PlayerStats();
  // Blasts push even a dead player, and armour weakens them: 4 points leave a strength of 0.4, and
  // from 7 points on it stays at 0.05.
  if (type == DamageType::RocketBlast || type == DamageType::Blast)
    return _player.Propel(direction, std::max(0.05f, 1 - 0.15f * float(stats.Armor())));
  if (!(stats.Health() > 0) || type == DamageType::Falling || type == DamageType::Potion || type == DamageType::Poison)
    return;
  // A loss of 1.5 points pushes with strength 1. Tiny hits still give 0.1, and from 3 points on it
  // stays at 2.
  _player.Propel(Engine::Normalize(direction), std::clamp(damage * 2 / 3, 0.1f, 2.0f));
  const double now = Engine::Time::Now();
  // Several hits in quick succession would add up their lifts and throw the player high, so one
  // lift at most is given per interval.
  if (direction == Vec3(0) || now - _lastUpPropelTime <= MinUpPropelInterval) return;
  _lastUpPropelTime = now;
  _player.Propel(Vec3(0, 1, 0), UP);
}

// Closes open screens when the player is attacked, so that he sees the attacker.
void PlayerHarm::OnReceiveDamage(float, DamageType type) {
  using enum KitloCore::DamageType;
  // These kinds have no attacker whom the player would need to see, so his screens stay open.
  const bool isSlow = type == None || type == Hunger || type == Suffocation || type == AfterBurning || type == Poison;
  if (isSlow || _player.PlayerStats()->IsDead() || !_container.UIManager()) return;
  _container.UIManager()->TakeAway();
}

}  // namespace Qel::Quarvo
