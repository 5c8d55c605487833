/*
 * Runs the life of all entities: it lets them in, drives them by frame and tick, moves them
 * between columns and saves, and takes them out. Spawning goes through _spawns and _packs, while
 * _model says who lives. Removal has two steps: DisposeEntity takes an entity off the lists at
 * once, and DisposeQueuedEntities disposes of it at the late update, so pointers held during a
 * loop stay usable. What a game may do depends on its rules: one that does not decide for
 * creatures moves most of them as replicas, and just an announcing one raises the events for
 * peers.
 */
#include "entities/lifecycle/EntityLifeCycleSystem.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "core/DebugQel.h"
#include "core/RandomManager.h"
#include "engine/assets/Resources.h"
#include "engine/platform/Files.h"
#include "entities/CreatureInfo.h"
#include "entities/EntityDummyBehaviour.h"
#include "entities/LivingCreature.h"
#include "entities/ai/DummyBrains.h"
#include "entities/lifecycle/EntityIds.h"
#include "entities/movement/MovementController.h"
#include "entities/views/PrefabManager.h"
#include "helpers/game/EntityKinds.h"
#include "persistence/columns/ColumnRecords.h"
#include "shell/EventManager.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/records/EntityData.h"
#include "shell/records/LeadData.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/DayNightTimeManager.h"
#include "simulation/seasons/SeasonEventsController.h"
#include "world/Chunk.h"
#include "world/IWorld.h"
#include "world/NearColumns.h"

