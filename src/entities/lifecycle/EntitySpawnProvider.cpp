/*
 * Brings entities into the world in one sequence: ask the validation, take an entity from the
 * pool, count it, set it up, list it in its column and in the model, then raise the events. The
 * two narrower entry points prepare a record, one for creatures that come by themselves and one
 * for those a player sets out, and hand it to the general Spawn. A refusal returns before the pool
 * or the counters are touched.
 */
#include "entities/lifecycle/EntitySpawnProvider.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "core/RandomManager.h"
#include "entities/EntityPools.h"
#include "entities/LivingCreature.h"
#include "entities/views/PrefabManager.h"
#include "helpers/game/EntityKinds.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IUIManager.h"
#include "shell/records/EntityData.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using KitloCore::TerrainSpawnType;

namespace {

constexpr float ZOMBIE_BABY_CHANCE = 0.05f;

}  // namespace

void TransformEntityToChild(EntityData& record) {
  record.AgeLove = NEWBORN;
  record.Id = GetChildFromAdultID(record.Id);
}

// Other refusals stay silent, and so does this while there is no UI manager.
void TellRefusal(SpawnAllowanceResult refusal, IServiceLocator& container) {
  if (!container.UIManager()) return;
  if (refusal == SpawnAllowanceResult::Peer2PeerChecksFailed)
    container.UIManager()->ShowNotice(UIElement::RestsTogether);
  if (refusal == SpawnAllowanceResult::Peer2PeerCountLimitsChecksFailed)
    container.UIManager()->ShowNotice(UIElement::TooSlowForMore);
}

SpawnResult EntitySpawnProvider::Spawn(EntityId id, TerrainSpawnType surface, Chunk& chunk, Vector3i localPosition) {
  EntityData record;
  record.Guid = KitloCore::Guid::NewGuid();
  record.Id = id;
  // Records hold world positions, and the general Spawn subtracts the column's position again: in
  // a column at x 32, local 5 becomes 37 here and 5 there.
  record.Pos = localPosition + chunk.WorldPos().Pos;
  record.Dimension = chunk.WorldPos().Dimension;
  record.SpawnType = surface;
  record.PrefabVariant = RandomVariant(id, _container);
  // The id is replaced too, so the checks in the general Spawn run for the child's id.
  if ((id == EntityId::Zombie || id == EntityId::ZombieTrader) && Core::RandomManager::NextFloat() < ZOMBIE_BABY_CHANCE)
    TransformEntityToChild(record);
  return Spawn(chunk, std::move(record), EntitySpawnPolicy::Normal,
               EntitySpawnRules::CheckEntityCap | EntitySpawnRules::SendToServer);
}

SpawnResult EntitySpawnProvider::SpawnByPlayer(Chunk& chunk, EntityData data, Vector3i normal, EntitySpawnRules rules) {
  if (!_model.IsRunning) return {nullptr, SpawnAllowanceResult::DisabledBySystem};
  // This may move data.Pos, so it has to run before the record is handed on. The record is a copy;
  // the caller's own keeps its position.
  if (!_validation.IsValidLocationByPlayerSpawn(chunk, data, normal))
    return {nullptr, SpawnAllowanceResult::FitChecksFailed};
  return Spawn(chunk, std::move(data), EntitySpawnPolicy::SpawnedByPlayer, rules);
}

SpawnResult EntitySpawnProvider::Spawn(Chunk& chunk, EntityData data, EntitySpawnPolicy policy,
                                       EntitySpawnRules rules) {
  if (!_model.IsRunning) return {nullptr, SpawnAllowanceResult::DisabledBySystem};
  const Vector3i local = data.Pos - chunk.WorldPos().Pos;
  const SpawnAllowanceResult allowance =
      _validation.IsSpawnAllowed(data.Id, &chunk, local, TerrainSpawnType::None, policy, rules);
  if (allowance != SpawnAllowanceResult::Allowed) return {nullptr, allowance};
  // A record that brings its own Guid keeps it. If that Guid is already in the model, the call
  // ends before a second entity is taken from the pool.
  if (data.Guid == KitloCore::Guid::Empty) data.Guid = KitloCore::Guid::NewGuid();
  if (_model.ContainsEntity(data.Guid)) return {};  // it lives already

  Entity* entity = _container.EntityPools()->GetEntity(data.Id);
  if (!entity) return {};
  if (auto* creature = dynamic_cast<LivingCreature*>(entity)) creature->SetId(data.Id);  // some kinds share a pool
  _model.IncrementEntityCounter(*entity, data.Id, chunk);
  try {
    entity->Init(&chunk, data, false, false);
  } catch (...) {
    // Init may have stopped halfway: take back the count, drop the entity from the column in case
    // it was listed, and only then return it to the pool, so that this list does not point to a
    // pooled entity.
    Core::DebugQel::LogCaught("A new " + KitloCore::ToString(data.Id));
    _model.DecrementEntityCounter(*entity);
    std::erase(chunk.Entities, entity);
    _container.EntityPools()->Put(*entity);
    return {};
  }
  // Set before the events, because the test for announcing below reads it.
  entity->IsDummy = HasAny(rules, EntitySpawnRules::Dummy);
  Register(*entity, chunk);

  IAnalyticsReporter* analytics = _container.AnalyticsReporter();
  if (analytics && HasAny(rules, EntitySpawnRules::SendAnalytics)) analytics->UpdateSpawnCounter(data.Id);
  const GameRules& game = RulesOf(_container);
  if (game.AnnouncesSpawns && HasAny(rules, EntitySpawnRules::SendToServer) &&
      (game.AnnouncesCreatures || !entity->IsDummy))
    _system.EntitySpawnSent.Raise(*entity);
  _system.RaiseEntityInited(*entity);
  return {entity};
}

// Lists the entity in the column where it stands: it may have been moved while it was set up.
void EntitySpawnProvider::Register(Entity& entity, Chunk& chunk) {
  Chunk* column = _container.World()->GetChunk(chunk.WorldPos().Dimension, entity.VoxelPosition());
  if (!column) column = &chunk;
  // Must come before SetChunk, which replaces the pointer to the old column.
  if (entity.Chunk() && entity.Chunk() != column) std::erase(entity.Chunk()->Entities, &entity);
  entity.SetChunk(column);
  if (std::ranges::find(column->Entities, &entity) == column->Entities.end()) column->Entities.push_back(&entity);
  column->MarkAsChanged(true);
  _model.AddEntity(entity);
}

}  // namespace Qel::Quarvo
