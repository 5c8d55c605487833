/*
 * Decides where a creature walks and keeps the route there. A request either sets just a final
 * position or starts an asynchronous search, whose callback stores the points and ends the
 * waiting. Actions then ask GetFollowPoint, which moves on along the points and falls back to the
 * final position when none is left. Flights, and strolls of creatures that do not swim, are first
 * tested by LeadsInto, which sends an imagined body over the ground.
 */
#include "entities/ai/paths/CreatureActionPathBlock.h"

#include <algorithm>
#include <cmath>

#include "entities/LivingCreature.h"
#include "entities/ai/CreatureBrains.h"
#include "entities/movement/MovementController.h"
#include "helpers/values/Conversions.h"
#include "shell/IServiceLocator.h"
#include "world/IWorld.h"
#include "world/query/VoxelCaster.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr int LAST_FAILURE = 6, JUMP_ANY_HEIGHT = 100;
constexpr int STROLL_TRIES = 10;

bool IsFlames(BlockData block) { return block.ItemId() == ItemId::Flowing_Lava || block.ItemId() == ItemId::Fire; }
bool IsPortal(BlockData block) { return block.ItemId() == ItemId::Portal; }

CreatureBrains& BrainsOf(const LivingCreature& creature) {
  return static_cast<CreatureBrains&>(*creature.Controller());  // only creatures with a controller search for paths
}

PathfindingSettings SettingsOf(const LivingCreature& creature, Vector3i end, bool avoidsFlames) {
  PathfindingSettings settings{.Dimension = creature.Dimension(), .Start = creature.StandingCell(), .End = end};
  // Rounded up to whole cells: a body 1.2 blocks high needs 2, and even the flattest needs 1.
  settings.Height = std::max(1, int(std::ceil(creature.BoundBox().Size().y)));
  settings.MaxAllowedPenalty = 1;
  settings.AvoidsFlames = avoidsFlames;
  for (const ItemId door : {ItemId::Wooden_door, ItemId::Iron_Door})
    if (BrainsOf(creature).OpensDoors(door)) settings.ExcludeList.push_back(door);
  return settings;
}

bool IsBesideCactus(const VoxelPtr& cell) {
  const VoxelPtr around[] = {cell.GetLeft(), cell.GetRight(), cell.GetForward(), cell.GetBack(), cell.GetDown()};
  return std::ranges::any_of(around, [](const VoxelPtr& c) { return c.BlockData().ItemId() == ItemId::Cactus; });
}

// `isBad` gets each cell that the body comes into, and whether its middle does.
template <class F>
bool LeadsInto(const LivingCreature& creature, Vec3 end, float flank, F&& isBad) {
  // Moves an imagined body toward `end` in half-block steps, sliding along walls and following the
  // ground up and down, and stops at the first bad cell. Getting stuck counts as not leading into
  // anything bad.
  constexpr float STEP = 0.5f;  // blocks
  VoxelPtr feet = creature.MovementController()->FeetPtr();
  // Whoever already stands in something bad may leave by any way.
  if (!feet.HasValue() || isBad(feet, true) || creature.InSoarState()) return false;
  while (IsLiquid(feet.GetUp())) feet.GoUp();  // it floats up
  Vec3 place = creature.Position();
  place.y = float(feet.LocalY());
  const auto wayLeft = [&] { return Vec3(end.x - place.x, 0, end.z - place.z); };
  VoxelsQuad under;
  const auto go = [&](Vec3 step) {
    VoxelCaster::CirclecastSmall(place + step, flank, under, *creature.Container().World(), creature.Dimension());
    // Only two solid blocks on top of each other stop it; a single one is climbed below.
    const bool isWall = !under.Main.HasValue() || (under.Main.IsCollider() && under.Main.GetUp().IsCollider());
    if (!isWall) place += step;
    return !isWall;
  };
  // For a way of 4 blocks these are 16 steps. The limit ends the loop when the body slides about
  // without coming nearer.
  int stepsLeft = int(2 * Engine::Length(wayLeft()) / STEP);  // twice the straight way, since walls cause detours
  do {
    const Vec3 step = STEP * Engine::Normalize(wayLeft());
    // If the whole step is blocked, it tries the x part and then the z part alone. `under` holds
    // the cells of the last try, so after a success they belong to the step that was taken.
    if (!go(step) && !go({step.x, 0, 0}) && !go({0, 0, step.z})) return false;
    // Each touched cell is moved up out of solid blocks, then down until it lies on one or in
    // liquid. So `isBad` judges the height where the body ends up, not the one it came from.
    for (VoxelPtr* cell : {&under.Diagonal, &under.Vertical, &under.Horizontal, &under.Main}) {
      while (cell->HasValue() && cell->IsCollider()) cell->GoUp();
      while (cell->HasValue() && !IsLiquid(*cell) && !cell->GetDown().IsCollider()) cell->GoDown();
      if (isBad(*cell, cell == &under.Main)) return true;
    }
    // The next step starts from this ground, which lets the walk follow stairs and slopes.
    place.y = float(under.Main.LocalY());
  } while (--stepsLeft > 0 && Engine::Length(wayLeft()) > STEP);
  return false;
}

}  // namespace

