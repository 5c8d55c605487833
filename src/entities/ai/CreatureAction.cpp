#include "entities/ai/CreatureAction.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "entities/LivingCreature.h"
#include "entities/ai/CreatureBrains.h"
#include "entities/ai/actions/BreedingCreatureAction.h"
#include "entities/ai/actions/ChaseAndAttackCreatureAction.h"
#include "entities/ai/actions/FlightActions.h"
#include "entities/ai/actions/FollowActions.h"
#include "entities/ai/actions/RoamActions.h"
#include "entities/ai/actions/SimpleActions.h"
#include "entities/movement/MovementController.h"
#include "entities/vehicles/IVehicle.h"
#include "world/Chunk.h"

namespace Qel::Quarvo {

using Engine::Vec3;

// --- The pool

std::vector<CreatureAction::FreeList*>& CreatureAction::Lists() {
  static std::vector<FreeList*> lists;
  return lists;
}

CreatureAction::FreeList::FreeList() { Lists().push_back(this); }

void CreatureAction::Release(std::unique_ptr<CreatureAction> action) {
  if (!action) return;
  action->_controller = nullptr;
  action->Path.Reset();  // a search that still runs must not answer the next user of this object
  action->Reset();
  if (FreeList* home = action->_home) home->Idle.push_back(std::move(action));
}

void CreatureAction::ClearPool() {
  for (FreeList* list : Lists()) list->Idle.clear();
}

// --- What several actions share

LivingCreature& CreatureAction::Creature() const { return *_controller->Creature(); }

bool CreatureAction::IsPathTargetReached() const {
  const Vector3i end = Path.FinalPosition();
  const Vec3 position = _controller->Position();
  return Engine::SquaredLength(Vec3(position.x - float(end.x), 0, position.z - float(end.z))) <= 1;
}

bool CreatureAction::IsOverPathEnd() const {
  const Vector3i place = Creature().VoxelPosition(), end = Path.FinalPosition();
  return place.x == end.x && place.z == end.z;
}

// Goes past the nearest entity in the way: one that its body would touch within three blocks, and before the next turn.
// On the last steps to its aim, everybody around that would be in the way: it would turn to and fro between them. Seen
// from above: on its way up a step it would turn back from what stands there.
Vec3 PastOthers(const LivingCreature& creature, Vec3 direction, const Entity* aim) {
  constexpr float NEARLY_THERE = 2, SIGHT = 2, ASIDE = 0.25f;  // blocks
  if (!creature.Chunk()) return direction;
  const Vec3 line(direction.x, 0, direction.z), forward = Engine::Normalize(line), position = creature.Position();
  if (aim && Engine::SquaredLength(aim->Position() - position) < NEARLY_THERE * NEARLY_THERE) return direction;
  const float ahead = std::min(Engine::Length(line), SIGHT);
  const auto width = [](const Entity& entity) {  // to each side of its middle
    const Vec3 extents = entity.BoundBox().Extents();
    return std::max(extents.x, extents.z);
  };
  const IVehicle* vehicle = creature.Vehicle();
  const Entity* nearest = nullptr;
  float nearestDistance = std::numeric_limits<float>::max();
  for (const Entity* other : creature.Chunk()->Entities) {
    const Vec3 way = other->Position() - position;
    const float distance = Engine::SquaredLength(way);
    if (distance > 9.0f || distance >= nearestDistance || other == &creature || other == aim) continue;
    if (vehicle) {  // neither the vehicle nor its other passengers are in the way
      if (&const_cast<IVehicle*>(vehicle)->Entity() == other) continue;
      const auto* rider = dynamic_cast<const LivingCreature*>(other);
      if (rider && rider->Vehicle() == vehicle) continue;
    }
    const Vec3 gap = Vec3(way.x, 0, way.z) - forward * std::clamp(glm::dot(way, forward), 0.0f, ahead);
    const float room = width(creature) + width(*other);
    if (std::abs(way.y) >= 1 || Engine::SquaredLength(gap) >= room * room) continue;
    nearest = other;
    nearestDistance = distance;
  }
  if (!nearest) return direction;
  Vec3 way = nearest->Position() - position;
  way.y = 0;
  Vec3 side = Engine::Normalize(way - forward * glm::dot(way, forward));
  if (side == Vec3(0) && glm::dot(way, forward) > 0) side = {forward.z, 0, -forward.x};  // right ahead
  const Vec3 past = direction - side * (2 * width(*nearest));
  // Where a wall leaves no room beside it, the creature goes on as if nobody stood there: it would never get past.
  const Vec3 next = position + ASIDE * Engine::Normalize(Vec3(past.x, 0, past.z));
  return creature.MovementController()->HasRoom(next) ? past : direction;
}

Vec3 CreatureAction::CorrectVelocityWithLocalAvoidance(Vec3 direction, const Entity* aim) const {
  return PastOthers(Creature(), direction, aim);
}

bool CreatureAction::CheckFishInWater() {
  constexpr float DEADLY = 100500;
  if (Creature().InWater()) return true;
  Creature().ProduceImpact(DEADLY, {0, 1, 0}, nullptr, DamageType::Suffocation, nullptr);
  return false;
}

// --- Starting them

namespace CreatureActions {

void Attach(CreatureBrains& brains, std::unique_ptr<CreatureAction> action) {
  brains.SetActiveAction(std::move(action));
}

void PlayIdle(CreatureBrains& brains) { Play<IdleCreatureAction>(brains, true); }
void PlayRoam(CreatureBrains& brains) { Play<RoamCreatureAction>(brains); }
void PlayStartBreeding(CreatureBrains& brains, CreatureBrains& partner, bool leading) {
  Play<BreedingCreatureAction>(brains, partner, leading);
}
void PlayFollowOwner(CreatureBrains& brains, LivingCreature& owner, int followDistance) {
  Play<FollowOwnerCreatureAction>(brains, owner, followDistance);
}

void PlayPanic(CreatureBrains& brains, Vec3 direction) {
  if (!brains.Active<GoFromHazardCreatureAction>()) Play<PanicCreatureAction>(brains, direction);
}

void PlayGoFromHazard(CreatureBrains& brains, HazardKind hazard) {
  if (!brains.NeedGoFromHazard(hazard) || brains.Active<ChaseAndAttackCreatureAction>()) return;
  if (hazard == HazardKind::Water && brains.Active<RunAwayCreatureAction>()) return;  // else it would turn back at once
  const auto* now = brains.Active<GoFromHazardCreatureAction>();
  if (now && brains.HazardPriority(now->Hazard()) >= brains.HazardPriority(hazard)) return;
  Play<GoFromHazardCreatureAction>(brains, hazard);
}

void PlayDelegateAction(CreatureBrains& brains, std::function<CreatureAction::TickResult()> tick,
                        std::function<void()> update) {
  Play<DelegateCreatureAction>(brains, std::move(tick), std::move(update));
}

}  // namespace CreatureActions
}  // namespace Qel::Quarvo
