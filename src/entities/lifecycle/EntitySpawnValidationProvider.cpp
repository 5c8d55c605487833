/*
 * Decides whether a creature may come to a place, by running rules from cheap and general to local
 * and costly and returning the first refusal. IsSpawnAllowed leads: the policy picks how many of
 * its steps apply, CheckSpecies adds the rules of single kinds, the room tests read the blocks,
 * and CheckSharedGame has the last word. Light by category, distances and caves are separate
 * questions which IsSpawnAllowed does not ask, so callers have to ask them on their own. Nothing
 * here changes the world; only IsValidLocationByPlayerSpawn alters its argument.
 */
#include "entities/lifecycle/EntitySpawnValidationProvider.h"

#include <algorithm>
#include <cmath>

#include "blocks/BlockTraitsTable.h"
#include "blocks/Is.h"
#include "core/RandomManager.h"
#include "engine/base/Maths.h"
#include "entities/Entity.h"
#include "entities/EntitySettings.h"
#include "entities/lifecycle/EntityIds.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/LightTests.h"
#include "kitlo/records/PlayerData.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IGenerator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/INetworkPlayer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/records/EntityData.h"
#include "shell/settings/DebugContainer.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/DayNightTimeManager.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using enum SpawnAllowanceResult;
using KitloCore::TerrainSpawnType;

namespace {

// By these levels 8 suits neither side: it is too bright for foes and too dark for passive
// creatures.
constexpr int DARK = 7, BRIGHT = 9;  // light levels

// More light from blocks lets fewer foes come.
bool RollDiceBlockLight(int light) {
  // With a roll spread evenly over 0 to 1, light 1 gives a root of about 0.92 and lets 87 of 100
  // pass, light 7 gives about 1.30 and lets 61 pass. Without the first test even light 0 would
  // fail now and then, as its root is 0.84.
  return light == 0 || Core::RandomManager::NextFloat() * std::sqrt(float(light) / 7 + 0.7f) < 0.8f;
}

// Whether a place lies below any solid block but those.
template <ItemId... BUT>
bool IsBelow(const Chunk& chunk, Vector3i p) {
  // The mask accepts local and world coordinates alike: world x -1 becomes 15. IsPlayerInCave
  // relies on this.
  const int x = p.x & 15, z = p.z & 15;
  // Scans from the top of the column down to the cell above p, so the block at p itself is no
  // roof, and a place at or above the column's height is open at once.
  for (int y = chunk.GetHeight(x, z); y > p.y; --y)
    if (const BlockData roof = chunk.GetBlock(x, y, z); IsCollider(roof) && !Is::OneOf<BUT...>(roof.ItemId()))
      return true;
  return false;
}

}  // namespace

SpawnAllowanceResult EntitySpawnValidationProvider::IsSpawnAllowed(EntityId id, const Chunk* chunk, Vector3i p,
                                                                   TerrainSpawnType surface, EntitySpawnPolicy policy,
                                                                   EntitySpawnRules rules) const {
  const EntityModel* model = _model.Find(id);
  if (!model) return EntityConfigMissing;
  // Dummies are exempt from the event rule, but not from the rules after it.
  if (model->EventRequirement != MobEventRequirement::None && !HasAny(rules, EntitySpawnRules::Dummy) &&
      !_model.AvailableEventMobs.contains(model->EventRequirement))
    return EventMobNotAllowed;
  const EntityId solo = _model.Rules().SoloEntity;
  if (solo != EntityId::NotSet && solo != id) return SoloEntityActiveAndNotEquals;

  const bool isByPlayer = policy == EntitySpawnPolicy::SpawnedByPlayer;
  // These two policies need a stable column. The other policies skip this block, which is why the
  // column is tested again further down.
  if (policy == EntitySpawnPolicy::Normal || policy == EntitySpawnPolicy::OnlySpawnDisableChecks) {
    if (id == EntityId::NotSet) return EntityIdNotSet;
    if (DebugContainer::SpawnDisabled) return DisabledByDebug;
    if (!chunk) return ChunkMissing;
    if (!IsStable(chunk)) return ChunkNotStable;
  }
  // Leaves before the rules on difficulty, species, cap and room; only the limits of a shared game
  // still apply.
  if (policy == EntitySpawnPolicy::OnlySpawnDisableChecks) return CheckSharedGame(*model, chunk, p, policy, rules);

  if (!model->IsAllowed) return NotAllowedChecksFailed;
  if (!model->IsAllowedInPeacefulDifficulty && _container.GameSettings()->Difficulty() == LevelDifficulty::Peaceful)
    return PeacefulOnlyChecksFailed;
  // The column may still be null here, and CheckSharedGame copes with that.
  if (policy == EntitySpawnPolicy::OnlyPeacefulChecks) return CheckSharedGame(*model, chunk, p, policy, rules);

  // From here on the column is dereferenced, and a spawn by a player can get this far without one.
  if (!chunk) return ChunkMissing;
  if (const auto result = CheckSpecies(*model, *chunk, p, policy); result != Allowed) return result;
  if (!isByPlayer && model->IsPassiveAnimal && chunk->GetBlock(p + Vector3i::Down).ItemId() != ItemId::Grass_Block)
    return PeacefulOnGrassChecksFailed;
  if (HasAny(rules, EntitySpawnRules::CheckEntityCap) && _model.CheckCap(*chunk, id) != CheckSpawnCapResult::NotReached)
    return CapChecksFailed;
  if (surface == TerrainSpawnType::Cave && !model->IsAllowedForSpawnInCaves) return CavesOnlyChecksFailed;
  // Walkers that come by themselves need ground below them. Fish, flying kinds and whatever a
  // player sets out only need room, and for a player's creature water counts as room.
  if (!model->IsFish && !model->IsFlying && !isByPlayer) {
    if (!IsEntityCanStand(id, *chunk, p, false)) return StandChecksFailed;
  } else if (!IsEntityCanFit(id, *chunk, p, isByPlayer)) {
    return FitChecksFailed;
  }
  return CheckSharedGame(*model, chunk, p, policy, rules);
}

