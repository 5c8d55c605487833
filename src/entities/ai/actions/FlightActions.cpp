/*
 * Moves creatures out of trouble in three ways: a panic of limited time, an escape from a hazard
 * and a run over a given distance. Set or Enter lays a path, Update heads for its end unless the
 * path is still awaited, and Tick decides whether to go on, stop or lay another path. Stuck tests
 * drive the new paths. A panicking fish follows the points of its path instead, and stops when it
 * is out of water.
 */
#include "entities/ai/actions/FlightActions.h"

#include "entities/LivingCreature.h"
#include "entities/ai/CreatureBrains.h"
#include "entities/movement/MovementController.h"
#include "helpers/values/Conversions.h"
#include "shell/IServiceLocator.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr int STUCK_IN_HAZARD = 40;  // ticks

bool IsInAir(const LivingCreature& creature) { return !creature.IsGrounded() && !creature.InLiquid(); }

}  // namespace

// --- Panic

void PanicCreatureAction::Set(CreatureBrains& brains, Vec3 direction) {
  // Swimmers dive, whatever the direction is. For others it is cut to length 1, so (0, 0, -2)
  // leads 5 blocks towards -z, not 10.
  const Vec3 away = brains.Swims() ? Vec3(0, -1, 0) : Engine::Normalize(direction);
  Path.SetFlight(*brains.Creature(), ToV3i(brains.Position() + 5.0f * away));
}

void PanicCreatureAction::Enter() {
  _stuck = {Creature().VoxelPosition(), MaxStuckTicks};  // counts as stuck: unless it moves at once, it runs elsewhere
  TicksToEndPanic = PanicTime;
}

CreatureAction::TickResult PanicCreatureAction::Tick() {
  // Counts down before it tests: from 60, the first 59 calls go on and the 60th ends the panic.
  if (--TicksToEndPanic < 1) return TickResult::Break;
  // The order matters: while a path is awaited or the creature is in the air, the stuck test is
  // not run, so that time does not count as being stuck.
  if (!Path.WaitingForPath() && !CheckEnvironment() &&
      (IsOverPathEnd() || _stuck.Check(Creature().VoxelPosition(), MaxStuckTicks)))
    CreateNewPath();
  return TickResult::Yield;
}

void PanicCreatureAction::Update() {
  if (!Path.WaitingForPath()) Creature().MoveOnTarget(Path.FinalPosition(), true, false, 1);
}

bool PanicCreatureAction::CheckEnvironment() const { return IsInAir(Creature()); }
void PanicCreatureAction::CreateNewPath() { Path.CreateNewRandomNearTarget(Creature()); }

CreatureAction::TickResult FishPanicCreatureAction::Tick() {
  if (!CheckFishInWater() || --TicksToEndPanic <= 0) return TickResult::Break;
  // Below 2 means the same cell or one that shares a face with it; a diagonal neighbour is at 2.
  if (!Path.WaitingForPath() && (Vector3i::SqrDistance(Creature().VoxelPosition(), Path.FinalPosition()) < 2 ||
                                 _stuck.Check(Creature().VoxelPosition(), MaxStuckTicks)))
    CreateNewPath();
  return TickResult::Yield;
}

void FishPanicCreatureAction::Update() {
  if (CheckFishInWater() && !Path.WaitingForPath()) Creature().MoveOnTarget(Path.GetFollowPoint(), true, false, 1);
}

void FishPanicCreatureAction::CreateNewPath() {
  if (CheckFishInWater()) Path.CreateNewRandomNearTarget(Creature());
}

// --- Hazards

void GoFromHazardCreatureAction::Enter() {
  Path.SetOnePointPath(Creature(), Creature().VoxelPosition());
  FindSuitableHazardExitPoint();
}

bool GoFromHazardCreatureAction::IsSafe(Vector3i pos) const {
  const ItemId block = Creature().Container().World()->GetBlock(Creature().Dimension(), pos).ItemId();
  switch (_hazardKind) {
    case HazardKind::Cactus:
    case HazardKind::Fire:
      // Both kinds rule out both blocks, so a search that starts at a cactus does not accept a
      // fire.
      return block != ItemId::Cactus && block != ItemId::Fire;
    case HazardKind::Lava:
      return block != ItemId::Flowing_Lava;
    case HazardKind::Water:
      return block != ItemId::Flowing_Water;
    case HazardKind::Suffocating:
      return block == _controller->NativeBlock();
  }
  return false;
}

bool GoFromHazardCreatureAction::HasEscaped() const {
  const LivingCreature& creature = Creature();
  switch (_hazardKind) {
    case HazardKind::Cactus:
      return !creature.IsNearCactus();
    case HazardKind::Fire:
      return creature.InFire() != FireState::Burning;  // what has left a fire burns on for a while
    case HazardKind::Lava:
    case HazardKind::Water:
      return !creature.InLiquid();
    case HazardKind::Suffocating:
      return !creature.IsSuffocating();
  }
  return true;
}

