/*
 * Keeps entities of a shared world in step by turning life-cycle signals into network events and
 * incoming events into changes of the local world. Begin subscribes the Send methods to the
 * signals, while the constructor registers the OnEvent overloads, so events can arrive before the
 * world is entered and are checked for that. A placed entity goes from a guest to the host, which
 * answers with a spawn of its own or a refusal. Places and goals that reach a guest before their
 * entity wait in _awaited until OnEntityInited takes them. Every 20 ticks OnTick lets the host
 * tell changed columns and places, and lets a guest correct its replicas.
 */
#include "network/sync/EntityCallbacks.h"

#include <algorithm>
#include <cmath>

#include "blocks/DropSet.h"
#include "engine/frame/Time.h"
#include "entities/LivingCreature.h"
#include "entities/ai/ICreatureController.h"
#include "entities/drops/DropableItem.h"
#include "entities/drops/ItemHelper.h"
#include "entities/explosions/PrimedTNT.h"
#include "entities/explosions/Rocket.h"
#include "entities/lifecycle/EntitySpawnProvider.h"
#include "entities/projectiles/ProjectileHelper.h"
#include "entities/vehicles/ArmorStand.h"
#include "entities/views/EntityGo.h"
#include "helpers/game/PlayerCodes.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "items/ItemSet.h"
#include "kitlo/records/NetRecords.h"
#include "network/session/GlobalCallbacks.h"
#include "network/session/Peer2PeerManager.h"
#include "persistence/columns/ColumnRecords.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/ISoundManager.h"
#include "shell/records/EntityData.h"
#include "world/Chunk.h"
#include "world/IWorld.h"
#include "world/WorldBounds.h"
#include "world/records/DataMapper.h"