bool LeadsIntoFlames(const LivingCreature& creature, Vec3 end) {
  return LeadsInto(creature, end, 0.3f, [](const VoxelPtr& cell, bool) { return IsFlames(cell.BlockData()); });
}

void CreatureActionPathBlock::Begin(LivingCreature& creature, bool isSearch) {
  // Must come first, or the result of an older search could overwrite the new target.
  _search.Cancel();
  _creature = &creature;
  _path.clear();
  _waitingForPath = isSearch;
  _currentPathPoint = -1;
}

void CreatureActionPathBlock::SetOnePointPath(LivingCreature& creature, Vector3i position) {
  Begin(creature, false);
  _finalPosition = position;
}

void CreatureActionPathBlock::SetFlight(LivingCreature& creature, Vector3i position) {
  SetOnePointPath(creature, position);
  // If the straight way leads into harm, the direction of the flight is given up for a random
  // place.
  if (LeadsAstray(creature)) CreateNewRandomNearTarget(creature);
}

// For strolls and flights: an animal that walks into a portal by itself is gone without a word. Whoever is led or lured
// goes in, and who stands in one may leave it by any way.
bool CreatureActionPathBlock::LeadsAstray(const LivingCreature& creature) const {
  const MovementController& body = *creature.MovementController();
  const bool isInside = IsPortal(body.FeetPtr().BlockData());
  return LeadsInto(creature, ToV3(_finalPosition), body.Radius(), [=](const VoxelPtr& cell, bool isMiddle) {
    const BlockData block = cell.BlockData();
    return IsFlames(block) || (!isInside && IsPortal(block)) || (isMiddle && IsBesideCactus(cell));
  });
}

// With `tempTarget` the creature keeps moving during the search: along its old route if points are
// left, otherwise straight for the target. Without it the old route is dropped and WaitingForPath
// holds until the result is there.
void CreatureActionPathBlock::CreateNewPathAsync(LivingCreature& creature, LivingCreature& target, bool tempTarget) {
  if (tempTarget &&
      !NoNextPoint())  // keeps to its old path until the new one is known, and does not turn to walls meanwhile
    _search.Cancel();
  else
    Begin(creature, !tempTarget);
  if (tempTarget) _finalPosition = target.VoxelPosition();
  const VoxelPtr above = target.MovementController() ? target.MovementController()->GroundPtr().GetUp() : VoxelPtr();
  PathfindingSettings settings = SettingsOf(creature, above.WorldPos(), AvoidsFlames);
  // OnCalcPathFinished calls again after an empty result. The count is then above 0, and the
  // penalty of 1 from SettingsOf stays.
  if (AvoidsFlames && _failedPathCount == 0) settings.MaxAllowedPenalty = 0;  // first a way that does no harm
  if (BrainsOf(creature).Swims()) {
    settings.IsFish = true;
    settings.StepUp = JUMP_ANY_HEIGHT;
  }
  Search(settings, &target, true);
}