// Tries places 3, 5 and 10 blocks behind the creature (above or below it, for those that fly or swim), then around it.
void GoFromHazardCreatureAction::FindSuitableHazardExitPoint() {
  LivingCreature& creature = Creature();
  const bool swims = _controller->Swims(), soars = _controller->CanSoar();
  const int feet = creature.MovementController()->FeetPtr().LocalY();
  const Vec3 from(creature.Position().x, float(feet), creature.Position().z);
  Vec3 way = swims ? Vec3(0, -1, 0) : soars ? Vec3(0, 1, 0) : Engine::Normalize(creature.Forward());
  // This path stays if no place below is accepted. A walker at x = 10 that looks towards +x gets x
  // = 15 here; then its way is turned round, and x = 7, 5 and 0 are tried.
  Path.SetFlight(creature, ToV3i(from + way * (swims ? 1.0f : 5.0f)));
  if (!soars) way = -way;

  const auto take = [&](Vec3 place) {
    const Vector3i target = ToV3i(place);
    if (!IsSafe(target)) return false;
    Path.SetFlight(creature, target);
    return true;
  };
  for (float distance : {3.0f, 5.0f, 10.0f})
    if (take(from + way * distance)) return;

  static constexpr int STARTS[3][3] = {{5, 6, 7}, {4, 0, 0}, {3, 2, 1}};  // where the way lies in Directions8xzCircle10
  const auto side = [](float value) { return value < -0.5f ? 0 : value > 0.5f ? 2 : 1; };
  // For a way of (1, 0, 0) the sides are 2 and 1, so start is 2. The loop then tries 3 and 1, 4
  // and 0, 5 and 7, and at last 6, the opposite direction. & 7 wraps the index round: -1 becomes
  // 7.
  const int start = STARTS[side(way.x)][side(way.z)];
  for (int k = 1; k <= 4; ++k)
    for (int i : {(start + k) & 7, (start - k) & 7}) {
      const Vec3 step = ToV3(Vector3i::Directions8xzCircle10[i]);
      if (take(from + 0.55f * step) || take(from + step)) return;
    }
}

CreatureAction::TickResult GoFromHazardCreatureAction::Tick() {
  if (Path.WaitingForPath() || IsInAir(Creature())) return TickResult::Yield;
  Vector3i place = Creature().VoxelPosition();
  if (Creature().InLiquid() && !_controller->CanSoar()) place.y = 0;  // swimmers bob up and down
  const bool isStuck = _stuck.Check(place, STUCK_IN_HAZARD);
  // A fence or the shore may hold it up, and in a narrow pen it would run past the same cactus again.
  if (HasEscaped() && (isStuck || Path.LeadsAstray(Creature()))) return TickResult::Break;
  // It is held up and still in the hazard: in a liquid it takes a random path, elsewhere the
  // search begins again from where it stands now.
  if (isStuck) {
    if (_hazardKind == HazardKind::Water || _hazardKind == HazardKind::Lava)
      Path.CreateNewRandomNearTarget(Creature());  // the opposite shore may be too steep, too
    else
      Enter();
  }
  return IsOverPathEnd() ? TickResult::Break : TickResult::Yield;
}

void GoFromHazardCreatureAction::Update() {
  if (!Path.WaitingForPath()) Creature().MoveOnTarget(Path.FinalPosition(), true, false, 1);
}

// --- Running away

void RunAwayCreatureAction::Set(CreatureBrains& brains, Vec3 direction, float safetyDistance) {
  LivingCreature& creature = *brains.Creature();
  Vector3i target = FloorToV3i(creature.Position() + safetyDistance * Engine::Normalize(direction));
  const Chunk* chunk = creature.Container().World()->GetChunk(creature.Dimension(), target);
  // Without a loaded column the end keeps the height that the direction gave it. & 15 turns a
  // world coordinate into one within the column, also below zero: -3 becomes 13.
  if (IsStable(chunk)) target.y = chunk->GetHeight(target.x & 15, target.z & 15) + 1;
  Path.SetFlight(creature, target);
}

// Starts at 0, unlike the panic, so the path from Set is given its time before a random one
// replaces it.
void RunAwayCreatureAction::Enter() { _stuck = {Creature().VoxelPosition(), 0}; }

CreatureAction::TickResult RunAwayCreatureAction::Tick() {
  if (IsOverPathEnd()) return TickResult::Break;  // also below the end of its path, which may lie on a roof
  if (!Path.WaitingForPath() && _stuck.Check(Creature().VoxelPosition(), MaxStuckTicks)) CreateNewPath();
  return TickResult::Yield;
}

void RunAwayCreatureAction::Update() {
  if (!Path.WaitingForPath()) Creature().MoveOnTarget(Path.FinalPosition(), true, false, 1);
}

void RunAwayCreatureAction::CreateNewPath() { Path.CreateNewRandomNearTarget(Creature()); }

}  // namespace Qel::Quarvo
