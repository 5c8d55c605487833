/*
 * Makes a foe that shoots arrows and walks into the shade by day. Think decides in every tick:
 * while it chases or stands where CheckPosition allows, it strolls; otherwise FindShade picks a
 * goal and a delegate action walks there. The search gathers surface cells of nearby chunks first,
 * then cells close by, and takes the nearest one that passes CheckPosition. The goal and the place
 * of the last search are fields, since they are needed after the search is over.
 */
#include "entities/species/foes/Skeleton.h"

#include <algorithm>

#include "blocks/BlockBox.h"
#include "blocks/BlockTraitsTable.h"
#include "core/RandomManager.h"
#include "entities/ai/actions/ChaseAndAttackCreatureAction.h"
#include "entities/ai/actions/RoamActions.h"
#include "entities/ai/actions/SimpleActions.h"
#include "entities/species/Habits.h"
#include "helpers/values/Conversions.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/SoundEntityType.h"
#include "simulation/DayNightTimeManager.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr int STUCK_SEEKING_SHADE = 20;  // ticks
constexpr FoeKind SKELETON{
    .Id = EntityId::Skeleton, .Blow = DamageType::Skeleton, .AttacksGolems = true, .Strolls = FoeKind::WhereItLikes};

}  // namespace

Skeleton::Skeleton(IServiceLocator& container) : Foe(container, SKELETON) {}

void Skeleton::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  _targetPos = _lastPosition = {};
  _stuck = {};
  Foe::Init(chunk, data, loaded);
}

void Skeleton::Attack(LivingCreature& target) {
  // The base of Foe is called directly, as Foe::Attack would add a strike to the arrow.
  CreatureBrains::Attack(target);
  Creature()->PlaySound(SoundEntityType::BowShoot);
  Habits::Shoot(*this, target, ItemId::Arrow, Position() + Vec3(0, 1, 0), DamageType::Skeleton);
}

// --- The sun

bool Skeleton::CheckPosition(Vector3i pos) const {
  // Without a clock it counts as night, so no place is refused.
  if (!_container.DayNightTime() || _container.DayNightTime()->IsNight()) return true;
  BlockDataPosition place = _container.World()->GetBlockDataPosition(Creature()->Dimension(), pos);
  // On a carpet or slab it stands in the cell of that block, and is seen by the sun in the one above.
  if (place.Chunk && IsCollider(place.BlockData()) && place.BlockData().GetBoundBox().Top() < 1) place = place.Up();
  // Tested after the step up, which may have left the height range of the chunk.
  if (!place.Chunk || !Chunk::IsInRange(place.InChunkPos)) return false;
  if (place.BlockData().ItemId() == ItemId::Flowing_Water) return true;  // there it does not burn
  // A sky light of 14 will do, 15 will not. The cell must also be one where this species can
  // stand.
  return place.Chunk->GetLightData(place.InChunkPos).SkyLight() < 15 &&
         _container.EntityLifeCycleSystem()->IsEntityCanStand(Creature()->Id(), *place.Chunk, place.InChunkPos);
}

void Skeleton::Think(int64_t) {
  // A chase goes before the sun: while it lasts, no shade is sought.
  if (Active<ChaseAndAttackCreatureAction>() || CheckPosition(Creature()->VoxelPosition())) {
    if (!Active<ChaseAndAttackCreatureAction>() && !Active<RoamSkeletonCreatureAction>()) PlanAction();
  } else if (!Active<DelegateCreatureAction>()) {
    _targetPos = FindShade();
    CreatureActions::PlayDelegateAction(
        *this,
        [this] {
          // The walk ends within one block of the goal, or when it has been stuck for 20 ticks, so
          // an unreachable goal cannot hold it for ever.
          const bool isOver = _stuck.Check(Creature()->VoxelPosition(), STUCK_SEEKING_SHADE) ||
                              Engine::SquaredLength(Position() - ToV3(_targetPos)) <= 1;
          return isOver ? CreatureAction::TickResult::Break : CreatureAction::TickResult::Yield;
        },
        [this] { Creature()->MoveOnTarget(_targetPos, false, false, 1); });
    // Leaves before the reset below, so that FindShade still knows this place if it is called
    // again in the next tick.
    return;
  }
  // A tick that starts no search forgets the place, and the next search is done in full.
  _lastPosition = {};
}

