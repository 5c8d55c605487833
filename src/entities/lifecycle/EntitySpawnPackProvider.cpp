/*
 * Picks columns around a player and fills a column with a pack of creatures. For one column it
 * finds a middle point, weighs the kinds that could live there, rolls how many of each come, and
 * then looks for a separate place for each member before handing it to the spawner. The lists of
 * columns, candidates, members and refused places are fields that each step clears and refills, so
 * the steps must run in this order and a result lasts only until the next call. Caps and foes are
 * checked again for each member, because those just spawned count too.
 */
#include "entities/lifecycle/EntitySpawnPackProvider.h"

#include <algorithm>
#include <cmath>

#include "blocks/BlockTraitsTable.h"
#include "blocks/Is.h"
#include "core/RandomManager.h"
#include "engine/base/Maths.h"
#include "entities/LivingCreature.h"
#include "kitlo/records/PlayerData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/INetworkPlayer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/settings/IGameSettings.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Core::RandomManager::Next;
using Core::RandomManager::NextFloat;
using KitloCore::TerrainSpawnType;

namespace {

constexpr float COMPANY = 1.3f;  // each member makes the next of its kind more likely
constexpr float ZOMBIE_TRADER_CHANCE = 0.05f;
constexpr float CAVE_SHARE = 0.5f;  // share of the usual distance to a player in a cave, to whom few ways lead
constexpr int OUT_OF_SIGHT = 16;    // blocks from the player
constexpr int WIDEST_PEN = 16;      // blocks to the fence on each side
constexpr int FOES_WHEN_EASY = 4, FOES_WHEN_NORMAL = 8;  // foes under the open sky at once

}  // namespace

// --- Places for packs

const std::vector<Chunk2i>& EntitySpawnPackProvider::FindChunkPositionsToSpawnPack() {
  // The caller gets a reference to this list, so the next call overwrites what it holds.
  _columns.clear();
  const IWorld& world = *_container.World();
  const std::vector<INetworkPlayer*>& players = _container.Network()->PlayerManager().GetPlayers();
  // One player is served per call, in turn. With nobody there, the search falls back to a default
  // position in the current dimension.
  INetworkPlayer* player = players.empty() ? nullptr : players[_turn++ % players.size()];
  const Vector3i center = player ? player->CurrentPosWorld() : Vector3i();
  const DimensionType dimension = player ? player->PlayerData().DimensionType : world.CurrentDimension();
  const float least = _validation.GetMinSpawnDistance(), farthest = _validation.GetMaxSpawnDistance();
  // Half the width of the allowed ring, used as a random shift to either side: distances of 24 and
  // 128 give 52. The shift can also carry a column closer to the player than the least distance,
  // so members are still checked against players later.
  const int spread = std::max(int(farthest - least) / 2, 0);
  const Chunk* home = world.GetChunk(dimension, center);
  const float nearest = home && _validation.IsPlayerInCave(*home) ? least * CAVE_SHARE : least;
  // Whole-number division: 5 percent of 19 columns gives 0. The loop then does not run, and
  // nothing is divided by count.
  const int count = _model.Search().ChunksPercentToSpawn * world.GetAllChunksCount() / 100;
  for (int i = 1; i <= count; ++i) {
    // Spreads the columns evenly over a circle: a count of 4 gives 90, 180, 270 and 0 degrees.
    const float angle = 2 * Engine::PI * float(i % count) / float(count);
    const int x = center.x + int(std::sin(angle) * nearest) + Next(-spread, spread + 1);
    const int z = center.z + int(std::cos(angle) * nearest) + Next(-spread, spread + 1);
    // Rounds down to the corner of the column, for negative coordinates too: 21 becomes 16 and -5
    // becomes -16, where a division by 16 and back would give 0.
    _columns.emplace_back(x & ~15, z & ~15, dimension);
  }
  return _columns;
}

Vector3i EntitySpawnPackProvider::FindEmptyBlockPositionWide(const Chunk& chunk, Vector3i up, Vector3i down,
                                                             int steps) const {
  auto isSolid = [&](Vector3i p) {
    const BlockData block = chunk.GetBlock(p);
    return block.InnerItemId() != ItemId::Void && IsCollider(block);
  };
  // Looks outward from the start, below before above. With down at 40, up at 41 and 3 steps it
  // tries 40, 41, 39, 42, 38, 43. If all are solid it returns 37, which was not tested and may
  // even lie below the land, so callers must check the result.
  for (; steps > 0; --steps, ++up.y, --down.y) {
    if (!isSolid(down)) return down;
    if (!isSolid(up)) return up;
  }
  return down;
}