void CreatureActionPathBlock::CreateNewPathAsync(LivingCreature& creature, Vector3i targetPos) {
  Begin(creature, true);
  // No target is passed on, so an empty result is not tried again.
  Search(SettingsOf(creature, targetPos, AvoidsFlames), {}, false);
}

void CreatureActionPathBlock::CreateNewFishPathAsync(LivingCreature& creature, LivingCreature& target, bool) {
  Begin(creature, true);
  PathfindingSettings settings{.Dimension = creature.Dimension(), .Start = creature.VoxelPosition()};
  // The end stays at the creature's own cell unless water is found at the target. If both the cell
  // below the target and its own are water, its own wins, as it comes last.
  settings.End = settings.Start;
  for (Vector3i place : {target.VoxelPosition() + Vector3i::Down, target.VoxelPosition()})
    if (creature.Container().World()->GetBlock(settings.Dimension, place).ItemId() == ItemId::Flowing_Water)
      settings.End = place;
  settings.StepUp = JUMP_ANY_HEIGHT;
  settings.MaxAllowedPenalty = 1;
  settings.IsFish = true;
  Search(settings, &target, false);
}

void CreatureActionPathBlock::Search(const PathfindingSettings& settings, EntityRef<LivingCreature> target,
                                     bool endsAtTarget) {
  // The target is held by reference object and looked up when the search ends, since it may be
  // gone by then. If it is still there and the route ends at it, the final position is where it
  // stands now, not where it stood when the search began.
  _search = Pathfinder::CalculatePathAsync(
      settings, *_creature.Get()->Container().World(),
      [this, target, endsAtTarget, end = settings.End, isFish = settings.IsFish](const Pathfinder::Path& points) {
        LivingCreature* creature = target.Get();
        _finalPosition = creature && endsAtTarget ? creature->VoxelPosition() : end;
        OnCalcPathFinished(points, isFish, creature);
      });
}

void CreatureActionPathBlock::OnCalcPathFinished(const Pathfinder::Path& points, bool isFish, LivingCreature* target) {
  _path = points;
  _waitingForPath = false;
  LivingCreature* creature = _creature.Get();
  if (points.empty() && creature && target && creature->MovementController() && target->MovementController()) {
    // The first five failures in a row each start another search. At the sixth, 6 < 6 fails, and
    // it gives up with an empty route and a fresh count.
    if (++_failedPathCount < LAST_FAILURE)
      return isFish ? CreateNewFishPathAsync(*creature, *target, false) : CreateNewPathAsync(*creature, *target, false);
    _failedPathCount = 0;
    return;
  }
  // Point 0 is the start of the route. Beginning at 1 also gives GetFollowPoint a point before the
  // current one.
  _currentPathPoint = 1;
  _failedPathCount = 0;
}

bool CreatureActionPathBlock::IsNextPointInFlames() const {
  const LivingCreature* creature = _creature.Get();
  if (NoNextPoint() || !creature) return false;
  const VoxelPtr cell(*creature->Container().World(), creature->Dimension(), _path[size_t(_currentPathPoint)]);
  return IsFlames(cell.BlockData()) || IsFlames(cell.GetDown().BlockData());
}

// Not a plain getter: each call may move on by one point.
Vector3i CreatureActionPathBlock::GetFollowPoint() {
  const LivingCreature* creature = _creature.Get();
  if (NoNextPoint() || !creature || !creature->MovementController()) return _finalPosition;
  const Vec3 before = ToV3(_path[size_t(_currentPathPoint) - 1]), next = ToV3(_path[size_t(_currentPathPoint)]);
  Vec3 place = creature->MovementController()->ColliderPosition();
  if (next.y - place.y >= 1.51f) place.y = next.y;  // a path point far above counts as reached from below
  Vec3 way = next - before;
  // A swimmer floats above its path. Slabs and fences carry the feet below it, and a wide body passes over holes.
  if (creature->InLiquid() || creature->IsGrounded()) way.y = 0;
  const float length = glm::dot(way, way);
  // The body's place is projected onto the line between the two points, and from 80 percent of it
  // the next point is taken. On a line from x = 0 to x = 1, a body at x = 0.85 moves on even if it
  // is off to one side. Two points that differ only in height give length 0 once y is dropped;
  // they are skipped, which also avoids the division by zero.
  if (length == 0 || glm::dot(place - before, way) / length >= 0.8f) ++_currentPathPoint;
  return NoNextPoint() ? _finalPosition : _path[size_t(_currentPathPoint)];
}

