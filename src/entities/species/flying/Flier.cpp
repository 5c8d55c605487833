/*
 * Steers, animates and lays to rest the creatures that fly. Flier holds the shared climbing, the
 * probe for ground and the fall after death; birds add an energy budget that each tick fills or
 * drains, while eagles and ghasts switch flight on in Init and roam with the same action. On death
 * flight is switched off first, then a coroutine lets the body fall for a bounded time, marks the
 * creature as disposed and calls FinishDeath last.
 */
#include "entities/species/flying/Flier.h"

#include "core/RandomManager.h"
#include "entities/CreatureInfo.h"
#include "entities/LivingCreature.h"
#include "entities/ai/actions/FlyingActions.h"
#include "entities/ai/actions/SimpleActions.h"
#include "entities/movement/MovementController.h"
#include "entities/views/AnimProp.h"
#include "entities/views/AnimatorUser.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IPlayerController.h"
#include "shell/records/EntityData.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo {

using Engine::Vec3;

// Bounds the frames that both death coroutines wait for a landing, so a body that never reaches
// the ground is still disposed of.
constexpr int LONGEST_FALL = 3 * IVantorEvents::TicksInSeconds;

bool Flier::Flying() const { return !Creature()->IsGrounded(); }

// Probes the blocks themselves, where Flying() asks the creature's grounded flag. Without a
// movement controller, or with no block to read below the feet, it answers true, so that nobody
// waits for a landing that cannot be detected.
bool Flier::IsOnGround() const {
  const MovementController* movement = Creature()->MovementController();
  if (!movement) return true;
  const VoxelPtr feet = movement->FeetPtr(), below = feet.GetDown();
  return feet.IsCollider() || !below.HasValue() || below.IsCollider();
}

void Flier::EnableFly(bool enable) {
  if (MovementController* movement = Creature()->MovementController()) movement->EnableFly(enable);
}

// Rising is slower than sinking: a target 3 blocks above gives 0.25, one 3 blocks below gives
// -0.75. Just the sign of the height counts, not its size.
float Flier::Climb(float height) const { return height > 0 ? 0.25f : height < 0 ? -0.75f : 0; }

void Flier::SetMoveOnTargetInput(Vec3 target) {
  Creature()->Input = IsDead() ? Vec3(0) : Vec3(0, 1, 0);
  // The height is taken from the block the creature is in, not from its exact position: in block
  // 64 with a target at 64.5 the difference is 0.5, so it climbs. A dead one sinks at -1 wherever
  // the target is.
  Creature()->MoveVertical(IsDead() ? -1 : Climb(target.y - float(Creature()->VoxelPosition().y)));
}

// --- Death

void Flier::OnDead() {
  CreatureBrains::OnDead();
  EnableFly(false);
  CreatureActions::Play<DeathAction>(*this);
}

void Flier::PlayDeath() {
  const AnimatorUser& animator = Creature()->AnimatorUser();
  const bool isOnGround = IsOnGround();
  if (isOnGround) animator.SetBool(AnimProp().WalkId, false);
  animator.SetBool(AnimProp().FlyId, !isOnGround);
  animator.SetBool(isOnGround ? AnimProp().DeadId : AnimProp().Fall, true);
}

Engine::Routine Flier::DeathCoroutine() {
  if (Flying()) {
    EnableFly(false);
    PlayDeath();
    // Landing does not end this loop; it switches on DeathFloor, and the remaining frames still
    // pass before the creature is marked as disposed.
    for (int i = 0; i <= LONGEST_FALL; ++i) {
      co_await Engine::NextFrame();
      if (Creature()->IsGrounded()) Creature()->AnimatorUser().SetBool(AnimProp().DeathFloor, true);
    }
  } else {
    PlayDeath();
  }
  if (auto* lifeCycle = _container.EntityLifeCycleSystem()) lifeCycle->MarkDisposed(Creature()->Chunk(), *Creature());
  co_await Engine::Seconds(1);
  FinishDeath();
}

// --- Birds

void Bird::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  _energy = Core::RandomManager::Next(MAX_ENERGY);
  CreatureBrains::Init(chunk, data, loaded);
  Creature()->MovementController()->EnableStepUp(true);
}

void Bird::OnTick(int64_t tick) {
  CreatureBrains::OnTick(tick);
  // The sum is not clamped. From 500 a flight lasts 100 ticks, since at 0 CanFlying turns false;
  // back on the ground it takes 167 ticks at 3 each to reach 500 and take off again. A longer rest
  // stores more than 500 and so buys a longer flight.
  _energy += Flying() ? -ENERGY_CONSUMPTION_SPEED : ENERGY_ACCUMULATION_SPEED;
}

void Bird::PlanAction() { CreatureActions::Play<RoamBirdCreatureAction>(*this); }

void Bird::EnableFly(bool enable) {
  Creature()->PlayAnimation(enable ? AnimantionType::Fly : AnimantionType::Walk);
  Flier::EnableFly(enable);
}