// The nearest place in the shade, else any.
Vector3i Skeleton::FindShade() {
  const Vector3i here = Creature()->VoxelPosition();
  // Stores the new place and compares the old one in one go. Two searches in a row from the same
  // cell give the same goal without scanning again.
  if (std::exchange(_lastPosition, here) == here) return _targetPos;
  _candidates.clear();
  AddSurfaces(here);
  AddPlacesNear(here);
  if (_candidates.empty()) return here;
  const Candidate* best = nullptr;
  // The distance is compared first, so the costlier look at the light is spared for cells that
  // could not win. A shady cell at 9 beats a sunny one at 4; of two equally near, the first found
  // stays.
  for (const Candidate& candidate : _candidates)
    if ((!best || candidate.Distance < best->Distance) && CheckPosition(candidate.WorldPos)) best = &candidate;
  // With no shade about, a random cell at least makes it move on.
  return (best ? *best : _candidates[size_t(Core::RandomManager::Next(int(_candidates.size())))]).WorldPos;
}

void Skeleton::AddSurfaces(Vector3i here) {
  std::vector<std::pair<int, const Chunk*>> columns;  // by distance of their middle
  const Chunk* own = _container.World()->GetChunk(Creature()->Dimension(), here);
  // Without a chunk of its own the loop does not run, and no surfaces are added.
  for (int x = -1; x <= 1 && own; ++x)
    for (int z = -1; z <= 1; ++z) {
      const Chunk* chunk = _container.World()->GetChunk(Creature()->Dimension(), here + Vector3i(16 * x, 16 * z));
      if (!IsStable(chunk)) continue;
      // From the creature to the middle of the chunk: with a corner at (16, 0) and the creature at
      // (4, 4) the way is (20, 4), squared 416.
      const Vector2i way = chunk->WorldPos().Pos + Vector2i(8, 8) - Vector2i(here.x, here.z);
      columns.emplace_back(way.x * way.x + way.z * way.z, chunk);
    }
  // Farthest first, so the cut below drops the nearest chunks. Stable, so equal distances keep the
  // order of the scan.
  std::ranges::stable_sort(columns, std::ranges::greater(), &std::pair<int, const Chunk*>::first);
  if (columns.size() > size_t(ChunksToCheck)) columns.resize(size_t(ChunksToCheck));
  for (const auto& [far, chunk] : columns)
    for (int x = 0; x < 16; ++x) {
      const int dx = chunk->WorldPos().Pos.x + x - here.x;
      // The test of dx skips a whole row at once: 11 blocks off gives 121, over the limit whatever
      // z is.
      for (int z = 0; z < 16 && dx * dx <= MaxDistanceToSearchForShelter; ++z) {
        const int dz = chunk->WorldPos().Pos.z + z - here.z;
        if (dx * dx + dz * dz > MaxDistanceToSearchForShelter) continue;
        // Height counts as well: 6 and 6 blocks aside make 72, so 5 up passes with 97 and 6 up
        // fails with 108.
        const int dy = chunk->GetHeight(x, z) - here.y, distance = dx * dx + dy * dy + dz * dz;
        if (distance <= MaxDistanceToSearchForShelter) _candidates.push_back({here + Vector3i(dx, dy, dz), distance});
      }
    }
}

void Skeleton::AddPlacesNear(Vector3i here) {
  const IEntityLifeCycleSystem& lifeCycle = *_container.EntityLifeCycleSystem();
  // The scan below meets a cell just once, so new places need comparing with the surfaces alone
  // and not with one another.
  const size_t surfaces = _candidates.size();
  for (int x = -4; x <= 4; ++x)
    for (int y = -1; y <= 1; ++y)
      for (int z = -4; z <= 4; ++z) {
        const Vector3i pos = here + Vector3i(x, y, z);
        const BlockDataPosition place = _container.World()->GetBlockDataPosition(Creature()->Dimension(), pos);
        if (!IsStable(place.Chunk)) continue;
        const BlockData below = place.Chunk->GetBlock(place.InChunkPos + Vector3i::Down);
        if (!IsCollider(below) || !lifeCycle.IsEntityCanFit(Creature()->Id(), *place.Chunk, place.InChunkPos)) continue;
        const auto isSame = [&](const Candidate& other) { return other.WorldPos == pos; };
        if (std::any_of(_candidates.begin(), _candidates.begin() + std::ptrdiff_t(surfaces), isSame)) continue;
        // At most 16 + 1 + 16 = 33, so the limit of 100 needs no test here.
        _candidates.push_back({pos, x * x + y * y + z * z});
      }
}

}  // namespace Qel::Quarvo
