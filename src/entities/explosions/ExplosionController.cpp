/*
 * Blows up a place: rays run out from the centre and note which blocks they break, then TNT among
 * these is lit, entities are hurt and pushed, and the blocks become air or fire. The same rays and
 * the same writing also clear the upper half of a ball for a portal, without noise, harm, fire or
 * drops. The steps talk to each other through _cells and the two lists of destroyed blocks, so the
 * rays must come first, and one controller can serve only one blast at a time. At its end the
 * lists are emptied and the ExplosionManager is told.
 */
#include "entities/explosions/ExplosionController.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "blocks/Block.h"
#include "blocks/BlockBox.h"
#include "blocks/Is.h"
#include "building/digging/Destruction.h"
#include "core/RandomManager.h"
#include "engine/base/Maths.h"
#include "entities/EntityRef.h"
#include "entities/explosions/ExplosionManager.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IParticleManager.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/ISoundManager.h"
#include "shell/records/EntityData.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/NearColumns.h"
#include "world/UpdateBuffer.h"

namespace Qel::Quarvo {

using Core::RandomManager::NextFloat;
using Engine::Vec3;

namespace {

constexpr Vector3i UP{0, 1, 0}, DOWN{0, -1, 0};
constexpr int TOP = 125;  // nothing above it is destroyed
// Takes the place of a bomb's power: the rays are at most 5 * 1.3 / 0.75 = 8.7 blocks long.
constexpr float PORTAL_POWER = 5;
constexpr float STEP_COST = 0.225f;  // strength that a ray loses at each step, whatever it leads through

using Rays = std::array<Vec3, ExplosionController::RaysCount>;

// The directions of the rays: spread evenly over a ball along a spiral, from its lowest point to its highest.
const Rays& Directions() {
  // Worked out once, at the first call, and shared by all blasts.
  static const Rays RAYS = [] {
    Rays rays;
    for (int k = 0; k < int(rays.size()); ++k) {
      // The step is 2 / 1352 and the offset half of that, so 1352 rays run from y = -0.99926 to
      // 0.99926. They must fit RaysCount: with more rays y would pass 1 and the root would become
      // NaN.
      const float y = -1 + float(k) * 0.00147929f + 0.000739645f, radius = std::sqrt(1 - y * y);
      // Each ray is turned by about 137.5 degrees against the one before, so rays of nearly the
      // same height point to different sides.
      const float angle = float(k) * 2.3999631f;
      rays[size_t(k)] = {radius * std::cos(angle), y, radius * std::sin(angle)};
    }
    return rays;
  }();
  return RAYS;
}

}  // namespace

// What stays the same during one blast, handed to each step. The size of the cube follows from
// Power alone, so all steps index their tables alike.
struct ExplosionController::Blast {
  DimensionType Dimension;
  Vec3 Center;
  float Power;
  bool IsFlamable = false;
  INetworkPlayer* Causer = nullptr;
  Entity* Source = nullptr;
  EvolvedBlocks* Portal = nullptr;  // set: the blast only makes room for a portal, and this gathers what changed