namespace Qel::Quarvo {

constexpr float STEP = 0.1f;  // blocks that a creature goes until guests are told of its place
// Also the distance at which a replica is put in place at once instead of being left to walk.
constexpr float FAR = 8;      // blocks: nobody walks so far in a second

// Callers get a stack of one. Checking HasItem first keeps ids from the network away from
// GetItemClone unless the item set has them.
static ItemPtr KnownItem(ItemId id, int variant, int potionLvl = 0) {  // null for unknown items, which a guest may name
  return ItemSet::HasItem(id, variant, potionLvl) ? ItemSet::GetItemClone(id, variant, 1, potionLvl) : nullptr;
}

EntityCallbacks::EntityCallbacks(Peer2PeerManager& manager) : _manager(manager) {
  manager.Network()
      .RegisterEventListeners<SpawnEntityEvent, DisposeEntityEvent, UpdatePositionEvent, MoveCreatureEvent,
                              HitEntityEvent, ShootEvent, DeathEntityEvent>(this);
}

// Guests also listen to EntityInited. Entities that exist already have had that signal, so they
// are passed to OnEntityInited by hand, or hits on them would not be sent.
void EntityCallbacks::Begin() {
  IEntityLifeCycleSystem& life = *_manager.Container().EntityLifeCycleSystem();
  _subscriptions.Add<&EntityCallbacks::SendSpawnEntity>(life.EntitySpawnSent, this);
  _subscriptions.Add<&EntityCallbacks::SendDisposeEntity>(life.EntityDisposeSent, this);
  _subscriptions.Add<&EntityCallbacks::SendUpdateEntityPosition>(life.EntityPositionSent, this);
  _subscriptions.Add<&EntityCallbacks::SendMoveCreature>(life.CreatureMoveSent, this);
  _subscriptions.Add<&EntityCallbacks::SendDeathEntity>(life.CreatureDeathSent, this);
  _subscriptions.Add<&EntityCallbacks::SendHit>(life.EntityHitSent, this);
  _subscriptions.Add<&EntityCallbacks::SendHitPlayer>(life.PlayerHitSent, this);
  _subscriptions.Add<&EntityCallbacks::OnTick>(_manager.Container().VantorEvents()->OnTick, this);
  // Without a local player at this moment the shots of this device are not sent, because the
  // subscription is not tried again here.
  if (IPlayerController* player = _manager.LocalPlayer())
    _subscriptions.Add<&EntityCallbacks::SendShoot>(player->Shooted, this);
  if (_manager.IsHost()) return;
  _subscriptions.Add<&EntityCallbacks::OnEntityInited>(life.EntityInited, this);
  for (Entity* entity : life.GetEntities()) OnEntityInited(*entity);
}

// Returns null before the game is injected, too, so event handlers can run early and treat the
// entity as not yet there.
Entity* EntityCallbacks::Find(const Guid& guid) const {
  const IServiceLocator& container = _manager.Container();
  return container.GameInjected() ? container.EntityLifeCycleSystem()->GetEntity(guid) : nullptr;
}

// Is false on the host itself, so handlers that begin with this test do nothing there.
bool EntityCallbacks::IsFromHost(const LumvexMessageEvent& evnt) const {
  return !_manager.IsHost() && evnt.RaisedBy == _manager.Network().HostId();
}

// --- Sending events

void EntityCallbacks::SendSpawnEntity(Entity& entity) {
  // Entities without a column or outside the Upper dimension are not shared. The receiving side
  // applies the same rule to the dimension.
  if (!entity.Chunk() || entity.Dimension() != DimensionType::Upper) return;
  const Chunk2i column = entity.Chunk()->WorldPos();
  CreateSpawnEntityEvent(column, entity.GetEntityData(), !_manager.IsHost()).Send(_manager.Network());
  if (!_manager.IsHost()) {
    // The entry means that the host has not answered yet. A spawn event from the host removes it,
    // and a dispose event that still finds it is a refusal. The block is kept so that GiveBack can
    // put TNT back there.
    _asked[entity.Guid()] = entity.VoxelPosition();
    return;
  }
  // FollowIntoColumns compares with this entry, so an entity that was just announced is not sent
  // again until it changes its column.
  _columns[entity.Guid()] = column;
  if (dynamic_cast<const LivingCreature*>(&entity)) SendUpdateEntityPosition(entity);  // before its first step
}

// Runs on the host for one guest. Each event gets that guest as its Receiver, whatever target it
// was created with. The spawn of a pet goes first, then its place, then its goal.
void EntityCallbacks::SendEntities(const Chunk2i& column, int64_t guest) {
  const Chunk* chunk = _manager.Container().World()->GetChunk(column);
  const IPlayerController* host = _manager.LocalPlayer();
  if (!chunk || !host) return;
  const auto send = [&](auto evnt) {
    evnt.Receiver = guest;
    evnt.Send(_manager.Network());
  };
  for (Entity* entity : chunk->Entities) {
    const auto* creature = dynamic_cast<const LivingCreature*>(entity);
    // Players are left out, and so are dead creatures, which would otherwise get a place and a
    // goal on the guest.
    if (entity->Id() == EntityId::Player || (creature && creature->IsDead())) continue;
    if (creature && creature->NeedSaveWithPlayer(host->PlayerOfflineId()))
      send(CreateSpawnEntityEvent(column, creature->GetEntityData(), false));
    auto place = UpdatePositionEvent::Create(GlobalTargets::AllClients);
    place.Guid = entity->Guid();
    place.Position = DataMapper::Convert(entity->Position());
    place.Rotation = entity->Yaw();
    send(place);
    if (!creature) continue;
    auto goal = MoveCreatureEvent::Create(GlobalTargets::AllClients);  // the same that the others know
    goal.Guid = entity->Guid();
    goal.Position = DataMapper::Convert(entity->NetTrPosition);
    goal.NeedRun = creature->IsRunning();
    send(goal);
  }
}

// A guest's request goes to the host alone, and the host's announcement to all clients.
// IsClientSpawn tells the two apart on arrival: the host drops events without it.
SpawnEntityEvent EntityCallbacks::CreateSpawnEntityEvent(const Chunk2i& column, const EntityData& data,
                                                         bool isClientSpawn) {
  auto evnt = SpawnEntityEvent::Create(isClientSpawn ? GlobalTargets::OnlyServer : GlobalTargets::AllClients);
  evnt.IsClientSpawn = isClientSpawn;
  evnt.ChunkX = column.Pos.x;
  evnt.ChunkZ = column.Pos.z;
  evnt.Dimension = column.Dimension;
  evnt.Id = data.Id;
  evnt.Position = data.Pos;
  evnt.Rotation = data.Rotation;
  evnt.Health = data.HealF;
  evnt.Guid = data.Guid;
  evnt.PrefabVariant = data.PrefabVariant;
  evnt.AgeLove = data.AgeLove;
  // Only the first vector travels. Place puts it back as a list of one, so a receiver has one
  // vector even if the sender had none.
  if (!data.VectorsData.empty()) evnt.Vector0 = DataMapper::Convert(data.VectorsData.front());
  evnt.AdditionalData = data.AdditionalData;
  return evnt;
}

void EntityCallbacks::SendDisposeEntity(Entity& entity) {
  auto evnt = DisposeEntityEvent::Create(GlobalTargets::AllClients);
  evnt.Guid = entity.Guid();
  evnt.IsNeedRemoving = true;
  evnt.Send(_manager.Network());
  // The host forgets the entity here, which also frees its place in the count that
  // MOST_WITH_GUESTS limits.
  _columns.erase(entity.Guid());
  _ofGuests.erase(entity.Guid());
}

// Sends an event to the guests near a place. There are hundreds in a second, and guests further away get the entity
// with its column.
void EntityCallbacks::SendNear(LumvexMessageEvent& evnt, Engine::Vec3 place) {
  constexpr float FARTHEST = 20 * 16;  // blocks: more than a guest ever has loaded around him
  std::vector<int64_t> near;
  size_t guests = 0;
  for (const auto& proxy : _manager.GetPlayers()) {
    if (proxy->IsWorldOwner) continue;
    ++guests;
    // A guest whose proxy is not attached has no usable position to measure from, so he is counted
    // as near and gets the event rather than missing it.
    if (!proxy->IsAttached || Engine::Distance(proxy->Entity.GetPosition(), place) <= FARTHEST)
      near.push_back(CodePlayerId(proxy->PlayerId).value_or(0));
  }
  if (near.empty()) return;
  // If nobody is too far away, one send to the event's own target replaces one send for each
  // guest. With three guests, all near, that is one call; with one of them 400 blocks away it is
  // two, each with a Receiver.
  if (near.size() == guests) return evnt.Send(_manager.Network());
  for (const int64_t guest : near) {
    evnt.Receiver = guest;
    evnt.Send(_manager.Network());
  }
}

void EntityCallbacks::SendUpdateEntityPosition(Entity& entity) {
  auto evnt = UpdatePositionEvent::Create(GlobalTargets::AllClients);
  evnt.Guid = entity.Guid();
  evnt.Position = DataMapper::Convert(entity.Position());
  evnt.Rotation = entity.Yaw();
  SendNear(evnt, entity.Position());
}

void EntityCallbacks::SendMoveCreature(LivingCreature& creature, Engine::Vec3 target, bool needRun) {
  auto evnt = MoveCreatureEvent::Create(GlobalTargets::AllClients);
  evnt.Guid = creature.Guid();
  evnt.Position = DataMapper::Convert(target);
  evnt.NeedRun = needRun;
  // Nearness is measured from the goal and not from where the creature stands.
  SendNear(evnt, target);
}

void EntityCallbacks::SendDeathEntity(LivingCreature& creature) {
  auto evnt = DeathEntityEvent::Create(GlobalTargets::AllClients);
  evnt.Guid = creature.Guid();
  evnt.Send(_manager.Network());
}

// The host announces a hit so that guests let the replica blink. A guest asks the host to carry
// the hit out; other guests who get that event drop it, because it does not come from the host.
void EntityCallbacks::SendHit(DamageableEntity& entity, const KitloCore::NetHitData& hit) {
  const bool isHost = _manager.IsHost();
  auto evnt = HitEntityEvent::Create(isHost ? GlobalTargets::AllClients : GlobalTargets::Others);
  evnt.Guid = entity.Guid();
  evnt.Damage = hit.Damage;
  evnt.Dir = hit.Dir;
  evnt.DamageType = hit.DamageType;
  evnt.PlayerId = _manager.UserId();
  evnt.ItemId = hit.ItemId;
  evnt.DecorId = hit.DecorId;
  evnt.PotionLvl = hit.PotionLvl;
  isHost ? SendNear(evnt, entity.Position()) : evnt.Send(_manager.Network());
}

// The hit goes through the proxy of the player who was struck. Without a proxy for that id nothing
// is sent.
void EntityCallbacks::SendHitPlayer(INetworkPlayer& player, float damage, Engine::Vec3 direction, DamageType type) {
  if (NetworkPlayerProxy* proxy = _manager.GetPlayer(player.PlayerId())) proxy->Entity.SendHit(damage, direction, type);
}

void EntityCallbacks::SendShoot(const std::shared_ptr<Item>& item, Engine::Vec3 place, Engine::Vec3 angle,
                                Engine::Vec3 direction, float speed) {
  if (!item) return;
  auto evnt = ShootEvent::Create(GlobalTargets::Others);
  evnt.ItemId = item->ItemId;
  evnt.Speed = speed;
  evnt.ShootPosition = DataMapper::Convert(place);
  evnt.Angle = DataMapper::Convert(angle);
  evnt.ShootDirection = DataMapper::Convert(direction);
  evnt.Send(_manager.Network());
}

void EntityCallbacks::OnTick(int64_t tick) {
  constexpr int PERIOD = 20;
  if (tick % PERIOD != 0) return;
  if (_manager.IsHost()) {
    FollowIntoColumns();
    // The fine step is used in every second round and the coarse one between. At tick 40 a
    // creature that has moved 0.1 blocks is told, at tick 60 only one that is new or has jumped 8
    // blocks.
    return TellPlaces(tick % (2 * PERIOD) == 0 ? STEP : FAR);
  }
  RemoveReturned();
  CarryStragglers();
}

// Sends each entity again that has moved into another column, because a guest may not have had the old one. Guests who
// know the entity ignore this.
void EntityCallbacks::FollowIntoColumns() {
  std::unordered_map<Guid, Chunk2i> present;  // entities without a column are forgotten
  // The loop runs over a copy of the list, so it stays valid if the list changes while entities
  // are sent.
  for (Entity* entity : std::vector(_manager.Container().EntityLifeCycleSystem()->GetEntities())) {
    if (!entity->Chunk() || entity->Id() == EntityId::Player) continue;
    const Chunk2i column = entity->Chunk()->WorldPos();
    present[entity->Guid()] = column;
    const auto last = _columns.find(entity->Guid());
    // An entity that has no entry yet is only noted. It is sent when a later round finds it in
    // another column, for example noted in (3, 0) and then found in (4, 0).
    if (last != _columns.end() && !(last->second == column)) SendSpawnEntity(*entity);
  }
  _columns = std::move(present);
}

// Disposes of entities that are listed in _gone but exist again, because a column that was
// recorded before their removal brought them back. The search comes before the clean-up, so an
// entry gets a last check in the round in which it expires.
void EntityCallbacks::RemoveReturned() {
  const double now = Engine::Time::Real();
  for (const auto& [guid, time] : _gone)
    if (Entity* entity = Find(guid))
      _manager.Container().EntityLifeCycleSystem()->DisposeEntity(entity->Chunk(), *entity);
  std::erase_if(_gone, [now](const auto& entry) { return now - entry.second > GONE; });
}

// Guests hear at once where a creature wants to go. Whether it gets there, a fence decides, or another creature. So
// they are told where those are that have come `step` blocks away from the last such place.
void EntityCallbacks::TellPlaces(float step) {
  // The map is built anew in each round, so creatures that have died or left the list drop out of
  // it without further care.
  std::unordered_map<Guid, Engine::Vec3> told;
  for (LivingCreature* creature : _manager.Container().EntityLifeCycleSystem()->GetLivingCreatureEntities()) {
    if (creature->Id() == EntityId::Player || creature->IsDead()) continue;
    const Engine::Vec3 place = creature->Position();
    const auto last = _told.find(creature->Guid());
    const bool hasMoved = last == _told.end() || Engine::Distance(last->second, place) >= step;
    // The old place is kept while the creature is within the step, so slow drift adds up. Moving
    // 0.06 blocks in each fine round, it is not told after the first (0.06) but after the second
    // (0.12).
    told[creature->Guid()] = hasMoved ? place : last->second;
    if (hasMoved) {
      // Comparing step with STEP exactly works because OnTick passes that same constant. In a
      // coarse round a creature may have walked several blocks and still count as not moved, so
      // its goal must not be replaced then.
      SendUpdateEntityPosition(*creature);
    } else if (step == STEP && Engine::Distance(creature->NetTrPosition, place) >= STEP) {
      creature->NetTrPosition = place;  // it is held up, or rests in mid-step because no player is near
      SendMoveCreature(*creature, place, false);
    }
  }
  _told = std::move(told);
}

// Moves replicas that are stuck to where their originals are, and not to their goal, which may lie behind a fence.
// Earlier versions of a host tell places only with their columns.
void EntityCallbacks::CarryStragglers() {
  // Judges each living replica once in a round by how far it is from its goal and how far it has
  // come since the last round. Entries of replicas that are gone or dead are dropped, because only
  // those in present survive.
  constexpr float ARRIVED = 0.4f, HEADWAY = 0.2f;  // blocks; blocks in a second
  constexpr float FARTHEST_GOAL = 40;              // blocks: a place that is further from it is out of date
  constexpr int PATIENCE = 2;                      // s
  std::unordered_map<Guid, Replica> present;
  for (LivingCreature* creature : _manager.Container().EntityLifeCycleSystem()->GetLivingCreatureEntities()) {
    if (!creature->IsDummy || creature->IsDead()) continue;
    Replica& replica = present[creature->Guid()] = _replicas[creature->Guid()];
    const Engine::Vec3 goal = creature->NetTrPosition;
    const float left = Engine::Distance(creature->Position(), goal);
    const bool isStuck = left > ARRIVED && Engine::Distance(creature->Position(), replica.Last) < HEADWAY;
    // The told place is used only if it fits the goal. If a creature was told at 0 and its goal is
    // now 60 blocks away, that place is too old, and the goal itself has to serve.
    const bool isKnown = replica.Place && Engine::Distance(*replica.Place, goal) < FARTHEST_GOAL;
    replica.Seconds = isStuck ? replica.Seconds + 1 : 0;
    // A replica 5 blocks from its goal that moves 0.1 blocks in each of two rounds reaches Seconds
    // 2 and is carried. With no usable place, one that is more than 8 blocks away is carried at
    // once.
    if (replica.Seconds >= PATIENCE || (!isKnown && left > FAR)) {
      creature->SetPosition(isKnown ? *replica.Place : goal);
      replica.Seconds = 0;
    }
    // Taken after a possible carry, so that the next round measures headway from the new position.
    replica.Last = creature->Position();
  }
  _replicas = std::move(present);
}

// The original is there, and moves. Its replica may walk along the wrong side of a fence, and so never be stuck.
void EntityCallbacks::OnTold(LivingCreature& creature, Engine::Vec3 place) {
  constexpr float ASIDE = 1.5f;  // blocks
  Replica& replica = _replicas[creature.Guid()];
  replica.Place = place;
  const float off = Engine::Distance(creature.Position(), place);
  const bool wasAside = std::exchange(replica.IsAside, off > ASIDE);
  if (off > FAR || (off > ASIDE && wasAside)) creature.SetPosition(place);
}

EntityCallbacks::Awaited& EntityCallbacks::Await(const Guid& guid) {
  constexpr size_t MOST = 10'000;
  // Bounds the memory for entities whose column never comes. Clearing loses exact places and
  // goals, so those entities start from their records until the host tells them again.
  if (_awaited.size() >= MOST) _awaited.clear();
  return _awaited[guid];
}

// The record of an entity only holds its block, and the original may never move again.
void EntityCallbacks::OnEntityInited(Entity& entity) {
  ListenToHits(entity);
  // Extracting also removes the entry, so a later entity with this Guid does not start from an old
  // place.
  const auto found = _awaited.extract(entity.Guid());
  if (!found) return;
  const auto [place, goal] = found.mapped();
  // Await is called only to set one of the two at once, so if the goal is missing the place is
  // there.
  entity.NetTrPosition = goal ? *goal : *place;
  entity.NetPosition = ToV3i(entity.NetTrPosition);
  auto* creature = dynamic_cast<LivingCreature*>(&entity);
  if (!creature || !place) return;
  // The creature starts at the told place and walks to its goal from there. The place is also
  // noted as known, so CarryStragglers can use it before the host tells another.
  creature->SetTransform(*place);
  _replicas[entity.Guid()].Place = place;
}

void EntityCallbacks::ListenToHits(Entity& entity) {
  auto* mortal = dynamic_cast<DamageableEntity*>(&entity);
  if (!mortal) return;
  // There is one entry for each object, and assigning replaces the earlier subscription of a
  // reused one. SendHit reads the Guid when the hit happens, so it names the entity that the
  // object stands for by then.
  _struck[mortal] =
      mortal->Hited.Subscribe([this, mortal](const KitloCore::NetHitData& hit) { SendHit(*mortal, hit); });
}

// --- Receiving events

void EntityCallbacks::OnEvent(SpawnEntityEvent& evnt) {
  const bool isHost = _manager.IsHost();
  // The host takes only requests of guests, and a guest only what the host announces.
  if (isHost ? !evnt.IsClientSpawn : !IsFromHost(evnt)) return;
  if (!_manager.Container().GameInjected() || evnt.Dimension != DimensionType::Upper) return;
  _asked.erase(evnt.Guid);
  // A repeated spawn makes no second entity. On the host it is dropped before the budget is
  // touched; on a guest it can still bring details that the replica lacks.
  if (Entity* known = Find(evnt.Guid)) {
    if (!isHost) Complete(*known, evnt.AdditionalData.value_or(std::vector<int32_t>()));
    return;
  }
  if (isHost && !_spawns.Spend(evnt.RaisedBy, 1))
    return Refuse(evnt, SpawnAllowanceResult::Peer2PeerCountLimitsChecksFailed);
  // The host has announced the entity again, so its earlier removal no longer counts. Otherwise
  // Place would reject it and RemoveReturned would dispose of it.
  _gone.erase(evnt.Guid);
  const Chunk2i column(evnt.ChunkX, evnt.ChunkZ, evnt.Dimension);
  // The event is captured by value, because the column may be loaded long after this handler has
  // returned.
  const bool isComing = _manager.Rpc()->Chunk.WhenLoaded(column, [this, evnt] { Place(evnt); });
  // A guest gets the entity with its column.
  if (!isComing && isHost) Refuse(evnt, SpawnAllowanceResult::Peer2PeerChecksFailed);
}

// The host tells what an armour stand wears now, and what he has drawn for a creature that this guest has set free: the
// coat of a horse, the size of a slime.
void EntityCallbacks::Complete(Entity& replica, const std::vector<int32_t>& data) {
  if (auto* stand = dynamic_cast<ArmorStand*>(&replica)) return stand->Wear(data);
  // Data that a creature already has is not overwritten. If it was empty, the view is given the
  // entity again so that it shows what has arrived.
  if (!dynamic_cast<LivingCreature*>(&replica) || !replica.AdditionalData.empty()) return;
  replica.AdditionalData = data;
  if (EntityGo* view = replica.View()) view->SetEntity(&replica);
}

void EntityCallbacks::Place(const SpawnEntityEvent& evnt) {
  // Checked again because time may have passed since the event: the column may have brought the
  // entity itself, or the host may have removed it.
  if (Find(evnt.Guid) || _gone.contains(evnt.Guid)) return;
  const IServiceLocator& container = _manager.Container();
  // Relies on being called once the column is loaded, since the result of GetChunk is used without
  // a test.
  Chunk& chunk = *container.World()->GetChunk({evnt.ChunkX, evnt.ChunkZ, evnt.Dimension});
  EntityData data;
  data.Id = evnt.Id;
  data.Pos = evnt.Position;
  data.Rotation = evnt.Rotation;
  data.HealF = evnt.Health;
  data.Guid = evnt.Guid;
  data.PrefabVariant = evnt.PrefabVariant;
  data.AgeLove = evnt.AgeLove;
  data.VectorsData = {DataMapper::Convert(evnt.Vector0)};
  data.AdditionalData = evnt.AdditionalData.value_or(std::vector<int32_t>());
  IEntityLifeCycleSystem& life = *container.EntityLifeCycleSystem();
  const bool isInWorld = WorldBounds::Contain(evnt.Position);
  if (!_manager.IsHost()) {
    if (isInWorld && !life.Load(chunk, data)) AddWaitingEntities(chunk, {data});  // until their kind is loaded
    return;
  }
  if (!isInWorld) return Refuse(evnt, SpawnAllowanceResult::ChunkMissing);
  // The larger count decides, not the sum, because a loaded entity set out by a guest is in both.
  // With 200 loaded and 500 set out by guests, many of them in unloaded columns, the next is
  // refused.
  if (std::max(life.GetEntities().size(), _ofGuests.size()) >= MOST_WITH_GUESTS)
    return Refuse(evnt, SpawnAllowanceResult::Peer2PeerCountLimitsChecksFailed);
  const SpawnResult made = life.SpawnForGuest(chunk, data);
  if (!made) return Refuse(evnt, made.Allowance);
  // Only entities that were really made are counted. SendDisposeEntity takes them out again.
  _ofGuests.insert(evnt.Guid);
}

// Tells a guest that the entity which he has placed does not exist, so that he removes it.
void EntityCallbacks::Refuse(const SpawnEntityEvent& evnt, SpawnAllowanceResult why) {
  auto refusal = DisposeEntityEvent::Create(evnt.RaisedBy);
  refusal.Guid = evnt.Guid;
  refusal.Refusal = why;
  refusal.Send(_manager.Network());
}

// The host refuses what this guest has placed, for example a boat in a crowded world.
void EntityCallbacks::GiveBack(const Entity& refused, Vector3i place) {
  // Undoes what placing has cost: TNT returns as a block if its cell is still air, and in survival
  // other things return to the backpack. Creatures are not given back. The entity must still
  // exist, because its data is read here.
  IServiceLocator& container = _manager.Container();
  IPlayerController* player = _manager.LocalPlayer();
  if (refused.Id() == EntityId::PrimedTNT) {
    const BlockDataPosition cell = container.World()->GetBlockDataPosition(DimensionType::Upper, place);
    if (cell.Chunk && cell.BlockData().ItemId() == ItemId::Air)
      container.World()->Apply(BlockChangedDataItem(cell, BlockData(ItemId::TNT, 0)));
  } else if (player && container.GameData()->IsSurvival() && !dynamic_cast<const LivingCreature*>(&refused)) {
    DropSet::ItemList parts = DropSet().GetDrop(refused.Id(), nullptr, 0, false);
    // Only a placed rocket flies straight up. Those from a crossbow are spent: up to three fly for one item.
    if (const EntityData data = refused.GetEntityData();
        refused.Id() == EntityId::Rocket && data.VectorsData.front() == Engine::Vec3(0, 1, 0))
      parts = {ItemSet::GetItemClone(ItemId::Rocket, data.AdditionalData.front(), 1)};
    for (const ItemPtr& part : parts) Helper::TakeItemToBackpack(*player, part, container);
  }
}

void EntityCallbacks::OnEvent(DisposeEntityEvent& evnt) {
  if (!IsFromHost(evnt)) return;
  // Noted even if the entity is not here, since its column may still be on the way.
  _gone[evnt.Guid] = Engine::Time::Real();
  _awaited.erase(evnt.Guid);
  const auto asked = _asked.extract(evnt.Guid);
  Entity* entity = Find(evnt.Guid);
  if (!entity) return;
  if (asked) {
    // Earlier versions do not say why, and seldom have another reason.
    TellRefusal(evnt.Refusal.value_or(SpawnAllowanceResult::Peer2PeerCountLimitsChecksFailed), _manager.Container());
    GiveBack(*entity, asked.mapped());
  } else if (auto* explosive = dynamic_cast<PrimedTNTDummy*>(entity)) {
    explosive->PlayExplosion();
  } else if (auto* rocket = dynamic_cast<Rocket*>(entity)) {
    rocket->PlayExplosion();
  }
  // Comes last, because the steps before still use the entity.
  _manager.Container().EntityLifeCycleSystem()->DisposeEntity(entity->Chunk(), *entity);
}

// The replica dies, too, and is removed by itself.
void EntityCallbacks::OnEvent(DeathEntityEvent& evnt) {
  auto* creature = dynamic_cast<LivingCreature*>(IsFromHost(evnt) ? Find(evnt.Guid) : nullptr);
  // A second death event changes nothing, as the creature is dead by then.
  if (!creature || !creature->Controller() || creature->IsDead()) return;
  _gone[evnt.Guid] = Engine::Time::Real();
  creature->SetCurHealth(0);
  creature->Controller()->OnDead();
}

void EntityCallbacks::OnEvent(UpdatePositionEvent& evnt) {
  const Engine::Vec3 place = DataMapper::Convert(evnt.Position);
  // Tests the numbers before they are stored anywhere, so neither a replica nor _awaited holds a
  // place outside the world.
  if (!IsFromHost(evnt) || !WorldBounds::Contain(place) || !std::isfinite(evnt.Rotation)) return;
  Entity* entity = Find(evnt.Guid);
  if (!entity) {
    Await(evnt.Guid).Place = place;
    return;
  }
  auto* creature = dynamic_cast<LivingCreature*>(entity);
  // Living creatures walk by themselves and are only corrected, and their told rotation is not
  // used. Other entities, such as boats, get place and rotation as the target to follow.
  if (creature && !creature->IsDead()) return OnTold(*creature, place);
  entity->NetTrPosition = place;
  entity->NetPosition = ToV3i(place);
  entity->NetRotY = evnt.Rotation;
}

void EntityCallbacks::OnEvent(MoveCreatureEvent& evnt) {
  const Engine::Vec3 place = DataMapper::Convert(evnt.Position);
  if (!IsFromHost(evnt) || !WorldBounds::Contain(place)) return;
  Entity* entity = Find(evnt.Guid);
  if (!entity) {
    Await(evnt.Guid).Goal = place;
    return;
  }
  auto* creature = dynamic_cast<LivingCreature*>(entity);
  if (!creature) return;
  // Sets only the goal. CarryStragglers later compares the replica with this same field to see
  // whether it is held up.
  creature->NetTrPosition = place;
  creature->NetPosition = ToV3i(place);
  creature->NetNeedRun = evnt.NeedRun;
}

void EntityCallbacks::OnEvent(HitEntityEvent& evnt) {
  Entity* entity = Find(evnt.Guid);
  if (!entity) return;
  if (!_manager.IsHost()) {
    if (IsFromHost(evnt) && entity->View()) entity->View()->PlayBlinkOnHit();
    return;
  }
  // The striker is found by who raised the event, and not by the PlayerId written in it.
  NetworkPlayerProxy* striker = _manager.GetPlayer(DecodePlayerId(evnt.RaisedBy));
  const Engine::Vec3 direction = DataMapper::Convert(evnt.Dir);
  const bool isShot = evnt.DamageType == DamageType::PlayerProjectile;
  // Damage that is not a number fails the comparisons, and a direction with an infinite or
  // undefined part fails isfinite. The budget is spent before the distance is tested, so blows
  // from too far away use it up as well.
  const bool isSound =
      striker && !striker->IsOwner && evnt.Damage >= 0 && evnt.Damage <= HARDEST_HIT &&
      std::isfinite(Engine::SquaredLength(direction)) && (isShot ? _shotHits : _blows).Spend(evnt.RaisedBy, 1) &&
      Engine::Distance(striker->Entity.GetPosition(), entity->Position()) <= (isShot ? FARTHEST_SHOT : FARTHEST_HIT);
  if (!isSound) return;
  const std::vector<std::shared_ptr<DropableItem>>& lying = _manager.Container().DropManager()->Items();
  // New drops are found by the length of the list. With 10 before and 13 after the impact, the
  // last three are handed over. If the list has become shorter, std::min makes the range empty.
  const size_t before = lying.size();
  entity->ProduceImpact(evnt.Damage, direction, KnownItem(evnt.ItemId, evnt.DecorId, evnt.PotionLvl),
                        isShot ? DamageType::PlayerProjectile : DamageType::Player, nullptr);
  // What was in a cart or on an armour stand lies at the guest's who has broken it.
  for (const auto& fallen : std::vector(lying.begin() + ptrdiff_t(std::min(before, lying.size())), lying.end())) {
    // The guest gets a copy made by Item's own Clone, and the original is disposed of so that the
    // thing does not exist twice. The loop runs over copied pointers, so disposing cannot disturb
    // it.
    _manager.TileEntityRpc()->Spill(RoundToV3i(fallen->ItemPosition), {fallen->Item::Clone()}, evnt.RaisedBy);
    fallen->Dispose();
  }
}

void EntityCallbacks::OnEvent(ShootEvent& evnt) {
  constexpr float FASTEST = 100;     // blocks a second
  constexpr float HIGHEST = 10'000;  // following a flight that begins much higher would take minutes
  IServiceLocator& container = _manager.Container();
  const Engine::Vec3 place = DataMapper::Convert(evnt.ShootPosition), angle = DataMapper::Convert(evnt.Angle),
                     direction = DataMapper::Convert(evnt.ShootDirection);
  // A direction may be up to 2 long, as its squared length is compared with 4. The budget comes
  // last, so shots that fail another test do not use it up.
  const bool isSound = container.GameInjected() && WorldBounds::Contain(place) && place.y <= HIGHEST &&
                       evnt.Speed > 0 && evnt.Speed <= FASTEST && Engine::SquaredLength(direction) <= 4 &&
                       std::isfinite(Engine::SquaredLength(angle)) && _shots.Spend(evnt.RaisedBy, 1);
  const ItemPtr item = isSound ? KnownItem(evnt.ItemId, 0) : nullptr;
  const auto shot = item ? ProjectileHelper::GetProjectile(*item, DimensionType::Upper, place, container) : nullptr;
  if (!shot) return;
  // Set before Shoot, so that the projectile is already marked as another player's when its flight
  // begins.
  shot->IsFromElsewhere = true;
  shot->Shoot(evnt.Speed, angle, direction, false, nullptr, nullptr, true, false, 0, false);
  if (container.SoundsManager()) container.SoundsManager()->PlayProjectileShoot(place, evnt.ItemId);
}

}  // namespace Qel::Quarvo
