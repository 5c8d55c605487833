// How creatures fight: whom they turn against, when they strike.
#include <algorithm>
#include <cmath>
#include <limits>

#include "core/DebugQel.h"
#include "entities/EntitySettings.h"
#include "entities/LivingCreature.h"
#include "entities/ai/CreatureBrains.h"
#include "entities/ai/EntityRaycastHelper.h"
#include "entities/ai/actions/BreedingCreatureAction.h"
#include "entities/ai/actions/ChaseAndAttackCreatureAction.h"
#include "entities/effects/IEffectManager.h"
#include "entities/views/AnimProp.h"
#include "entities/views/AnimatorUser.h"
#include "helpers/game/LocalPlayer.h"
#include "input/body/PlayerMob.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/SoundEntityType.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr float USUAL_ATTACK = 1;  // s, for a body without an attack clip
constexpr int ALARM_DISTANCE = 64;

// Infinite between two dimensions.
float SquaredDistance(const LivingCreature& a, const LivingCreature& b) {
  return a.Dimension() == b.Dimension() ? Engine::SquaredLength(a.Position() - b.Position())
                                        : std::numeric_limits<float>::infinity();
}

// Strict, and the infinite distance between dimensions makes it false there, so callers need no
// dimension test of their own.
bool IsWithin(const LivingCreature& a, const LivingCreature& b, int distance) {
  return SquaredDistance(a, b) < float(distance * distance);
}

bool IsPlayer(const LivingCreature& creature) { return creature.Id() == EntityId::Player; }
// A creature without an effect manager counts as visible.
bool IsInvisible(const LivingCreature& creature) { return creature.Effects() && creature.Effects()->IsInvisible(); }

}  // namespace

// --- Whom it attacks

void CreatureBrains::OnHit(float damage, DamageType type, Vec3 direction, Entity* attacker) {
  auto* player = dynamic_cast<PlayerMob*>(attacker);
  // A player's hit lifts the ban that ForgetIfKilled put on a killed player, so StartAttack
  // accepts him again. This happens before the creative check, so it holds in every game mode.
  if (player) _killed.Clear();
  try {
    // Listeners get null for the player when something else did the damage. An exception from one
    // of them is logged and does not stop the creature from reacting below.
    GlobalHitEvent.Raise(player ? &player->PlayerController() : nullptr, type, damage, *_creature);
  } catch (...) {
    Core::DebugQel::LogCaught("Somebody failed to hear of a hit");
  }
  if (!_isInWorld) return;
  if (!Info().CanAttack()) {
    // A creature that cannot attack flees from any damage but a fall.
    if (type != DamageType::Falling) StartPanic(direction);
    return;
  }
  auto* creature = dynamic_cast<LivingCreature*>(attacker);
  if (!creature) return;
  if (!player) {
    if (WillAttack(*creature)) PlayChaseAndAttackAction(*creature, false);
    return;
  }
  if (_container.GameData()->IsCreative()) return;
  if (WillHitBack(&player->PlayerController())) PlayChaseAndAttackAction(*player, false);
  // Only in the Nether are others of its kind called, whether or not this one hits back itself.
  if (_creature->Dimension() == DimensionType::Nether) InformNerebyCreatures(*player);
}

bool CreatureBrains::WillHitBack(IPlayerController*) { return Info().CanAttack(); }

bool CreatureBrains::WillAttack(LivingCreature& who) {
  // Any player will do, while another creature must be a known enemy and not a creeper.
  return Info().CanAttack() && (IsPlayer(who) || (who.Id() != EntityId::Creeper && _creature->IsEnemy(who)));
}

// True means the target is one it would attack, not that a chase has begun: a target too far off
// or out of reach still gives true.
bool CreatureBrains::TryAttack(LivingCreature& target) {
  if (!Info().CanAttack()) return false;
  if (IsPlayer(target) && (_container.GameData()->IsCreative() || IsInvisible(target))) return false;
  if (!WillAttack(target)) return false;
  if (IsWithin(target, *_creature, Info().MaxChaseDistance) && _creature->CanReachTarget(target))
    PlayChaseAndAttackAction(target, true);
  return true;
}

// A moving foe notices the player, also when he stands still.
void CreatureBrains::OnVoxelPositionChanged(Vector3i) {
  if (!_isInWorld || !Info().CanAttack() || _container.GameData()->IsCreative()) return;
  // A running chase keeps its target; one that has lost its target may be replaced.
  if (const auto* chase = Active<ChaseAndAttackCreatureAction>(); chase && chase->Target()) return;
  PlayerMob* body = LocalBody(_container);
  if (!body || !IsWithin(*body, *_creature, Info().MaxChaseDistance) || IsInvisible(*body) || !WillAttack(*body))
    return;
  if (_creature->CanReachTarget(*body)) PlayChaseAndAttackAction(*body, true);
}

void CreatureBrains::PlayChaseAndAttackAction(LivingCreature& target, bool checkVisibility) {
  if (!TargetInNativeEnvironment(target)) return;
  // Only players are tested for visibility, and only on request. OnHit passes false, so a creature
  // also turns on a player it cannot see.
  auto* player = checkVisibility ? dynamic_cast<PlayerMob*>(&target) : nullptr;
  if (player && !EntityRaycastHelper::IsTargetVisible(*this, player->PlayerController(), _container)) return;
  StartAttack(target);
}