  // 1.3 * Power is the greatest strength with which BlastRays starts a ray. Power 4 gives 6.9
  // blocks.
  float Length() const { return Power * 1.3f / 0.75f; }  // of a ray, blocks
  // The 2 makes up for the cut-off fraction and for the rounding of both the centre and the cell,
  // so no ray leaves the cube. Power 4 gives 8, a side of 17 and 4913 cells.
  int Half() const { return int(Length()) + 2; }         // of the cube of cells that it can reach
  int Side() const { return 2 * Half() + 1; }
};

// Ends a blast on every way out, the early returns too. Declared first in its method, it is
// destroyed last, when no step needs the lists any more. They are emptied before the manager gets
// the controller back.
struct ExplosionController::Turn {
  ExplosionController& Controller;
  ~Turn() {
    Controller._destroyedBlocks.clear();
    Controller._destroyedTNTBlocks.clear();
    Controller._container.ExplosionManager()->OnExploded(Controller);
  }
};

void ExplosionController::Explosion(DimensionType dimension, Vec3 position, float power, bool isFlamable,
                                    INetworkPlayer* causer, Entity* source) {
  const Turn turn{*this};
  // Written as !(power > 0) so that NaN is turned away as well, and later divisions by the power
  // are sound.
  if (!_container.World()->GetChunk(dimension, RoundToV3i(position)) || !(power > 0)) return;
  PlayExplosion(position);
  const Blast blast{dimension, position, power, isFlamable, causer, source};
  // The order is needed. Lit TNT must exist before the entities are pushed, and the entities are
  // hit while the other blocks still stand, because these shield them. Only then are the blocks
  // removed.
  BlastRays(blast);
  LightTNT(blast);
  CheckEntities(blast);
  ContinueExplosion(blast);
}

void ExplosionController::ExcavateSemisphere(DimensionType dimension, Vec3 position, EvolvedBlocks& updated) {
  const Turn turn{*this};
  if (!_container.World()->GetChunk(dimension, RoundToV3i(position))) return;
  // For a portal Look reports TNT as an ordinary solid block, so the TNT list stays empty and
  // nothing has to be lit.
  const Blast blast{.Dimension = dimension, .Center = position, .Power = PORTAL_POWER, .Portal = &updated};
  BlastRays(blast);
  ContinueExplosion(blast);
}

void ExplosionController::PlayExplosion(Vec3 position) {
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayExplosionSound(position);
  if (IParticleManager* particles = _container.ParticleManager()) particles->ShowTNT(position);
}

// --- Rays

void ExplosionController::BlastRays(const Blast& blast) {
  const size_t side = size_t(blast.Side());
  // Forgets the cells of the blast before; the cube may also have another size now.
  _cells.assign(side * side * side, {});
  // The directions go from the lowest to the highest, so the second half of them points upward.
  // For power 4 a ray starts with a strength between 2.8 and 5.2.
  for (size_t k = blast.Portal ? RaysCount / 2 : 0; k < RaysCount; ++k)
    CheckRay(blast, Directions()[k], (NextFloat(0, 0.6f) + 0.7f) * blast.Power);
}

void ExplosionController::CheckRay(const Blast& blast, Vec3 direction, float intensity) {
  const Vec3 step = direction * StepLength;
  // The lowest corner of the cube, from which the cells are counted.
  const Vector3i corner = RoundToV3i(blast.Center) - Vector3i(blast.Half(), blast.Half(), blast.Half());
  const int side = blast.Side();
  Vec3 position = blast.Center;
  for (float way = 0; intensity > 0 && way < blast.Length(); way += StepLength) {
    const Vector3i cell = RoundToV3i(position);
    position += step;
    // Leaving the height range ends the ray for good, even if it might come back into it.
    if (cell.y > TOP || cell.y < 0) return;
    const Vector3i at = cell - corner;
    Cell& found = _cells[size_t((at.x * side + at.y) * side + at.z)];
    // The world is asked once for each cell; the many rays that cross near the centre then read
    // the answer from the table.
    if (found.Kind == Cell::NotSeen) found = Look(blast, cell);
    if (found.Kind == Cell::NotLoaded) return;
    // Paid at each step, so a cell in which a ray makes two steps costs twice, and one that
    // another ray has taken still costs. With a resistance of 30 a step takes 0.225 + 1.89 =
    // 2.115, so a ray of 5.2 ends at the third.
    intensity -= STEP_COST + found.Cost;
    // A block breaks only if some strength is left after paying for it. The comparison relies on
    // the order of the kinds: those before TNT are never destroyed.
    if (intensity <= 0 || found.Kind < Cell::TNT || found.Kind == Cell::Taken) continue;
    if (found.Kind == Cell::TNT)
      _destroyedTNTBlocks.push_back(cell);
    else
      _destroyedBlocks.push_back({cell, _container.World()->GetBlock(blast.Dimension, cell)});
    // Marks the cell, so that it enters the lists only once however many rays reach it.
    found.Kind = Cell::Taken;
  }
}

ExplosionController::Cell ExplosionController::Look(const Blast& blast, Vector3i cell) const {
  IWorld& world = *_container.World();
  if (!world.GetChunk(blast.Dimension, cell)) return {Cell::NotLoaded};
  if (!world.CanChangeBlock(blast.Dimension, cell)) return {Cell::Protected};
  const BlockData block = world.GetBlock(blast.Dimension, cell);
  const ItemId id = block.ItemId();
  // For a portal resistance does not count. Only obsidian and portal blocks stay, so the room is
  // cleared whatever it was built of.
  if (blast.Portal) {
    const bool stays = id == ItemId::Portal || id == ItemId::Obsidian;
    return {stays ? Cell::Protected : id == ItemId::Air ? Cell::Air : Cell::Solid};
  }
  const float cost = (block.Block().BlastResistance() / 5 + 0.3f) * 0.3f;
  return {id == ItemId::Air ? Cell::Air : id == ItemId::TNT ? Cell::TNT : Cell::Solid, cost};
}

// --- Entities near the blast

// The blast lights TNT that it reaches, and pushes it away like other entities. Where no more lit TNT may come, the
// block stays.
void ExplosionController::LightTNT(const Blast& blast) {
  IWorld& world = *_container.World();
  BlockChangedData changes;
  for (const Vector3i& pos : _destroyedTNTBlocks) {
    const BlockDataPosition place = world.GetBlockDataPosition(blast.Dimension, pos);
    IEntityLifeCycleSystem* entities = _container.EntityLifeCycleSystem();
    // The world is asked again, because lighting one block may already have changed another.
    if (!place.Chunk || place.BlockData().ItemId() != ItemId::TNT || !entities) continue;
    EntityData primed;
    primed.Id = EntityId::PrimedTNT;
    primed.Pos = pos;
    primed.Dimension = blast.Dimension;
    // The upper bound is left out of the draw, so the + 1 lets TNTFuseMax itself come up.
    primed.AdditionalData = {Core::RandomManager::Next(ExplosionManager::TNTFuseMin, ExplosionManager::TNTFuseMax + 1)};
    // The cell is already air when the entity comes into it. If the spawn is refused, the old
    // block is put back and no change is reported.
    const BlockData old = place.SetBlock(BlockDatas::AirBlock, true, false, true);
    if (!entities->SpawnEntity(*place.Chunk, primed, EntitySpawnPolicy::OnlyPeacefulChecks,
                               EntitySpawnRules::CheckEntityCap | EntitySpawnRules::SendToServer)) {
      place.SetBlock(old, true, false, true);
      continue;
    }
    changes.Add({place, old, BlockDatas::AirBlock});
  }
  // Told once for all, after the last block is gone, and only then is it checked what falls from
  // above.
  if (!changes.Count()) return;
  world.RiseOnBlockChanged(changes, false, true);
  for (const BlockChangedDataItem& change : changes)
    _container.GeneralBuildManager()->CheckFallingBlock(blast.Dimension, change.WorldBlockPos + UP, true);
}

// A hit may kill an entity, and so end others that are still to be hit.
void ExplosionController::CheckEntities(const Blast& blast) {
  IWorld& world = *_container.World();
  // The distance at which EntityExposure reaches 0.
  const float radius = blast.Power * 2;
  auto* player = dynamic_cast<IPlayerController*>(blast.Causer);
  // The hit is credited to the player who caused it, if there is one, otherwise to the entity that
  // exploded.
  Entity* who = player ? static_cast<Entity*>(player->PlayerMob()) : blast.Source;
  const auto hit = [&](Entity& entity, Vec3 position) {
    float damage = 0;
    Vec3 propulsion{0};
    EntityExposure(blast, position + Vec3(0, 0.5f, 0), damage, propulsion);
    entity.ProduceImpact(damage, propulsion, nullptr, DamageType::Blast, who);
  };

  // Gathered first and hit afterwards, because a hit may change the lists of the columns. A
  // reference to an entity that has ended meanwhile tests false.
  std::vector<EntityRef<>> near;
  const Vector3i from = RoundToV3i(blast.Center - Vec3(radius)), to = RoundToV3i(blast.Center + Vec3(radius));
  ForColumns(world, blast.Dimension, from, to, [&](const Chunk& column) {
    for (Entity* entity : column.Entities)
      if (Engine::SquaredLength(entity->Position() - blast.Center) < radius * radius) near.emplace_back(entity);
  });
  for (const EntityRef<>& entity : near)
    if (entity) hit(*entity.Get(), entity.Get()->Position());

  // Players are only looked for in the current dimension; a blast elsewhere ends here.
  if (blast.Dimension != world.CurrentDimension()) return;
  for (PlayerMob* body : PlayerBodies(_container)) {
    const IPlayerController& other = body->PlayerController();
    if (Engine::SquaredLength(ToV3(other.CurrentPosWorld()) - blast.Center) <= radius * radius)
      hit(*body, other.TrPosition());
  }
  for (INetworkPlayer* friendly : _container.Network()->PlayerManager().GetPlayers()) {  // friends' devices push them
    const Vec3 place = friendly->TrPosition();
    if (dynamic_cast<IPlayerController*>(friendly) || Engine::SquaredLength(place - blast.Center) > radius * radius)
      continue;
    float damage = 0;
    Vec3 propulsion{0};
    EntityExposure(blast, place + Vec3(0, 0.5f, 0), damage, propulsion);
    _container.EntityLifeCycleSystem()->PlayerHitSent.Raise(*friendly, damage, propulsion, DamageType::Blast);
  }
}

// Each solid block between the blast and an entity takes a part of the damage. What ends below the line between them,
// as a carpet underfoot, takes none.
void ExplosionController::EntityExposure(const Blast& blast, Vec3 entityPosition, float& damage,
                                         Vec3& propulsion) const {
  const Vec3 offset = entityPosition - blast.Center;
  const float distance = std::sqrt(Engine::SquaredLength(offset));
  float exposure = 1;
  // Samples lie one block apart, from the centre towards the entity. At distance 0 the loop does
  // not run, so nothing is divided by 0.
  for (int i = 0; float(i) < distance; ++i) {
    const Vec3 sample = blast.Center + offset * (float(i) / distance);
    const Vector3i cell = RoundToV3i(sample);
    const BlockData block = _container.World()->GetBlock(blast.Dimension, cell);
    if (block.Block().IsCollider() && float(cell.y) + block.GetBoundBox().Top() > sample.y) exposure *= 0.85f;
  }
  // Falls evenly to 0 at twice the power. Power 4, distance 4 and one sample in a solid block give
  // 0.85 * 0.5 = 0.425.
  exposure *= std::max(1 - distance / blast.Power * 0.5f, 0.0f);  // else it would heal and attract at its edge
  // The 0.425 from above gives 1 + 0.6056 * 28, about 18, before the multiplier. The 1 remains
  // even where the exposure is 0.
  damage = (1 + (exposure + exposure * exposure) * 7 * blast.Power) * DamageMultiplier;
  // Up to an exposure of 0.5 the power does not strengthen the push.
  propulsion = offset * (exposure > 0.5f ? exposure * blast.Power : exposure);
}

// --- Blocks

// A piston whose head or base is destroyed goes as a whole, and drops once.
EvolvedBlocks ExplosionController::BreakPistons(const Blast& blast) {
  EvolvedBlocks updated;
  // The block is read anew each time: if both halves are in the list, the first takes the second
  // along, which then no longer matches.
  for (const Destroyed& part : _destroyedBlocks)
    if (const BlockData now = _container.World()->GetBlock(blast.Dimension, part.WorldPos);
        Is::OneOf<ItemId::Piston_Head, ItemId::Piston_Extension>(now.ItemId()))
      _container.GeneralBuildManager()->ProcessDestroy(now, blast.Dimension, part.WorldPos, nullptr, true, updated,
                                                       true, false);
  return updated;
}

// Spills what a block held, and removes what hangs together with it.
void ExplosionController::Empty(const BlockDataPosition& place, BlockData block) {
  const DimensionType dimension = place.Chunk->WorldPos().Dimension;
  if (ITileEntityManager* contents = _container.TileEntityManager()) {
    // Spilled before the entry is unregistered, as the contents are found through it.
    if (ITileEntity* entity = contents->GetTileEntity(place))
      SpillContents(*entity, dimension, place.WorldPos, _container);
    contents->UnregisterTileEntity(dimension, block, place.WorldPos);
  }
  IBuildManager& building = *_container.GeneralBuildManager();
  if (block.ItemId() == ItemId::Painting) building.RemovePainting(place, block);
  if (Is::FenceWall(block.ItemId())) building.RemoveFence(dimension, place.WorldPos);
}

void ExplosionController::ContinueExplosion(const Blast& blast) {
  IWorld& world = *_container.World();
  // Comes before the loop, so the cells of broken pistons are read as what is left there and do
  // not drop a second time.
  const EvolvedBlocks pistons = BreakPistons(blast);
  std::vector<Column> columns;
  std::vector<std::pair<Vector3i, BlockData>> drops;
  for (const Destroyed& block : _destroyedBlocks) {
    const BlockDataPosition place = world.GetBlockDataPosition(blast.Dimension, block.WorldPos);
    if (!IsStable(place.Chunk)) continue;
    const BlockData now = place.BlockData();
    Empty(place, now);
    // Power 4 lets a quarter of the blocks drop, a power of 1 or less all of them except the kinds
    // named here.
    if (!blast.Portal && NextFloat() <= 1 / blast.Power &&
        !Is::OneOf<ItemId::Air, ItemId::Snow, ItemId::Snow_Block, ItemId::Leaves>(now.ItemId()))
      drops.emplace_back(block.WorldPos, now);
    auto column = std::ranges::find(columns, place.Chunk, &Column::Where);
    if (column == columns.end()) column = columns.insert(column, {place.Chunk, {}});
    // A pointer into _destroyedBlocks, so that list must not grow until Ruins has used it.
    column->Blocks.push_back(&block);
  }
  // Ruins is worked out in full before Write changes anything. The events of the pistons and the
  // drops wait until the cells are empty.
  Write(blast, Ruins(blast, columns));
  world.RaiseUpdatedBlockEvents(pistons);
  if (IDropManager* items = _container.DropManager())
    for (const auto& [pos, block] : drops)
      items->DropItem(blast.Dimension, pos, block.ItemId(), block.DecorId(), true, false, nullptr,
                      block.AdditionalData());
}

// What is left of destroyed blocks: air, and here and there a fire on the ground.
BlockChangedData ExplosionController::Ruins(const Blast& blast, std::span<const Column> columns) const {
  // Starts one above TOP, higher than any destroyed block, so the first block of a column always
  // replaces it.
  std::vector<int> lowest(size_t(blast.Side() * blast.Side()), TOP + 1);  // destroyed, by x and z
  const Vector3i corner = RoundToV3i(blast.Center) - Vector3i(blast.Half(), 0, blast.Half());
  const auto lowestAt = [&](Vector3i pos) -> int& {
    return lowest[size_t((pos.x - corner.x) * blast.Side() + pos.z - corner.z)];
  };
  for (const Column& column : columns)
    for (const Destroyed* block : column.Blocks)
      lowestAt(block->WorldPos) = std::min(lowestAt(block->WorldPos), block->WorldPos.y);

  std::vector<BlockChangedDataItem> changes;
  for (const Column& column : columns)
    for (const Destroyed* block : column.Blocks) {
      const Vector3i pos = block->WorldPos;
      // Next(10) gives 0 to 9, so four of ten blocks may burn.
      const bool burns = blast.IsFlamable && Core::RandomManager::Next(10) >= 6 &&
                         _container.World()->GetBlock(blast.Dimension, pos + DOWN).Block().IsSolid(Direction::Up) &&
                         lowestAt(pos) == pos.y;
      const BlockData now = burns ? BlockDatas::FireBlock : BlockDatas::AirBlock;
      // Cells that already held what they become are left out, so nothing is written or reported
      // for them.
      if (block->Block != now) changes.emplace_back(column.Where, pos, block->Block, now);
    }
  return BlockChangedData(std::move(changes));
}

void ExplosionController::Write(const Blast& blast, const BlockChangedData& changes) {
  if (!changes.Count()) return;
  Chunk::UpdateBuffer buffer;
  buffer.SetBlock(changes, true);
  buffer.Flush();
  // No events are raised for a portal: the caller gets the changes and passes them on together
  // with its own.
  if (blast.Portal) return IWorld::AddUpdatedBlock(*blast.Portal, changes);
  _container.World()->RiseOnBlockChanged(changes, false, true);
  // Checked after all cells are written, so that what falls meets the finished hole.
  for (const BlockChangedDataItem& change : changes)
    _container.GeneralBuildManager()->CheckFallingBlock(blast.Dimension, change.WorldBlockPos + UP, true);
}

}  // namespace Qel::Quarvo