SpawnAllowanceResult EntitySpawnValidationProvider::CheckSharedGame(const EntityModel& model, const Chunk* chunk,
                                                                    Vector3i p, EntitySpawnPolicy policy,
                                                                    EntitySpawnRules rules) const {
  const GameRules& game = RulesOf(_container);
  // A spawn that is not sent to the server is not held to these limits.
  if (!HasAny(rules, EntitySpawnRules::SendToServer)) return Allowed;
  if (!game.FishAndBirdsCome && (model.IsFish || model.IsFlying)) return Peer2PeerChecksFailed;
  if (!game.AnnouncesCreatures || HasAny(rules, EntitySpawnRules::ComesBack)) return Allowed;
  // Who comes by himself comes from afar and walks about, so all of them count.
  const bool isFull = policy == EntitySpawnPolicy::Normal
                          ? model.SpawnCount > 0 && int(_model.Entities().size()) >= MaxEntitiesToSpawn
                          : chunk && IsCrowded(model.Id, chunk->WorldPos().Dimension, p + chunk->WorldPos().Pos);
  return isFull ? Peer2PeerCountLimitsChecksFailed : Allowed;
}

bool EntitySpawnValidationProvider::IsCrowded(EntityId id, DimensionType dimension, Vector3i place) const {
  constexpr float AROUND = 32;  // blocks; wild creatures come into being farther away
  const EntityModel* model = _model.Find(id);
  if (!RulesOf(_container).AnnouncesCreatures || !model || model->SpawnCount == 0) return false;
  // One overloaded player is enough to refuse. The entities are counted around the player, not
  // around the place: if MostEntitiesAround is 40, the place is free with 39 of them near him and
  // crowded with 40. Players in another dimension or too far off are passed over before the costly
  // count.
  return std::ranges::any_of(_container.Network()->PlayerManager().GetPlayers(), [&](INetworkPlayer* player) {
    const Vector3i center = player->CurrentPosWorld();
    if (player->PlayerData().DimensionType != dimension || Vector3i::Distance(place, center) > AROUND) return false;
    return std::ranges::count_if(_model.Entities(), [&](const Entity* other) {
             return other->Dimension() == dimension && Vector3i::Distance(other->VoxelPosition(), center) <= AROUND;
           }) >= player->MostEntitiesAround;
  });
}