void CreatureBrains::ForgetIfKilled(LivingCreature& target) {
  // Remembers only a dead player; StartAttack then refuses him until he hits this creature.
  if (IsPlayer(target) && target.IsDead()) _killed = &target;
}

void CreatureBrains::StartAttack(LivingCreature& target) {
  const auto* chase = Active<ChaseAndAttackCreatureAction>();
  // A chase after the same target is left running, so repeated calls do not restart it.
  if (target.IsDead() || &target == _creature || &target == _killed.Get() || (chase && chase->Target() == &target))
    return;
  CreatureActions::Play<ChaseAndAttackCreatureAction>(*this, target, float(Info().MaxChaseDistance),
                                                      Info().AttackRange);
}

bool CreatureBrains::TargetInNativeEnvironment(const LivingCreature& target) const {
  // Water creatures accept only targets in liquid, all others only targets outside it.
  return target.InLiquid() == (NativeBlock() == ItemId::Flowing_Water);
}

void CreatureBrains::InformNerebyCreatures(LivingCreature& target) {
  const IEntityLifeCycleSystem* lifeCycle = _container.EntityLifeCycleSystem();
  if (!lifeCycle) return;
  for (LivingCreature* other : lifeCycle->GetLivingCreatureEntities())
    if (auto* brains = dynamic_cast<CreatureBrains*>(other->Controller());
        brains && other->Id() == _creature->Id() && IsWithin(*other, *_creature, ALARM_DISTANCE))
      brains->StartAttack(target);
}

// --- The blow

bool CreatureBrains::IsInAttackRange(Vec3 position) const {
  const float range = Info().AttackRange;
  return Engine::SquaredLength(position - Position()) < range * range;
}

bool CreatureBrains::IsInAttackRange(const LivingCreature& target) const {  // the target's feet or head
  if (target.Dimension() != _creature->Dimension()) return false;
  // A target taller than one block is also measured one block above its feet. With a range of 2
  // and the attacker 2.5 blocks above the feet, 6.25 is not below 4, but from the higher point 1.5
  // squared is 2.25, a hit.
  return IsInAttackRange(target.Position()) ||
         (target.BoundBox().Size().y > 1 && IsInAttackRange(target.Position() + Vec3(0, 1, 0)));
}

bool CreatureBrains::CanAttack(LivingCreature& target) {
  // The cooldown runs from the start of the last blow, as AttackBegin sets the time, so the swing
  // itself counts towards it.
  return _container.VantorEvents()->Time() - _lastAttackTime >= Info().AttackCooldown && IsInAttackRange(target) &&
         _creature->CanReachTarget(target);
}

int CreatureBrains::AttackDamage() const {
  const std::vector<int32_t>& damage = Info().AttackDamage;
  // Starts past the end, so an unlisted difficulty gives 0, as does a list too short: with three
  // entries, Peaceful asks for index 3 and gets 0.
  size_t entry = damage.size();
  switch (_container.GameSettings()->Difficulty()) {
    case LevelDifficulty::Easy:
      entry = 0;
      break;
    case LevelDifficulty::Normal:
      entry = 1;
      break;
    case LevelDifficulty::Hard:
      entry = 2;
      break;
    case LevelDifficulty::Peaceful:
      entry = 3;
      break;
  }
  return entry < damage.size() ? damage[entry] : 0;
}

void CreatureBrains::AttackBegin(LivingCreature& target) {
  _isAttacking = true;
  LookAtTarget(target.Position());
  _lastAttackTime = _container.VantorEvents()->Time();
  _attackTarget = &target;
  _creature->PlayAnimation(AnimantionType::Attack);
  const float length = StateLength("Attack");
  // The blow lands halfway through the clip: at 20 ticks a second, a clip of 0.6 s would give 6
  // ticks. At least 1, because 0 means that no blow is pending and the tick would then ignore it.
  _ticksToBlow =
      std::max(int(std::lround((length > 0 ? length : USUAL_ATTACK) / 2 * IVantorEvents::TicksInSeconds)), 1);
}

// A blow that has begun also hits a player who backs away.
void CreatureBrains::AttackSequenceTick() {
  // Counts down once per call: from 3, the third call strikes.
  if (_ticksToBlow == 0 || --_ticksToBlow > 0) return;
  _creature->AnimatorUser().SetBool(AnimProp().AttackId, false);
  LivingCreature* target = _attackTarget.Get();
  // Checked again because the target may have died, gone or changed dimension since the swing
  // began. A creature must still be in range, and a player still within reach of CanReachTarget.
  if (target && !target->IsDead() && target->Dimension() == _creature->Dimension() &&
      (IsPlayer(*target) || IsInAttackRange(*target)) && _creature->CanReachTarget(*target))
    Attack(*target);
  StopAttack();
}

// Also cancels a blow not yet landed. The time of the last attack stays, so the cooldown still
// applies.
void CreatureBrains::StopAttack() {
  _isAttacking = false;
  _ticksToBlow = 0;
  _attackTarget.Clear();
}

// Only turns to the target and plays a sound; the target's health is not touched here.
void CreatureBrains::Attack(LivingCreature& target) {
  LookAtTarget(target.Position());
  _creature->PlaySound(SoundEntityType::Hurt);
}

void CreatureBrains::StartPanic(Vec3 direction) {
  // Breeding is not interrupted by panic.
  if (!Active<BreedingCreatureAction>()) CreatureActions::PlayPanic(*this, direction);
}

}  // namespace Qel::Quarvo