// Sinks a place down to the floor of its cave; false inside the rock. The search above ends anywhere between floor and
// ceiling.
bool EntitySpawnPackProvider::SinkToFloor(const Chunk& chunk, Vector3i& p) const {
  // The height is tested first, since the search may hand in a place outside the column, whose
  // block must not be read.
  if (p.y < 1 || p.y >= Chunk::SIZE_Y || IsCollider(chunk.GetBlock(p))) return false;
  while (p.y > 1 && !IsCollider(chunk.GetBlock(p + Vector3i::Down))) --p.y;
  return true;
}

// Judges only the place's height and earlier refusals, not its blocks. Both bounds are exclusive:
// with a border of 3, y = 3 is refused and y = 4 passes.
bool EntitySpawnPackProvider::IsFree(Vector3i p) {
  const int border = _model.Search().MiddlePointBorderOffset;
  if (!_usedPositions.contains(p) && p.y > border && p.y < Chunk::SIZE_Y - border) return true;
  _usedPositions.insert(p);
  return false;
}

bool EntitySpawnPackProvider::FindMiddleRandomVoidPoint(const Chunk& chunk, Vector3i& middle) {
  // The middle sits at 8 - border so that members, shifted by up to 8 - border either way, stay
  // inside the column: a border of 3 gives 5, and x from 0 to 10. This needs a border from 1 to 8;
  // with 0, x could reach 16, which belongs to the next column.
  const int border = _model.Search().MiddlePointBorderOffset, at = 8 - border;
  const int height = chunk.GetHeight(at, at);
  const bool isInCave = _validation.IsPlayerInCave(chunk);
  // Otherwise Next would get a range that ends before it starts: with a border of 5 and a height
  // of 8 it would run from 5 to 4.
  if (isInCave && height + 1 - border < border) return false;
  _usedPositions.clear();
  for (int attempt = 0; attempt < _model.Search().FindRandomPointAttempts; ++attempt) {
    const int y = isInCave ? Next(border, height + 1 - border) : height + 1;
    middle = FindEmptyBlockPositionWide(chunk, {at, y + 1, at}, {at, y, at}, _model.Search().FindVerticalPointAttempts);
    if ((!isInCave || SinkToFloor(chunk, middle)) && IsFree(middle)) break;
  }
  // When all attempts are refused, the last point tried is still in middle, and only its range
  // decides here.
  return Chunk::IsInRange(middle);
}

// Like the search for the middle, but it may return a refused point after the last attempt, so the
// caller checks the range before it reads any block there. In a cave the height varies by up to
// border around the middle; elsewhere it follows the ground at the chosen x and z.
Vector3i EntitySpawnPackProvider::FindRandomVoidPoint(const Chunk& chunk, Vector3i middle) {
  const int border = _model.Search().MiddlePointBorderOffset;
  const bool isInCave = _validation.IsPlayerInCave(chunk);
  Vector3i found = middle;
  _usedPositions.clear();
  for (int attempt = 0; attempt < _model.Search().FindRandomPointAttempts; ++attempt) {
    const int x = middle.x + Next(border - 8, 9 - border), z = middle.z + Next(border - 8, 9 - border);
    const int y = isInCave ? middle.y + Next(-border, border + 1) : chunk.GetHeight(x, z) + 1;
    found = FindEmptyBlockPositionWide(chunk, {x, y + 1, z}, {x, y, z}, _model.Search().FindVerticalPointAttempts);
    if ((!isInCave || SinkToFloor(chunk, found)) && IsFree(found)) break;
  }
  return found;
}

// --- Creatures of a pack

