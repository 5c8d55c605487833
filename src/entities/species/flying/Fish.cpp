/*
 * Keeps fish swimming with their heads in Flowing_Water. Moved looks at each step and takes back
 * one that would bring the head out, for which _prev and _wasInWater remember where the head was
 * after the step before. OnTick switches flight, which serves as swimming, on and off with the
 * water at the head. AggressiveFish builds on this and chooses targets by whether they are in the
 * water.
 */
#include "entities/species/flying/Fish.h"

#include "engine/base/Maths.h"
#include "entities/LivingCreature.h"
#include "entities/ai/actions/FlyingActions.h"
#include "entities/movement/MovementController.h"
#include "entities/species/Habits.h"
#include "entities/views/AnimProp.h"
#include "entities/views/AnimatorUser.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IPlayerController.h"
#include "world/Chunk.h"

namespace Qel::Quarvo {

using Engine::Vec3;

bool Fish::CanSpawn(const Chunk& chunk, Vector3i localPos) {
  return chunk.GetBlock(localPos).ItemId() == ItemId::Flowing_Water;
}

void Fish::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  Habits::FillWords(*Creature(), {0});
  // With false here, the first move is never taken back, so _prev is written before it is first
  // read.
  _wasInWater = false;
  CreatureBrains::Init(chunk, data, loaded);
  EnableFly(true);
}

void Fish::EnableFly(bool enable) {
  if (MovementController* movement = Creature()->MovementController()) movement->EnableFly(enable);
}

void Fish::PlanAction() { CreatureActions::Play<RoamFishCreatureAction>(*this); }

void Fish::OnTick(int64_t tick) {
  CreatureBrains::OnTick(tick);
  if (const MovementController* movement = Creature()->MovementController())
    EnableFly(movement->HeadPtr().BlockData().ItemId() == ItemId::Flowing_Water);
}

// Its head stays in the water: where it would leave, the fish goes back.
void Fish::Moved(Vec3 position, bool isNewVoxelPosition) {
  MovementController* movement = Creature()->MovementController();
  if (!movement) return CreatureBrains::Moved(position, isNewVoxelPosition);
  // Only a step from water to elsewhere counts as leaving. A fish that is already out may move
  // freely, and so can get back in.
  const bool isLeaving = _wasInWater && movement->HeadPtr().BlockData().ItemId() != ItemId::Flowing_Water;
  if (isLeaving) position = ToV3(_prev);
  // The position may have just been replaced, so whether the voxel is new is worked out again here
  // and the caller's answer is not used.
  CreatureBrains::Moved(position, ToV3i(position) != _prev);
  movement = Creature()->MovementController();
  if (!movement) return;  // it was disposed of during the move
  if (isLeaving) movement->UpdateInPlace();
  const VoxelPtr head = movement->HeadPtr();
  _prev = head.WorldPos();
  _wasInWater = head.BlockData().ItemId() == ItemId::Flowing_Water;
}

void Fish::SetMoveOnTargetInput(Vec3 target) {
  const Vec3 way = target - Position();
  // A target at the fish's own position gives no direction to look in, so the rotation stays.
  // Otherwise it turns most of the way, 0.8, in one call.
  if (Engine::SquaredLength(way) > 0)
    Creature()->SetRotation(Engine::Nlerp(Creature()->Rotation(), Engine::LookRotation(way), 0.8f));
  Creature()->Input = {0, 1, 0};
}

void Fish::StartPanic(Vec3 direction) {
  const MovementController* movement = Creature()->MovementController();
  // A fish whose feet are not in its native block does not panic at all.
  if (movement && movement->FeetPtr().BlockData().ItemId() == NativeBlock()) CreatureBrains::StartPanic(direction);
}

void Fish::PlayAnimationCore(AnimantionType type) {
  static const Engine::ParamId IDLE = Engine::Param("Idle");
  // Other types leave the animator as it was. For these three, exactly one of the flags below
  // becomes true.
  if (type != AnimantionType::Dead && type != AnimantionType::Idle && type != AnimantionType::Walk) return;
  const AnimatorUser& animator = Creature()->AnimatorUser();
  animator.SetBool(AnimProp().WalkId, type == AnimantionType::Walk);
  animator.SetBool(AnimProp().DeadId, type == AnimantionType::Dead);
  animator.SetBool(IDLE, type == AnimantionType::Idle);
}

bool Fish::ProduceImpact(float damage, Vec3 direction, const std::shared_ptr<Item>& item, DamageType type,
                         Entity* who) {
  // Drowning is refused before the base class hears of it, so it does no damage and the caller
  // gets false.
  return type != DamageType::Drowning && CreatureBrains::ProduceImpact(damage, direction, item, type, who);
}

// --- Aggressive fish

bool AggressiveFish::WillAttack(LivingCreature& who) {
  // For a player in a vehicle the head alone decides, and the base class is not asked.
  if (who.Id() == EntityId::Player && who.Vehicle()) {  // safe in a boat, until his head goes under
    const MovementController* movement = who.MovementController();
    return movement && movement->IsHeadInLiquid();
  }
  // Anyone else must be in liquid. An iron golem there is attacked even when the base class would
  // leave it alone.
  return who.InLiquid() && (CreatureBrains::WillAttack(who) || who.Id() == EntityId::IronGolem);
}

bool AggressiveFish::WillHitBack(IPlayerController* player) { return player && WillAttack(*player->PlayerMob()); }

void AggressiveFish::Attack(LivingCreature& target) {
  CreatureBrains::Attack(target);
  Habits::Strike(*this, target, DamageType::AggressiveFish);
}

}  // namespace Qel::Quarvo