SpawnAllowanceResult EntitySpawnValidationProvider::CheckSpecies(const EntityModel& model, const Chunk& chunk,
                                                                 Vector3i p, EntitySpawnPolicy policy) const {
  // Stands before the exemption for players, so a fish needs water at its own cell whoever sets it
  // out.
  if (model.IsFish) return chunk.GetBlock(p).ItemId() == ItemId::Flowing_Water ? Allowed : FishChecksFailed;
  if (policy == EntitySpawnPolicy::SpawnedByPlayer) return Allowed;
  const bool hasVillage = chunk.HasVillage() > 0;
  if (model.IsTrader) return hasVillage ? Allowed : HasVillageChecksFailed;
  switch (model.Id) {
    case EntityId::IronGolem:  // one for every ten villagers
      if (!hasVillage) return HasVillageChecksFailed;
      // With 12 traders, 13 * 0.1 = 1.3 rounds up to 2, so a golem may come while SpawnCount is 0
      // or 1. Without traders the limit is still 1.
      return float(model.SpawnCount) < std::ceil(float(_model.GetTradersCount() + 1) * 0.1f) ? Allowed
                                                                                             : GolemChecksFailed;
    case EntityId::Ghast:
      // Looks at this column's list only; a Ghast in the next column does not matter.
      return std::ranges::count(chunk.Entities, EntityId::Ghast, &Entity::Id) == 0 ? Allowed : GhastChecksFailed;
    case EntityId::Witch:
      // Brightness is not rounded, so sky light 15 at half strength gives 7.5 and is refused.
      return Brightness(chunk, p) <= DARK ? Allowed : WitchChecksFailed;
    case EntityId::Enderman:
      return Brightness(chunk, p) <= DARK ? Allowed : EndermanChecksFailed;
    default:
      return Allowed;
  }
}

// --- Room

bool EntitySpawnValidationProvider::Read(const Chunk& chunk, Vector3i p, BlockData& block) const {
  // Bodies may reach over the edge of the column: local x 16 is looked up in the world, in the
  // neighbouring column. There Void means that the cell is not loaded, while a cell within the
  // column can be read in any case.
  block = Chunk::IsInRange(p) ? chunk.GetBlock(p)
                              : _container.World()->GetBlock(chunk.WorldPos().Dimension, p + chunk.WorldPos().Pos);
  return Chunk::IsInRange(p) || block.InnerItemId() != ItemId::Void;
}

bool EntitySpawnValidationProvider::IsEntityCanFit(EntityId id, const Chunk& chunk, Vector3i p,
                                                   bool ignoreWaterChecks) const {
  const EntityModel* model = _model.Find(id);
  const bool isWaterFine = ignoreWaterChecks || (model && model->IsFish);
  // Each cell of the body must be readable and free of colliders and lava. An unloaded cell counts
  // as no room, and ignoring water does not make lava acceptable.
  return std::ranges::all_of(EntitySettings::GetInfo(id).OccupiedBlocks, [&](Vector3i offset) {
    BlockData block;
    if (!Read(chunk, p + offset, block) || IsCollider(block) || block.ItemId() == ItemId::Flowing_Lava) return false;
    return isWaterFine || block.ItemId() != ItemId::Flowing_Water;
  });
}

bool EntitySpawnValidationProvider::IsEntityCanStand(EntityId id, const Chunk& chunk, Vector3i p,
                                                     bool ignoreWaterChecks) const {
  BlockData ground;
  // Only the block below p is tested, not those below the other cells of a wide body. Leaves are
  // refused as ground although they may carry weight.
  if (!Read(chunk, p + Vector3i::Down, ground) || !IsCollider(ground) || ground.ItemId() == ItemId::Leaves)
    return false;
  if (!ignoreWaterChecks && ground.ItemId() == ItemId::Flowing_Water) return false;
  return IsEntityCanFit(id, chunk, p, ignoreWaterChecks);
}

bool EntitySpawnValidationProvider::IsValidLocationByPlayerSpawn(const Chunk& chunk, EntityData& data,
                                                                 Vector3i normal) const {
  // The body is turned as the creature will stand, since the turn decides which cells reach into
  // the tapped block.
  const Engine::Quat turn = Engine::FromEuler({0, data.Rotation, 0});
  std::vector<Vector3i> body;
  for (Vector3i offset : EntitySettings::GetInfo(data.Id).OccupiedBlocks) {
    body.push_back(ToV3i(turn * ToV3(offset)));
  }
  // Take a tapped normal of (-1, 0, 0) and a body with cells (0, 0, 0) and (1, 0, 0): (1, 0, 0) is
  // found, (2, 0, 0) is not, so depth is 1 and the position moves by (-1, 0, 0). A zero normal
  // must skip the loop, because it would look for the same zero cell each time and never end if
  // the body has one.
  int depth = 0;  // how far the creature would reach into the tapped block
  while (normal != Vector3i::Zero && std::ranges::find(body, normal * -(depth + 1)) != body.end()) ++depth;
  data.Pos += normal * depth;
  // Compared after the shift, so the final position decides. Whether the body has room there is
  // left to IsSpawnAllowed.
  return std::ranges::none_of(_model.Entities(), [&](const Entity* other) {
    return other->Dimension() == chunk.WorldPos().Dimension && other->WorldPos() == data.Pos;
  });
}