// Takes over only the points; the creature and the final position stay those of this block.
void CreatureActionPathBlock::SetReversePath(const CreatureActionPathBlock& other) {
  _path.assign(other._path.rbegin(), other._path.rend());
  _currentPathPoint = 1;
}

void CreatureActionPathBlock::CreateNewRandomNearTarget(LivingCreature& creature) {
  // Swimmers get a single random place, without the test for harm that walkers get.
  if (!BrainsOf(creature).Swims()) return CreateNewRandomNearTarget(creature, creature);
  Begin(creature, false);
  _finalPosition = Pathfinder::GetRandomNearFishTarget(*creature.Container().World(), creature.Dimension(),
                                                       creature.VoxelPosition());
  ConstrainFinalPosition(creature);
}

void CreatureActionPathBlock::CreateNewRandomNearTarget(LivingCreature& creature, LivingCreature& owner) {
  Begin(creature, false);
  const Vector3i origin = owner.MovementController() ? owner.VoxelPosition() : creature.VoxelPosition();
  // Each place is constrained before it is tested, since that may change where the way leads. If
  // all ten lead into harm, the creature's own place becomes the target, and it stays where it is.
  for (int i = 0; i < STROLL_TRIES; ++i) {
    _finalPosition = Pathfinder::GetRandomNearTarget(*creature.Container().World(), origin, creature);
    ConstrainFinalPosition(creature);
    if (!LeadsAstray(creature)) return;
  }
  const VoxelPtr ground = creature.MovementController()->GroundPtr();  // the block that carries it, even by an edge
  _finalPosition = ground.HasValue() ? ground.WorldPos() + Vector3i::Up : creature.VoxelPosition();
}

// Walks along a wall instead of against it. What is one block high can be climbed, also by whoever is no higher.
void CreatureActionPathBlock::ConstrainFinalPosition(const LivingCreature& creature) {
  const VoxelPtr feet = creature.MovementController()->FeetPtr();
  if (!feet.HasValue()) return;
  VoxelPtr head = creature.MovementController()->HeadPtr();
  // A body one cell high gets the cell above as its head, or a single block would count as a wall.
  if (head == feet) head.GoUp();
  const Vector3i way = _finalPosition - feet.WorldPos();
  auto isWall = [&](Vector3i step) {
    return feet.GetToDirection(step).IsCollider() && head.GetToDirection(step).IsCollider();
  };
  // Each axis is checked by itself. From (10, 64, 10) toward (14, 64, 13) with a wall to the
  // right, x falls back to 10 and the target becomes (10, 64, 13).
  if (way.x && isWall(way.x > 0 ? Vector3i::Right : Vector3i::Left)) _finalPosition.x = feet.WorldPos().x;
  if (way.z && isWall(way.z > 0 ? Vector3i::Forward : Vector3i::Back)) _finalPosition.z = feet.WorldPos().z;
}

// Makes one try and reports through IsValid whether the brains accept each cell on the way. A
// refused target stays set, so callers must check the flag before they walk.
void CreatureActionPathBlock::CreateValidTarget(LivingCreature& creature) {
  CreateNewRandomNearTarget(creature);
  const CreatureBrains& brains = BrainsOf(creature);
  IsValid = true;
  if (creature.InLiquid()) return;  // who swims gets ashore by any way
  VoxelPtr cell = creature.MovementController()->FeetPtr();
  for (Vector3i step : Pathfinder::CalculatePathRelative(creature.VoxelPosition(), _finalPosition)) {
    // The steps are relative, each leading on from the cell before.
    cell.GoToDirection(step);
    if (brains.NeedCorrectPathAtHazard(cell)) {
      IsValid = false;
      return;
    }
  }
}

void CreatureActionPathBlock::Reset() {
  // A search that is still running must not fill the route again after the reset.
  _search.Cancel();
  _path.clear();
  _waitingForPath = false;
}

}  // namespace Qel::Quarvo
