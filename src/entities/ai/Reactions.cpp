// What creatures do about others around them, about food, and about where they stand.
#include "entities/CreatureInfo.h"
#include "entities/LivingCreature.h"
#include "entities/ai/CreatureBrains.h"
#include "entities/ai/actions/BreedingCreatureAction.h"
#include "entities/ai/actions/FlightActions.h"
#include "entities/ai/actions/FollowActions.h"
#include "entities/ai/actions/RoamActions.h"
#include "entities/vehicles/IVehicle.h"
#include "input/body/PlayerMob.h"
#include "items/Item.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"

namespace Qel::Quarvo {

namespace {

constexpr float LOVE_DISTANCE = 8, FAMILY_DISTANCE = 7;  // blocks

// Squared, to spare the root; limits must be squared as well, so 8 blocks are compared as 64.
float SquaredWay(const LivingCreature& a, const LivingCreature& b) {
  return Engine::SquaredLength(a.Position() - b.Position());
}

}  // namespace

// --- Others

void CreatureBrains::OnEntityPositionUpdated(Vector3i, LivingCreature& entity) {
  // Tries breeding, then attack, then following, and stops at the first that takes hold.
  if (!_isInWorld || entity.Dimension() != _creature->Dimension()) return;
  if (entity.Id() == _creature->Id() && IsInLove() && entity.IsInLove() &&
      SquaredWay(entity, *_creature) <= LOVE_DISTANCE * LOVE_DISTANCE && TryBreed(entity))
    return;
  if (!TryAttack(entity)) TryFollow(entity);
}

bool CreatureBrains::TryBreed(LivingCreature& entity) {
  auto* partner = dynamic_cast<CreatureBrains*>(entity.Controller());
  // An entity steered by something other than CreatureBrains cannot breed; false lets the caller
  // go on to attack or follow.
  if (!partner) return false;
  // Two creatures that breed already are left alone.
  if (Active<BreedingCreatureAction>() || partner->Active<BreedingCreatureAction>()) return true;
  // This creature leads and searches the path. Both calls belong together, because a breeding
  // action breaks off in its tick when the other does not point back to it.
  CreatureActions::PlayStartBreeding(*this, *partner, true);
  CreatureActions::PlayStartBreeding(*partner, *this, false);
  return true;
}

// A young one walks after the nearest adult of its kind.
bool CreatureBrains::TrySetFollowAction() {
  if (_creature->IsAdult()) return false;
  if (Active<FollowOwnerCreatureAction>()) return true;
  const IEntityLifeCycleSystem* lifeCycle = _container.EntityLifeCycleSystem();
  if (!lifeCycle) return false;
  LivingCreature* nearest = nullptr;
  // Holds the best squared distance so far, beginning at 49. The comparison is strict, so an adult
  // exactly 7 blocks away is not followed.
  float distance = FAMILY_DISTANCE * FAMILY_DISTANCE;
  for (LivingCreature* other : lifeCycle->GetLivingCreatureEntities()) {
    if (other->Id() != _creature->Id() || other == _creature || !other->IsAdult() || other->IsDead() ||
        other->Dimension() != _creature->Dimension())
      continue;
    if (const float way = SquaredWay(*other, *_creature); way < distance) {
      nearest = other;
      distance = way;
    }
  }
  if (nearest) CreatureActions::PlayFollowOwner(*this, *nearest, 1);
  return nearest;
}

void CreatureBrains::TryFollow(LivingCreature& target) {
  if (target.Id() != EntityId::Player || !RulesOf(_container).CreaturesHaveHabits) return;
  const auto* escape = Active<GoFromHazardCreatureAction>();
  // Food tempts only a creature that roams or is leaving water; other actions, such as the flight
  // from lava, are not interrupted.
  if (!Active<RoamCreatureAction>() && !(escape && escape->Hazard() == HazardKind::Water)) return;
  const float distance = float(Info().MaxFollowDistance);
  if (SquaredWay(target, *_creature) >= distance * distance) return;
  auto* player = dynamic_cast<PlayerMob*>(&target);
  if (!player || !player->ItemInHand || !IsItemAttracted(*player, player->ItemInHand->ItemId)) return;
  // A creature that carries the player would otherwise walk after its own rider.
  if (IVehicle* vehicle = player->Vehicle(); vehicle && &vehicle->Entity() == _creature) return;
  CreatureActions::Play<FollowItemCreatureAction>(*this, *player, distance);
}

// --- Hazards

int CreatureBrains::HazardPriority(HazardKind kind) const {
  // Indexed by the number of the kind, so the order must match HazardKind, and a new kind needs
  // its own entry. Lava has the highest number, 4, and cactus the lowest, 0.
  static constexpr int PRIORITIES[] = {0, 2, 4, 3, 1};  // cactus, fire, lava, water, suffocating
  return PRIORITIES[int(kind)];
}

void CreatureBrains::RaiseInWaterStateChanged(InLiquidState state) {
  // A creature that follows food may go through water; suffocating spares that action in the same
  // way, while fire, lava and cactus do not.
  if (state != InLiquidState::None && !Active<FollowItemCreatureAction>())
    CreatureActions::PlayGoFromHazard(*this, HazardKind::Water);
}

void CreatureBrains::RaiseFireStateChangedEvent(FireState state) {
  // In the Nether neither fire nor lava starts a flight.
  if (state != FireState::None && _creature->Dimension() != DimensionType::Nether)
    CreatureActions::PlayGoFromHazard(*this, HazardKind::Fire);
}

void CreatureBrains::RaiseInLavaStateChanged(InLiquidState state) {
  // Unlike the other hazards, lava is heeded only once the creature has a chunk.
  if (_creature->Chunk() && state != InLiquidState::None && _creature->Dimension() != DimensionType::Nether)
    CreatureActions::PlayGoFromHazard(*this, HazardKind::Lava);
}

void CreatureBrains::RaiseNearCactusStateChanged(bool state) {
  if (state) CreatureActions::PlayGoFromHazard(*this, HazardKind::Cactus);
}

void CreatureBrains::RaiseSuffocatingStateChanged(bool state) {
  if (state && !Active<FollowItemCreatureAction>()) CreatureActions::PlayGoFromHazard(*this, HazardKind::Suffocating);
}

}  // namespace Qel::Quarvo