// --- Light

float EntitySpawnValidationProvider::Brightness(const Chunk& chunk, Vector3i p) const {
  const LightData light = chunk.GetLightData(p);
  // Only sky light fades with the time of day: block light 5 and sky light 15 at 0.4 give 6.
  return std::max(float(light.BlockLight()),
                  float(light.SkyLight()) * _container.DayNightTime()->SkyLightLevelNormalized());
}

bool EntitySpawnValidationProvider::IsValidLightLevel(MobCategory category, const Chunk& chunk, Vector3i p) const {
  const DayNightTimeManager& time = *_container.DayNightTime();
  const bool isFoe = category == MobCategory::Hostile;
  // For a foe below a roof night changes nothing, so it goes on to the level test. Other
  // categories are treated as outside at night even below a roof.
  const bool isNightOutside = time.IsNight() && !(isFoe && IsBelowRoof(chunk, p));
  // On weak devices this answers before the column's light is needed; foes by day or below a roof
  // still go through the full test.
  if (_container.GameSettings()->GetPerformance() <= DevicePerformance::Low && (!isFoe || isNightOutside)) return true;
  // Land around a guest of a shared game counts as seen, however far this player is.
  const bool isSeen = chunk.IsRendered() || (RulesOf(_container).AnnouncesCreatures && _container.Generator() &&
                                             _container.Generator()->IsHeld(chunk.WorldPos()));
  // Light that is not ready must not be read, so the column is refused for now.
  if (!chunk.LightProcessor().IsReady() || !isSeen) return false;
  if (isNightOutside) return true;
  const LightData light = chunk.GetLightData(p);
  const int level = std::max(int(light.BlockLight()), SkyLightNow(light, time.SkyLightLevelNormalized()));
  // Reached by day only, since at night passive creatures have already been let through.
  if (category == MobCategory::Passive) return level >= BRIGHT;
  if (!isFoe || chunk.WorldPos().Dimension == DimensionType::Nether) return true;
  // The level includes the sky, but the dice weigh block light alone, so a foe in a place without
  // block light passes whenever the level is low enough.
  return level <= DARK && RollDiceBlockLight(light.BlockLight());
}

// --- Distances and caves

bool EntitySpawnValidationProvider::IsLowEndDeviceSpawn() const {
  return _container.GameSettings()->RenderDistance() < 9;
}

float EntitySpawnValidationProvider::GetMinSpawnDistance() const {
  // Only the minimum shrinks on such devices: 20 blocks would become 7, while the maximum stays as
  // configured.
  return float(_model.Search().MinSpawnDistance) * (IsLowEndDeviceSpawn() ? LowEndShare : 1);
}

bool EntitySpawnValidationProvider::IsInCave(const Chunk& chunk, Vector3i p) const {
  return IsBelow<ItemId::Leaves, ItemId::Wood>(chunk, p);
}

bool EntitySpawnValidationProvider::IsBelowRoof(const Chunk& chunk, Vector3i p) const {
  // Unlike in IsInCave, a trunk counts as a roof here, so a place below wood can be roofed without
  // being a cave.
  return IsBelow<ItemId::Leaves>(chunk, p);
}

bool EntitySpawnValidationProvider::IsPlayerInCave(const Chunk& column) const {
  const DimensionType dimension = column.WorldPos().Dimension;
  // Measured from the centre of the column at half its height, so the height of a player also
  // affects who is nearest.
  const Vector3i middle(column.WorldPos().Pos.x + 8, Chunk::SIZE_Y / 2, column.WorldPos().Pos.z + 8);
  const INetworkPlayer* player = _container.Network()->PlayerManager().GetNearest(dimension, middle);
  // With no player in reach of the search, or his column not loaded, the answer is false.
  const Chunk* chunk = player ? _container.World()->GetChunk(dimension, player->CurrentPosWorld()) : nullptr;
  return chunk && IsInCave(*chunk, player->CurrentPosWorld());
}

}  // namespace Qel::Quarvo