void Bird::PlayAnimationCore(AnimantionType type) {
  // The lines below clear DeadId, so a late request for a clip would otherwise make a dead bird
  // stand up again.
  if (IsDead()) return;
  const bool isMoving = type == AnimantionType::Walk || type == AnimantionType::Fall || type == AnimantionType::Fly ||
                        type == AnimantionType::Run;
  const AnimatorUser& animator = Creature()->AnimatorUser();
  animator.SetBool(AnimProp().DeadId, false);
  animator.SetBool(AnimProp().FlyId, isMoving && Flying());
  animator.SetBool(AnimProp().WalkId, isMoving && !Flying());
}

void Bird::FleeFrom(const Entity& who) {
  _energy += ENERGY_BOOST;
  const Vec3 away = Position() - who.Position();
  CreatureActions::Play<RunAwayBirdCreatureAction>(*this, Vec3(away.x, 0, away.z));
}

void Bird::OnEntityPositionUpdated(Vector3i, LivingCreature& entity) {
  const float near = float(Info().MaxFollowDistance);
  // Only a roaming bird takes fright here. One that already flees is left alone, or each step of
  // the player would restart the flight and add another ENERGY_BOOST.
  if (!IsDead() && Active<RoamBirdCreatureAction>() && entity.Id() == EntityId::Player &&
      entity.Dimension() == Creature()->Dimension() &&
      Engine::SquaredLength(entity.Position() - Position()) < near * near)
    FleeFrom(entity);
}

void Bird::OnHit(float damage, DamageType type, Vec3 direction, Entity* attacker) {
  if (IsDead()) return;
  CreatureBrains::OnHit(damage, type, direction, attacker);
  // The boost can lift a resting bird over the take-off limit: 450 becomes 550, which counts as
  // full. Without an attacker there is no direction to flee in, so it gets the energy alone.
  if (attacker)
    FleeFrom(*attacker);
  else
    _energy += ENERGY_BOOST;
}

bool Bird::ProduceImpact(float damage, Vec3 direction, const std::shared_ptr<Item>& item, DamageType type,
                         Entity* who) {
  return type != DamageType::Falling && CreatureBrains::ProduceImpact(damage, direction, item, type, who);
}

// --- Eagles

void Eagle::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  CreatureBrains::Init(chunk, data, loaded);
  EnableFly(true);
}

void Eagle::PlanAction() { CreatureActions::Play<RoamEagleCreatureAction>(*this); }

void Eagle::PlayAnimationCore(AnimantionType type) {
  const AnimatorUser& animator = Creature()->AnimatorUser();
  // Every clip but the dead one is shown through WalkId, whether the eagle moves or not.
  animator.SetBool(AnimProp().WalkId, type != AnimantionType::Dead);
  if (type != AnimantionType::Dead) return;
  animator.SetBool(AnimProp().DeadId, true);
  animator.SetBool(AnimProp().DeathFloor, true);
}

// --- Ghasts

void Ghast::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  CreatureBrains::Init(chunk, data, loaded);
  EnableFly(true);
}

void Ghast::PlanAction() { CreatureActions::Play<RoamEagleCreatureAction>(*this); }

bool Ghast::WillAttack(LivingCreature& who) { return who.Id() == EntityId::Player; }
bool Ghast::WillHitBack(IPlayerController* player) { return player && WillAttack(*player->PlayerMob()); }

void Ghast::Attack(LivingCreature& target) {
  CreatureBrains::Attack(target);
  ShootFireBall(target);
}

void Ghast::ShootFireBall(const LivingCreature& target) {
  IEntityLifeCycleSystem* lifeCycle = _container.EntityLifeCycleSystem();
  if (!lifeCycle || !Creature()->Chunk()) return;
  EntityData ball;
  ball.Id = EntityId::Fireball;
  ball.Pos = Creature()->VoxelPosition() + Vector3i::Up;
  ball.Dimension = Creature()->Dimension();
  ball.Rotation = Creature()->Yaw();
  // The vector runs from the ball's own start, one block above the ghast, to the target and keeps
  // its full length. A ball at (0, 81, 0) and a target at (10, 71, 0) give (10, -10, 0).
  ball.VectorsData = {target.Position() - ToV3(ball.Pos)};
  ball.OwnerGuid = Creature()->Guid();
  lifeCycle->SpawnEntity(*Creature()->Chunk(), ball, EntitySpawnPolicy::OnlySpawnDisableChecks,
                         EntitySpawnRules::CheckEntityCap | EntitySpawnRules::SendToServer);
}

Engine::Routine Ghast::DeathCoroutine() {
  Creature()->PlayAnimation(AnimantionType::Dead);
  EnableFly(false);
  // Unlike Flier's loop, this one ends as soon as there is ground below, and waits no frame at all
  // if the ghast dies on it.
  for (int i = 0; i < LONGEST_FALL && !IsOnGround(); ++i) co_await Engine::NextFrame();
  if (auto* lifeCycle = _container.EntityLifeCycleSystem()) lifeCycle->MarkDisposed(Creature()->Chunk(), *Creature());
  FinishDeath();
}

}  // namespace Qel::Quarvo
