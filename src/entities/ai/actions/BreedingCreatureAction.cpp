/*
 * Leads two creatures in love to each other and makes their child. The leading action searches the
 * path, hands it reversed to its partner, and switches both to standing together once they are
 * close. Each then counts down by itself; the first to finish makes the child and releases the
 * other, so there is only one. A tick in which the partner no longer points back ends the action.
 */
#include "entities/ai/actions/BreedingCreatureAction.h"

#include "core/RandomManager.h"
#include "entities/LivingCreature.h"
#include "entities/ai/CreatureBrains.h"
#include "entities/lifecycle/EntitySpawnProvider.h"
#include "helpers/game/EntityKinds.h"
#include "items/ItemSet.h"
#include "mechanics/quests/QuestsJournal.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/records/EntityData.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr int TOGETHER = 50, STUCK_ON_THE_WAY = 40;  // ticks
// Compared with a squared distance, so they meet at about 1.7 blocks.
constexpr float REACHED = 3;                         // squared blocks

void MakeChild(CreatureBrains& father, CreatureBrains& mother, IServiceLocator& container) {
  LivingCreature& body = *mother.Creature();
  // Both parents are marked before the checks below, so they count as bred even when no child can
  // be placed.
  father.Creature()->MakeBreeded();
  body.MakeBreeded();
  const Vector3i place = body.VoxelPosition();
  Chunk* chunk = container.World()->GetChunk(body.Dimension(), place);
  IEntityLifeCycleSystem* lifeCycle = container.EntityLifeCycleSystem();
  if (!chunk || !lifeCycle) return;
  const EntityId kind = body.Id();
  // The child takes its look from either parent with equal chance.
  const LivingCreature& alike = Core::RandomManager::Next(2) == 0 ? body : *father.Creature();
  EntityData child;
  child.Id = IsTrader(kind) ? GetRandomTrader() : kind;
  child.Pos = place;
  child.Dimension = body.Dimension();
  child.PrefabVariant = alike.PrefabVariant;
  // The species adjusts the data after the common values are set and before the whole is turned
  // into that of a young one.
  mother.TuneChildData(father, child);
  TransformEntityToChild(child);
  lifeCycle->SpawnEntity(*chunk, child, EntitySpawnPolicy::OnlyPeacefulChecks,
                         EntitySpawnRules::CheckEntityCap | EntitySpawnRules::SendToServer);
  if (IPlayerController* player = container.Network()->PlayerManager().GetLocalPlayer();
      player && player->QuestsJournal())
    player->QuestsJournal()->ProcessBreed(kind);
  if (container.AnalyticsReporter()) container.AnalyticsReporter()->SendMobBreeding(child.Id);
}

}  // namespace

void BreedingCreatureAction::Set(CreatureBrains&, CreatureBrains& partner, bool leading) {
  _partner = partner.Creature();
  _leading = leading;
}

void BreedingCreatureAction::Reset() {
  _partner.Clear();
  _state = State::WalkToPartner;
  _ticksToWait = 0;
  _stuck.Count = 0;
}

BreedingCreatureAction* BreedingCreatureAction::Partner() const {
  const LivingCreature* partner = _partner.Get();
  // The link must hold both ways: a partner that has begun to breed with a third creature gives
  // null here, just like one with another action or none.
  auto* action = partner ? dynamic_cast<BreedingCreatureAction*>(partner->ActiveAction()) : nullptr;
  return action && action->_partner.Get() == &Creature() ? action : nullptr;
}

void BreedingCreatureAction::Enter() { StartWalk(); }

void BreedingCreatureAction::StartWalk() {
  _state = State::WalkToPartner;
  LivingCreature* partner = _partner.Get();
  if (!partner) return;
  // The follower heads for the leader's present place until the leader's path is found and
  // replaces this single point.
  if (!_leading) return Path.SetOnePointPath(Creature(), partner->VoxelPosition());
  Path.Reset();  // else the partner would copy the path that failed
  Path.CreateNewPathAsync(Creature(), *partner, true);
  _pathFinded = false;
}

CreatureAction::TickResult BreedingCreatureAction::Tick() {
  BreedingCreatureAction* partner = Partner();
  if (!partner) return TickResult::Break;
  if (_state == State::WalkToPartner) {
    if (!Creature().IsInLove()) return TickResult::Break;  // its love ended before they met, as behind a fence
    // Only one of the two measures the distance and searches, so the shared switch of state
    // happens once.
    if (_leading) WalkTick(*partner);
    return TickResult::Yield;
  }
  // Set to 50, this yields 49 times and breeds on the 50th tick. Either of the two may get there
  // first, not just the leading one.
  if (--_ticksToWait > 0) return TickResult::Yield;
  BreedTick(*partner);
  return TickResult::Break;
}

// The leading creature searches a path; its partner comes along the same one from the other end.
void BreedingCreatureAction::WalkTick(BreedingCreatureAction& partner) {
  // In the air the place says little, so neither the stuck test nor the distance is judged until
  // it stands or swims.
  if (!Creature().IsGrounded() && !Creature().InLiquid()) return;
  // Starting again also clears _pathFinded, so the partner gets the new path too.
  if (_stuck.Check(Creature().VoxelPosition(), STUCK_ON_THE_WAY)) StartWalk();
  if (!_pathFinded && Path.HasPath()) {
    _pathFinded = true;
    partner.Path.SetReversePath(Path);
  }
  // No path is needed for this: two that already stand close begin at once.
  if (Engine::SquaredLength(partner.Creature().Position() - Creature().Position()) > REACHED) return;
  _state = partner._state = State::MakeBreed;
  _ticksToWait = partner._ticksToWait = TOGETHER;
}

void BreedingCreatureAction::BreedTick(BreedingCreatureAction& partner) {
  // Father is simply the one whose countdown ended first.
  CreatureBrains &father = *_controller, &mother = *partner._controller;
  LivingCreature& body = *father.Creature();
  IServiceLocator& container = body.Container();
  body.DisableLoveMode();
  mother.Creature()->DisableLoveMode();
  // Ends her action before her own countdown can make a second child. From here on use her brains,
  // not `partner`, which belongs to the released action.
  mother.ReleaseAction();
  MakeChild(father, mother, container);
  father.Drop(ItemSet::GetXpOrbItem(Core::RandomManager::Next(1, 8)));
}

void BreedingCreatureAction::Update() {
  if (_state == State::MakeBreed) return Creature().PlayAnimation(AnimantionType::Stop);
  Creature().MoveOnTarget(Path.GetFollowPoint(), false, false, 1);
}

void BreedingCreatureAction::OnDead() {
  // Frees the other at once instead of in its next tick; there is nobody to free if it has already
  // turned to something else.
  if (BreedingCreatureAction* partner = Partner()) partner->_controller->ReleaseAction();
}

}  // namespace Qel::Quarvo