namespace Qel::Quarvo {

using SpawnManagerExtentions::IsFish;
using SpawnManagerExtentions::IsFlying;

namespace {

// Shared by all categories: when one pass ends early, the next one uses what is left of the 8.
constexpr int COLUMNS_A_TICK = 8;                 // columns that get packs of creatures in one tick
constexpr int ALERT_DISTANCE = 10;                // blocks within which everybody notices who moves
constexpr float SENT_STEP = 0.1f, SENT_TURN = 1;  // the least move and turn that peers hear of, blocks and degrees

// Whether a replica would act by itself if it were updated like others: boats, carts, traders and the like have their
// usual class in any game.
bool HasOwnMind(const Entity& entity) {
  // These run their usual OnUpdate and OnTick even in a game that does not decide for creatures.
  if (IsSpectator(entity.Id()) || entity.Id() == EntityId::Player || entity.Id() == EntityId::PrimedTNT) return false;
  const auto* creature = dynamic_cast<const LivingCreature*>(&entity);
  // Things that are not living creatures count as having a mind. A creature led by DummyBrains
  // does not, so its ordinary update can run on a replica.
  return !creature || !dynamic_cast<const DummyBrains*>(creature->Controller());
}

// The try block spans the whole function, so a missing file and a damaged one both end in the same
// kind of error with the same opening words.
EntityLifeCycleSystemConfigDTO ReadConfig() try {
  const auto file = Engine::Resources::Load<Engine::Bytes>("EntityLifeCycleSystemConfig");
  if (!file) throw std::runtime_error("it is missing");
  return EntityLifeCycleBinaryConfigSerializer::Deserialize(
      {reinterpret_cast<const uint8_t*>(file->data()), file->size()});
} catch (const std::exception& error) {
  throw std::runtime_error(std::string("Cannot load lifetime system config : ") + error.what());
}

// Moves a place to the nearest block of the column. With a corner at x = 32 the range is 32 to 47,
// so 50 becomes 47 and 20 becomes 32. Height is left alone.
void PutInside(const Chunk& chunk, Vector3i& place) {
  const Vector2i corner = chunk.WorldPos().Pos;
  place.x = std::clamp(place.x, corner.x, corner.x + 15);
  place.z = std::clamp(place.z, corner.z, corner.z + 15);
}

// A record from a file or from another player, without what no entity can bear.
EntityData MakeSound(EntityData record, const Chunk& chunk) {
  PutInside(chunk, record.Pos);
  // Keeps the feet between 1 and the top layer of the column.
  record.Pos.y = std::clamp(record.Pos.y, 1, Chunk::SIZE_Y - 1);
  record.Dimension = chunk.WorldPos().Dimension;
  if (!std::isfinite(record.Rotation)) record.Rotation = 0;
  if (!std::isfinite(record.HealF)) record.HealF = 0;  // 0 stands for the full health of its kind
  // One sum tests all three parts, since a NaN or an infinity in any of them makes it not finite.
  // A rocket whose direction is zeroed here is disposed of at its first update.
  for (Engine::Vec3& vector : record.VectorsData)
    if (!std::isfinite(vector.x + vector.y + vector.z)) vector = Engine::Vec3(0);
  return record;
}

// A lead that was in the hand of somebody who is not here, or who had another id then, is in the local player's hand.
void HandOverLead(EntityData& record, const IPlayerManager& players) {
  // Leads that are tied without a player, and those whose holder is present, stay as they are.
  if (!record.LeadKnot || record.LeadKnot->PlayerId.empty() || players.GetPlayer(record.LeadKnot->PlayerId)) return;
  const IPlayerController* player = players.GetLocalPlayer();
  // A new LeadData is made because copies of a record share the old one; changing that would
  // change the saved record too.
  if (player) record.LeadKnot = std::make_shared<LeadData>(LeadData{player->PlayerId(), record.LeadKnot->Pos});
}

}  // namespace

EntityLifeCycleSystem::EntityLifeCycleSystem(IServiceLocator& container)
    : _container(container),
      _model(ReadConfig()),
      _validation(container, _model),
      _spawns(container, *this, _model, _validation),
      _packs(container, _model, _validation, _spawns) {
  // These two last as long as the system. The others are made in OnGameInjected and dropped in
  // OnGameEjected, so that each game gets its own set.
  _phase.Add<&EntityLifeCycleSystem::OnGameInjected>(_container.InjectedGame, this);
  _phase.Add<&EntityLifeCycleSystem::OnGameEjected>(_container.EjectedGame, this);
}

EntityLifeCycleSystem::~EntityLifeCycleSystem() = default;

void EntityLifeCycleSystem::OnGameInjected() {
  IVantorEvents& clock = *_container.VantorEvents();
  _subscriptions.Add<&EntityLifeCycleSystem::OnUpdate>(clock.OnUpdate, this);
  _subscriptions.Add<&EntityLifeCycleSystem::OnTick>(clock.OnTick, this);
  // Disposal waits for the late update, so entities that are removed during a frame's updates or
  // ticks can still be touched by the code that removed them.
  _subscriptions.Add<&EntityLifeCycleSystem::DisposeQueuedEntities>(clock.OnLateUpdate, this);
  _subscriptions.Add<&EntityLifeCycleSystem::OnNightStarted>(_container.DayNightTime()->NightHasStarted, this);
  _subscriptions.Add<&EntityLifeCycleSystem::OnDayStarted>(_container.DayNightTime()->DayHasStarted, this);
  _subscriptions.Add<&EntityLifeCycleSystem::OnDifficultyChanged>(_container.GameSettings()->OnDifficultyChanged, this);
  IPlayerManager& players = _container.Network()->PlayerManager();
  _subscriptions.Add<&EntityLifeCycleSystem::OnPlayerAdded>(players.OnPlayerAdded, this);
  // Players who are already here raise no event for joining, so they are added by hand.
  for (INetworkPlayer* player : players.GetPlayers()) OnPlayerAdded(*player);
  // An entity may have walked out of the column it is listed in. It is moved to its true column
  // before a save, and when a column is disposed of, so that it does not go with the wrong one.
  _subscriptions.Add<&EntityLifeCycleSystem::FindColumns>(_container.World()->ChunkDisposed, this);
  _subscriptions.Add<&EntityLifeCycleSystem::FindAllColumns>(_container.World()->PreSaveHook, this);
  // Records whose spawn failed for want of a template get another try when loading is complete.
  if (PrefabManager* templates = _container.PrefabManager())
    _subscriptions.Add<&EntityLifeCycleSystem::LoadWaiting>(templates->LoadCompleted, this);
  _subscriptions.Add<&EntityLifeCycleSystem::Start>(_container.World()->WorldBuilded, this);
  if (EventManager* events = _container.EventManager())
    _subscriptions.Add<&EntityLifeCycleSystem::OnRulesChanged>(events->GameRulesChanged, this);
}

void EntityLifeCycleSystem::OnGameEjected() {
  // Comes before the subscriptions are cleared, because afterwards no late update would empty the
  // queue.
  DisposeQueuedEntities();
  _subscriptions.Clear();
  if (IAnalyticsReporter* analytics = _container.AnalyticsReporter()) analytics->ResetSpawnCounters();
}

// --- Coming and going

SpawnResult EntityLifeCycleSystem::SpawnEntity(Chunk& chunk, const EntityData& data, EntitySpawnPolicy policy,
                                               EntitySpawnRules rules) {
  return _spawns.Spawn(chunk, data, policy, rules);
}

SpawnResult EntityLifeCycleSystem::SpawnEntityByPlayer(Chunk& chunk, const EntityData& data, Vector3i normal,
                                                       EntitySpawnRules rules) {
  return _spawns.SpawnByPlayer(chunk, data, normal, rules);
}

SpawnResult EntityLifeCycleSystem::SpawnForGuest(Chunk& chunk, const EntityData& record) {
  // Negative health marks a creature that had already died, so nothing is spawned for it.
  if (record.HealF < 0) return {};
  return _spawns.Spawn(chunk, MakeSound(record, chunk), EntitySpawnPolicy::OnlyPeacefulChecks,
                       EntitySpawnRules::SendToServer);
}

// For an entity that no longer counts as living but whose body remains for a while. It leaves the
// lists and counters now, and _dying keeps a reference so that DisposeAllEntities still finds the
// body. A second call ends at the first test.
void EntityLifeCycleSystem::MarkDisposed(Chunk*, Entity& entity) {
  if (!_model.ContainsEntity(entity)) return;
  _model.RemoveEntity(entity);
  // References to bodies that are gone by now are dropped here, which keeps the list short.
  std::erase_if(_dying, [](const EntityRef<Entity>& body) { return !body; });
  _dying.emplace_back(&entity);
}

// The full removal: off the lists and counters, announced to peers by a host, out of its column,
// and into the queue. The column is marked as changed, else its saved record would bring the
// entity back.
void EntityLifeCycleSystem::DisposeEntity(Chunk* chunk, Entity& entity) {
  _model.RemoveEntity(entity);
  if (IsHost()) EntityDisposeSent.Raise(entity);
  if (chunk) {
    std::erase(chunk->Entities, &entity);
    chunk->MarkAsChanged(true);
  }
  QueueForDispose(entity);
}

void EntityLifeCycleSystem::QueueForDispose(Entity& entity) {
  if (!entity.MovementController()) return;  // it is in its pool already
  // Several callers may remove the same entity in one frame, yet Dispose must run once for it.
  if (std::ranges::find(_entitiesToDispose, &entity) == _entitiesToDispose.end()) _entitiesToDispose.push_back(&entity);
}

void EntityLifeCycleSystem::DisposeAllEntities() {
  // DisposeEntity takes the front entity off this list, so the loop ends, and it also copes with
  // entities that are removed as a result of another's removal.
  while (!_model.Entities().empty()) {
    Entity& entity = *_model.Entities().front();
    DisposeEntity(entity.Chunk(), entity);
  }
  // Bodies are no longer in the model, so the loop above does not reach them.
  for (const EntityRef<Entity>& body : std::exchange(_dying, {}))
    if (Entity* entity = body.Get()) DisposeEntity(entity->Chunk(), *entity);
  DisposeQueuedEntities();
}

void EntityLifeCycleSystem::DisposeQueuedEntities() {
  if (_entitiesToDispose.empty()) return;
  // The queue is swapped away first: what is queued during the calls below goes into the other
  // vector and waits for the next round, so the one being walked does not change.
  std::swap(_disposing, _entitiesToDispose);
  for (Entity* entity : _disposing) {
    // Two guards rather than one, so that listeners are told even when Dispose throws.
    Guard(*entity, [&] { entity->Dispose(); });
    Guard(*entity, [&] { EntityDisposed.Raise(*entity); });
  }
  _disposing.clear();
}

// --- Columns and saves

void EntityLifeCycleSystem::FindColumns(Chunk& chunk) {
  // Walks a copy, since entities are taken out of the real list on the way.
  for (Entity* entity : std::vector(chunk.Entities)) {
    Chunk* column = _container.World()->GetChunk(chunk.WorldPos().Dimension, entity->VoxelPosition());
    // An entity over land that is not loaded stays with its old column, and one that says it
    // belongs elsewhere is left alone.
    if (!column || column == &chunk || entity->Chunk() != &chunk) continue;
    std::erase(chunk.Entities, entity);
    chunk.MarkAsChanged(true);  // else the column's saved record keeps the entity, too
    entity->SetChunk(column);
    column->Entities.push_back(entity);
    column->MarkAsChanged(true);
  }
}

void EntityLifeCycleSystem::FindAllColumns() {
  for (Chunk* chunk : _container.World()->GetAllChunks()) FindColumns(*chunk);
}

// True for a creature that is stored with the local player rather than with its column. Without a
// local player nobody is.
bool EntityLifeCycleSystem::IsSavedWithOwner(const Entity& entity) const {
  const auto* creature = dynamic_cast<const LivingCreature*>(&entity);
  const IPlayerController* player = _container.Network()->PlayerManager().GetLocalPlayer();
  return creature && player && creature->NeedSaveWithPlayer(player->PlayerOfflineId());
}

void EntityLifeCycleSystem::Save(const Chunk& chunk, std::vector<EntityData>& records) const {
  for (const Entity* entity : chunk.Entities) {
    const auto* mortal = dynamic_cast<const DamageableEntity*>(entity);
    // Players and spectators have no place in a column's record. Mortals that are not to be saved
    // are left out, and so are creatures that are saved with their owner, who would otherwise
    // exist twice.
    if (entity->Id() == EntityId::Player || IsSpectator(entity->Id()) || (mortal && !mortal->IsSaved()) ||
        IsSavedWithOwner(*entity))
      continue;
    PutInside(chunk, records.emplace_back(entity->GetEntityData()).Pos);  // it may stand beyond the loaded land
  }
}

// True means that the record is settled: the entity lives, had died, or is dropped for good. False
// means that it did not come in and has to wait for another try.
bool EntityLifeCycleSystem::Load(Chunk& chunk, const EntityData& saved) {
  FollowSeason();  // the first columns come before the first tick
  auto rules = EntitySpawnRules::SendToServer | EntitySpawnRules::ComesBack;
  // In a game that does not decide for creatures they come as dummies, moved by what the deciding
  // game says.
  if (!RulesOf(_container).DecidesForCreatures) rules = rules | EntitySpawnRules::Dummy;
  constexpr auto POLICY = EntitySpawnPolicy::OnlyPeacefulChecks;
  // An entity may still be here when its column is loaded again, and must not come twice. The
  // empty Guid names nobody in particular, so it is not compared.
  if (saved.Guid != KitloCore::Guid::Empty && _model.ContainsEntity(saved.Guid)) return true;
  if (saved.HealF < 0) return true;  // it had died already
  EntityData record = MakeSound(saved, chunk);
  if (RulesOf(_container).DecidesForCreatures) HandOverLead(record, _container.Network()->PlayerManager());
  const SpawnAllowanceResult result = _validation.IsSpawnAllowed(record.Id, &chunk, record.Pos - chunk.WorldPos().Pos,
                                                                 KitloCore::TerrainSpawnType::None, POLICY, rules);
  // While the season is still unknown, a refused seasonal creature may yet be allowed. It is kept,
  // and OnTick tries again once the season is known.
  if (result == SpawnAllowanceResult::EventMobNotAllowed && IsSeasonAwaited()) {
    _areSeasonalWaiting = true;
    return false;
  }
  if (result == SpawnAllowanceResult::PeacefulOnlyChecksFailed || result == SpawnAllowanceResult::EventMobNotAllowed)
    return true;  // the saved creature is removed for good
  return _spawns.Spawn(chunk, std::move(record), POLICY, rules);
}

// Empties a column that is being unloaded. Unlike DisposeEntity it tells peers nothing and does
// not mark the column as changed, since these entities leave the memory and not the world.
void EntityLifeCycleSystem::DisposeEntities(Chunk& chunk) {
  for (Entity* entity : std::exchange(chunk.Entities, {})) {
    // Players and spectators are taken off this column's list but go on living.
    if (entity->Id() == EntityId::Player || IsSpectator(entity->Id())) continue;
    const auto* mortal = dynamic_cast<const DamageableEntity*>(entity);
    // A living creature that is saved with its owner is not in the column's record, so its data is
    // handed on here, before the entity is taken apart.
    if (!(mortal && mortal->IsDead()) && IsSavedWithOwner(*entity)) FollowingPetLeft.Raise(entity->GetEntityData());
    _model.RemoveEntity(*entity);
    entity->SetChunk(nullptr);  // this Chunk is used again for another column
    QueueForDispose(*entity);
  }
}

// Entities that had to wait come into the world now.
void EntityLifeCycleSystem::LoadWaiting() {
  for (Chunk* chunk : _container.World()->GetAllChunks()) LoadWaitingEntities(*chunk);
}

// --- Frames and ticks

template <class F>
void EntityLifeCycleSystem::Guard(const Entity& entity, F&& call) {
  // The id is read before the call, because the call may leave the entity in another state.
  const EntityId id = entity.Id();
  try {
    call();
  } catch (...) {
    // Logged once for each kind. An entity that fails in every frame would otherwise flood the
    // log, and the others go on either way.
    if (_reported.insert(id).second) Core::DebugQel::LogCaught("An entity of the kind " + KitloCore::ToString(id));
  }
}

template <class T, class F>
void EntityLifeCycleSystem::ForEach(const std::vector<T*>& entities, F&& call) {
  // The index and the fresh size hold when the vector is reallocated, where an iterator would not.
  // Entities added during the pass get their call in the same pass.
  for (size_t i = 0; i < entities.size(); ++i) {  // calls may add and remove entities
    T& entity = *entities[i];
    Guard(entity, [&] { call(entity); });
  }
}

bool EntityLifeCycleSystem::IsHost() const { return RulesOf(_container).AnnouncesCreatures; }

bool EntityLifeCycleSystem::IsDriven(const Entity& entity) const {
  if (IsSpectator(entity.Id()) && !IsHost()) return false;
  // Entities in a column without light stand still until it has some; those without a column are
  // driven.
  return !entity.Chunk() || entity.Chunk()->State().IsHasLight();
}

// Whether an entity can miss its frame updates because nobody would notice. Anything that is seen,
// steered from outside or led as a dummy is not idle.
bool EntityLifeCycleSystem::IsIdle(const Entity& entity) const {
  if (entity.IsVisible() || entity.IsAlwaysVisible() || entity.IsDummy || Engine::SquaredLength(entity.Input) >= 1e-10f)
    return false;
  constexpr float SEEN_BY_FRIENDS = 32;  // blocks
  // A host has to look through the eyes of the others as well: what is hidden from it may be in
  // plain sight of another player within 32 blocks.
  if (IsHost() &&
      _container.Network()->PlayerManager().IsAnyWithin(entity.Dimension(), entity.VoxelPosition(), SEEN_BY_FRIENDS))
    return false;
  const MovementController* movement = entity.MovementController();
  // Fish rest in any state. Others rest when they stand or soar and are not in danger, so one that
  // is falling, for example, goes on until it lands.
  return IsFish(entity.Id()) || (movement && !entity.IsInDanger() &&
                                 (movement->State() == StateKind::OnGround || movement->State() == StateKind::Soar));
}

void EntityLifeCycleSystem::OnUpdate() {
  if (!_model.IsRunning) return;
  const bool isDriven = !RulesOf(_container).DecidesForCreatures;
  ForEach(_model.Entities(), [&](Entity& entity) {
    // Such a return leaves the lambda and so skips this entity alone.
    if (!IsDriven(entity) || IsIdle(entity)) return;
    if (isDriven && HasOwnMind(entity)) return EntityDummyBehaviour(entity).DummyUpdate();
    auto* creature = dynamic_cast<LivingCreature*>(&entity);
    // The dead are no longer updated, except for those that can soar and are not fish.
    if (creature && creature->IsDead() && (!creature->CanSoar() || IsFish(entity.Id()))) return;
    entity.OnUpdate();
    // Living creatures are left out here: just things such as rockets have their moves sent from
    // this loop.
    if (!creature && IsHost()) SendPosition(entity);
  });
}

void EntityLifeCycleSystem::SendPosition(Entity& entity) {
  const Engine::Vec3 step = glm::abs(entity.Position() - entity.NetTrPosition);
  // Measured from the last place that was sent, not from the last frame, so slow moves add up. At
  // 0.04 blocks a frame the first two are held back and the third, at 0.12, is sent.
  if (std::max({step.x, step.y, step.z}) < SENT_STEP && std::abs(entity.Yaw() - entity.NetRotY) <= SENT_TURN) return;
  entity.NetTrPosition = entity.Position();
  entity.NetRotY = entity.Yaw();
  EntityPositionSent.Raise(entity);
}

void EntityLifeCycleSystem::OnTick(int64_t tick) {
  if (!_model.IsRunning) return;
  const bool isDriven = !RulesOf(_container).DecidesForCreatures;
  ForEach(_model.Entities(), [&](Entity& entity) {
    if (!IsDriven(entity) || entity.CheckSkipTick()) return;
    // Refreshed before the entity's own tick. IsIdle reads the result in the frames that follow.
    entity.CheckVisibility();
    // A replica with a mind of its own gets no tick, else it would act against what the deciding
    // game tells it.
    if (!isDriven || !HasOwnMind(entity)) entity.OnTick(tick);
  });
  if (_areSeasonalWaiting && !IsSeasonAwaited()) {
    _areSeasonalWaiting = false;
    LoadWaiting();
  }
  PopulateWorld(tick);
}

bool EntityLifeCycleSystem::IsSeasonAwaited() const {
  return _container.SeasonEvents() && _container.SeasonEvents()->IsAwaited();
}

// The service may name the season at any time.
void EntityLifeCycleSystem::FollowSeason() {
  using enum KitloCore::SeasonEventType;
  // Switches creatures of the current season on but none off, so calling it again does no harm.
  // Without a season service nothing changes.
  const KitloCore::SeasonEventType season =
      _container.SeasonEvents() ? _container.SeasonEvents()->SeasonEventType() : None;
  if (season == HalloweenMobsAndItemGathering) SetEventMobAvailability(MobEventRequirement::Halloween, true);
  if (season == ChristmasBellsItemGathering || season == ChristmasGiftBoxGathering || season == ChristmasMobsGathering)
    SetEventMobAvailability(MobEventRequirement::Christmas, true);
}

void EntityLifeCycleSystem::PopulateWorld(int64_t tick) {
  // Passes that are under way are dropped, so that they do not go on with old columns when
  // spawning is allowed again.
  if (!_model.IsRunning || !_model.IsPopulateWorldEnabled || !RulesOf(_container).DecidesForCreatures)
    return _passes.clear();
  FollowSeason();
  const std::vector<Chunk2i>* columns = nullptr;  // the same for all that are due now
  for (const auto& [category, pause] : _model.Rules().CategoriesSpawnTimeouts) {
    // A category that is seen for the first time starts at 0.
    int64_t& last = _lastCategoryPopulateTime[category];
    // The absolute value matters when the tick jumps back, as with another world: a stored tick
    // far ahead would otherwise block the category for a long time.
    if (float(std::abs(tick - last)) < pause) continue;
    // Set even when the pass below is not started, so a category that is still busy waits a whole
    // pause before it is asked again.
    last = tick;
    if (std::ranges::find(_passes, category, &Pass::Category) != _passes.end()) continue;  // its last pass is not done
    if (!columns) columns = &_packs.FindChunkPositionsToSpawnPack();
    // Stored in reverse because columns are taken from the back, which is cheap: A, B, C is kept
    // as C, B, A and handled as A, B, C. Empty passes are not stored, so back() below has
    // something to return.
    if (!columns->empty()) _passes.push_back({category, {columns->rbegin(), columns->rend()}});
  }
  // Spreads the work over ticks. A pass of 20 columns takes 8, 8 and 4, and the 4 that are left in
  // the third tick go to the next pass.
  for (int left = COLUMNS_A_TICK; left > 0 && !_passes.empty(); --left) {
    Pass& pass = _passes.front();
    const Chunk2i column = pass.Columns.back();
    pass.Columns.pop_back();
    _packs.SpawnPackForCategory(column, pass.Category);
    if (pass.Columns.empty()) _passes.erase(_passes.begin());
  }
}

// --- Events that all entities must hear of

void EntityLifeCycleSystem::OnDayStarted() {
  if (!_model.IsRunning) return;
  ForEach(_model.DamageableEntities(), [](DamageableEntity& entity) { entity.OnDayHasStarted(); });
}

void EntityLifeCycleSystem::OnNightStarted() {
  if (!_model.IsRunning) return;
  ForEach(_model.DamageableEntities(), [](DamageableEntity& entity) { entity.OnNightHasStarted(); });
}

void EntityLifeCycleSystem::OnDifficultyChanged(LevelDifficulty difficulty) {
  if (!_model.IsRunning) return;
  // All are told of the new difficulty first, and then those that may not stay are removed.
  ForEach(_model.DamageableEntities(), [&](DamageableEntity& entity) { entity.OnDifficultyChanged(int(difficulty)); });
  if (difficulty != LevelDifficulty::Peaceful) return;
  // A copy, because DisposeEntity shortens the real list. What may stay is read from the
  // configured rules; a kind without rules stays.
  for (Entity* entity : std::vector(_model.Entities())) {
    const EntityModel* model = _model.Find(entity->Id());
    if (model && !model->IsAllowedInPeacefulDifficulty) DisposeEntity(entity->Chunk(), *entity);
  }
}

void EntityLifeCycleSystem::OnPlayerAdded(INetworkPlayer& player) {
  _subscriptions.Add<&EntityLifeCycleSystem::OnPlayerWorldPosChange>(player.OnPlayerWorldPosChange, this);
}

void EntityLifeCycleSystem::OnPlayerWorldPosChange(INetworkPlayer& player, Vector3i from, Vector3i to) {
  if (!_model.IsRunning) return;
  ForEach(_model.LivingCreatures(),
          [&](LivingCreature& creature) { creature.OnPlayerWorldPosChange(player, from, to); });
}

// Tells the creatures that may care about the move of another one: they look a few blocks far, so the columns around
// hold them all.
void EntityLifeCycleSystem::UpdateEntityPosition(Vector3i position, LivingCreature& creature) {
  constexpr Vector3i FARTHEST(32, 0, 32);
  // The buffer is borrowed to save an allocation on each move. A nested call finds an empty vector
  // in its place and cannot disturb this one.
  std::vector<std::pair<int64_t, LivingCreature*>> near = std::exchange(_near, {});  // a handler may call this again
  near.clear();
  ForColumns(*_container.World(), creature.Dimension(), position - FARTHEST, position + FARTHEST, [&](Chunk& column) {
    for (Entity* entity : column.Entities) {
      if (entity == &creature || !entity->HasInfo()) continue;
      // The distance is tested first, since most are too far away; the settings of things are of the same type.
      const auto& info = static_cast<const CreatureInfo&>(entity->Info());
      // The farthest of three distances. With 16 for chasing and 8 for following the reach is 16:
      // an offset of (12, 0, 10) gives 244 and is within 256, while (16, 0, 1) gives 257 and is
      // not.
      const float reach = float(std::max({info.MaxChaseDistance, info.MaxFollowDistance, ALERT_DISTANCE}));
      if (Vector3i::SqrDistance(entity->WorldPos(), position) > reach * reach) continue;
      auto* other = dynamic_cast<LivingCreature*>(entity);
      // An order of 0 means that the creature is no longer listed among the living, so it hears
      // nothing.
      if (const int64_t order = other ? _model.OrderOf(*other) : 0; order > 0) near.emplace_back(order, other);
    }
  });
  // Columns are walked by place, so sorting brings the creatures into their order of coming.
  // Numbers are unique, and the pointers never decide.
  std::ranges::sort(near);
  for (const auto& [order, other] : near)
    if (_model.OrderOf(*other) == order)  // skips creatures that were removed meanwhile
      Guard(*other, [&] { other->OnEntityPositionUpdated(position, creature); });
  _near = std::move(near);
}

// --- Questions

std::vector<Entity*> EntityLifeCycleSystem::GetChunkEntities(const Chunk& chunk) const {
  std::vector<Entity*> found;
  // Entities without a view are passed over, and through GetNearbyEntities they are out of reach
  // of a rocket's blast too.
  for (Entity* entity : chunk.Entities)
    if (entity->View() && entity->Id() != EntityId::Player && !IsSpectator(entity->Id())) found.push_back(entity);
  return found;
}

// Gathers from the column of the place and the eight around it, skipping those that are not
// loaded. This covers at least 16 blocks to each side; callers that need a circle have to test the
// distance themselves.
std::vector<Entity*> EntityLifeCycleSystem::GetNearbyEntities(DimensionType dimension, Vector3i p) const {
  std::vector<Entity*> found;
  for (int x = -16; x <= 16; x += 16)
    for (int z = -16; z <= 16; z += 16)
      if (const Chunk* chunk = _container.World()->GetChunk(dimension, p + Vector3i(x, z)))
        std::ranges::copy(GetChunkEntities(*chunk), std::back_inserter(found));
  return found;
}

bool EntityLifeCycleSystem::IsEntityAllowed(EntityId id) const {
  const EntityModel* model = _model.Find(id);
  return model && model->IsAllowed;
}

bool EntityLifeCycleSystem::IsEntityCanStand(EntityId id, const Chunk& chunk, Vector3i localPosition) const {
  return _validation.IsEntityCanStand(id, chunk, localPosition, false);
}
bool EntityLifeCycleSystem::IsEntityCanFit(EntityId id, const Chunk& chunk, Vector3i localPosition) const {
  return _validation.IsEntityCanFit(id, chunk, localPosition, false);
}

EntityId EntityLifeCycleSystem::GetRandomEntityForMonsterSpawner(DimensionType dimension) const {
  std::vector<EntityId> kinds;
  for (const auto& [id, model] : _model.EntityModels())
    if (model.IsAllowedForSpawner && model.Dimension == dimension) kinds.push_back(id);
  // Each fitting kind has the same chance, whatever its spawn weight. NotSet is returned when none
  // fits.
  return kinds.empty() ? EntityId::NotSet : kinds[size_t(Core::RandomManager::Next(int(kinds.size())))];
}

std::set<EntityId> EntityLifeCycleSystem::GetAggressiveNightEntitiesIds() const {
  std::set<EntityId> kinds;
  for (const auto& [id, model] : _model.EntityModels())
    if (model.IsAggressiveAtNight) kinds.insert(id);
  return kinds;
}

// FollowSeason runs again with each populating tick, so switching off the creatures of a season
// that is still on does not last.
void EntityLifeCycleSystem::SetEventMobAvailability(MobEventRequirement event, bool isAvailable) {
  if (isAvailable)
    _model.AvailableEventMobs.insert(event);
  else
    _model.AvailableEventMobs.erase(event);
}

// Fish and flying creatures leave a world that is shared. Their records wait in their columns until it no longer is.
void EntityLifeCycleSystem::Peer2PeerDispose() {
  // A copy, since DisposeEntity changes the real list.
  for (Entity* entity : std::vector(_model.Entities())) {
    if (!IsFish(entity->Id()) && !IsFlying(entity->Id())) continue;
    const auto* mortal = dynamic_cast<const DamageableEntity*>(entity);
    Chunk* chunk = entity->Chunk();
    // Those that are not to be saved leave without a record and do not come back.
    if (chunk && !(mortal && !mortal->IsSaved())) {
      // Taken before DisposeEntity, while the entity still has its state. The place is put inside
      // the column that will hold the record.
      EntityData record = entity->GetEntityData();
      PutInside(*chunk, record.Pos);
      AddWaitingEntities(*chunk, {record});
    }
    DisposeEntity(chunk, *entity);
  }
}

void EntityLifeCycleSystem::OnRulesChanged() {
  // The waiting records are tried again as soon as the rules let fish and birds come.
  if (RulesOf(_container).FishAndBirdsCome) LoadWaiting();
}

}  // namespace Qel::Quarvo