// Easier worlds have few foes under the open sky, so that new players survive a night. Caves and hard worlds have the
// limit of the rules alone.
bool EntitySpawnPackProvider::HasEnoughFoes(TerrainSpawnType surface) const {
  // This cap holds everywhere, so it comes before the exceptions for caves and hard worlds.
  if (_model.IsHostileAnimalsCapReached()) return true;
  const LevelDifficulty difficulty = _container.GameSettings()->Difficulty();
  if (surface == TerrainSpawnType::Cave || difficulty == LevelDifficulty::Hard) return false;
  const auto isOutside = [&](const LivingCreature* creature) {
    const EntityModel* kind = _model.Find(creature->Id());
    const Chunk* chunk = creature->Chunk();
    // IsInCave takes a place within the column, hence the subtraction. A creature without a column
    // or a known kind is not counted.
    return kind && kind->IsAggressiveAnimal && chunk &&
           !_validation.IsInCave(*chunk, creature->VoxelPosition() - chunk->WorldPos().Pos);
  };
  return std::ranges::count_if(_model.LivingCreatures(), isOutside) >=
         (difficulty == LevelDifficulty::Normal ? FOES_WHEN_NORMAL : FOES_WHEN_EASY);
}

// Takes a place within the column. A distance of exactly 16 is far enough, and without a player in
// this dimension nobody is beside it.
bool EntitySpawnPackProvider::IsBesideAPlayer(const Chunk& chunk, Vector3i local) const {
  const Vector3i place = local + chunk.WorldPos().Pos;
  INetworkPlayer* player = _container.Network()->PlayerManager().GetNearest(chunk.WorldPos().Dimension, place);
  return player && Vector3i::Distance(player->CurrentPosWorld(), place) < OUT_OF_SIGHT;
}

float EntitySpawnPackProvider::CalculateEntitiesWeights(MobCategory category, const Chunk& chunk, Vector3i middle,
                                                        TerrainSpawnType surface) {
  _candidates.clear();
  const bool isFullOfFoes = HasEnoughFoes(surface), isFullOfAnimals = _model.IsPassiveAnimalsCapReached();
  float total = 0;
  for (const auto& [id, model] : _model.EntityModels()) {
    // Two ways in: a kind of this category that comes by itself, or a kind of any category that
    // lists this column's biome.
    const bool isOfCategory = model.Category == category && model.IsAllowedForWorldPopulation;
    if (!isOfCategory && !model.FindBiome(chunk.BiomeId())) continue;
    if (model.Dimension != chunk.WorldPos().Dimension || (isFullOfFoes && model.IsAggressiveAnimal) ||
        (isFullOfAnimals && model.IsPassiveAnimal))
      continue;
    const auto result =
        _validation.IsSpawnAllowed(id, &chunk, middle, surface, EntitySpawnPolicy::Normal, EntitySpawnRules::None);
    // The middle of a pack needs no grass: its members look for grass of their own.
    if (result != SpawnAllowanceResult::Allowed && result != SpawnAllowanceResult::PeacefulOnGrassChecksFailed)
      continue;
    if (!_validation.IsValidLightLevel(category, chunk, middle)) continue;  // random: rolled anew for each kind
    // The candidates point into the model's table of kinds, so they are used at once and not kept
    // across a change of rules.
    const float weight = model.GetTotalWeight(chunk);
    if (weight > 0) _candidates.push_back({&model, weight});
    total += weight;
  }
  return total;
}

void EntitySpawnPackProvider::BuildEntitiesPack(MobCategory category, const Chunk& chunk, Vector3i middle,
                                                TerrainSpawnType surface) {
  _pack.clear();
  const float total = CalculateEntitiesWeights(category, chunk, middle, surface);
  for (const Candidate& candidate : _candidates) {
    // Room counts tries, not members: a failed roll uses one up as well, so a kind gets at most
    // this many.
    int room = candidate.Model->GetChunkLimit(chunk);
    if (_validation.IsLowEndDeviceSpawn()) room = int(float(room) * EntitySpawnValidationProvider::LowEndShare);
    EntityId id = candidate.Model->Id;
    for (float weight = candidate.Weight; room > 0; --room) {
      // The 1 added to the total lets even a lone kind fail. With a weight of 3 and a total of 3
      // the roll goes up to 4, a chance of 75 percent; after one success the weight is 3.9 (97.5
      // percent), and after two 5.07, which cannot fail.
      if (weight <= NextFloat(0, total + 1)) continue;
      weight *= COMPANY;
      if (id == EntityId::Zombie && NextFloat() < ZOMBIE_TRADER_CHANCE) id = EntityId::ZombieTrader;
      // Looked up by id, since the id may have changed to ZombieTrader since the last member.
      const auto member = std::ranges::find(_pack, id, &Member::Id);
      if (member != _pack.end())
        ++member->Count;
      else
        _pack.push_back({id, 1});
    }
  }
}

// Monsters of a desert also come with its animals and birds, but below a roof they mind the light all the same.
bool EntitySpawnPackProvider::IsTooBright(const EntityModel& kind, MobCategory category, const Chunk& chunk,
                                          Vector3i place) const {
  // A hostile kind below a roof is judged by the light rule for Hostile, whatever category's turn
  // it is. Other aggressive kinds go by the rule of the current turn, and the rest are not checked
  // here.
  const bool isInside = kind.Category == MobCategory::Hostile && _validation.IsBelowRoof(chunk, place);
  if (!isInside && !kind.IsAggressiveAnimal) return false;
  return !_validation.IsValidLightLevel(isInside ? MobCategory::Hostile : category, chunk, place);
}

// Where no wild animal comes by itself: a wolf kills the sheep that are shut in with it.
bool EntitySpawnPackProvider::IsInPenOrHouse(const Chunk& chunk, Vector3i local) const {
  if (_validation.IsBelowRoof(chunk, local)) return true;
  const Vector3i place = local + chunk.WorldPos().Pos;
  const auto isFence = [&](Vector3i cell) {
    return Is::FenceOrWallUnder(_container.World()->GetBlock(chunk.WorldPos().Dimension, cell));
  };
  // All four sides need a fence within 16 blocks; one open side is enough to count as free land.
  // The cells above and below are tried too, for fences on ground one block higher or lower.
  // Blocks are read from the world because 16 steps lead out of the column.
  return std::ranges::all_of(Vector3i::Directions4, [&](Vector3i side) {
    for (int i = 1; i <= WIDEST_PEN; ++i) {
      const Vector3i cell = place + side * i;
      if (isFence(cell) || isFence(cell + Vector3i::Up) || isFence(cell + Vector3i::Down)) return true;
    }
    return false;
  });
}

void EntitySpawnPackProvider::SpawnPackForCategory(const Chunk2i& column, MobCategory category) {
  Chunk* chunk = _container.World()->GetChunk(column);
  // The biome must be known by now, because the weights of the kinds depend on it.
  if (!IsStable(chunk) || chunk->BiomeInitedCounter != 15) return;
  Vector3i middle;
  if (!FindMiddleRandomVoidPoint(*chunk, middle)) return;
  const auto surfaceAt = [&](Vector3i place) {
    if (_validation.IsInCave(*chunk, place)) return TerrainSpawnType::Cave;
    return category == MobCategory::Water ? TerrainSpawnType::Water : TerrainSpawnType::Surface;
  };
  BuildEntitiesPack(category, *chunk, middle, surfaceAt(middle));
  for (const Member& member : _pack) {
    // May be null: BuildEntitiesPack puts in ZombieTrader without looking it up. The checks that
    // need a kind are then skipped.
    const EntityModel* kind = _model.Find(member.Id);
    const bool isFoe = kind && kind->IsAggressiveAnimal;
    const bool isWild = kind && kind->Category == MobCategory::Passive && !kind->IsPassiveAnimal;
    // The cap is read anew before each member, so a pack stops in the middle when it is reached. A
    // member whose place is refused is dropped, not tried again elsewhere.
    for (int i = 0; i < member.Count && _model.CheckCap(*chunk, member.Id) == CheckSpawnCapResult::NotReached; ++i) {
      const Vector3i place = FindRandomVoidPoint(*chunk, middle);
      if (!Chunk::IsInRange(place)) continue;             // the search below a low cave ends outside the land
      const TerrainSpawnType surface = surfaceAt(place);  // a member of a cave's pack may end up on the grass
      // From a fence a monster would jump into the field behind it, and trample that.
      if (Is::FenceOrWallUnder(chunk->GetBlock(place + Vector3i::Down))) continue;
      // HasEnoughFoes runs again for each foe: with 7 under the open sky of a normal world, one
      // more fits, and the rest of the pack stays away. The search for a pen can read up to 192
      // blocks (4 sides, 16 steps, 3 heights), so it runs for wild kinds only.
      if (IsBesideAPlayer(*chunk, place) || (isFoe && HasEnoughFoes(surface)) ||
          (isWild && IsInPenOrHouse(*chunk, place)) || (kind && IsTooBright(*kind, category, *chunk, place)))
        continue;
      _spawns.Spawn(member.Id, surface, *chunk, place);
    }
  }
}

}  // namespace Qel::Quarvo
