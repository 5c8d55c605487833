/*
 * Keeps the lists of living entities, the counters that limit spawning, and the rules for each
 * kind. Being counted and being listed are separate: IncrementEntityCounter remembers kind, column
 * and biome, and AddEntity puts the entity into the lists. RemoveEntity undoes both, whichever of
 * them has happened. CheckCap compares the counters with the rules, first for the whole world and
 * its groups, then through the kind's own IsCapReached.
 */
#include "entities/lifecycle/EntityLifeCycleModel.h"

#include <algorithm>
#include <stdexcept>

#include "blueprints/guides/BlueprintEntity.h"
#include "entities/LivingCreature.h"
#include "entities/vehicles/Boat.h"
#include "entities/vehicles/Cart.h"
#include "world/Chunk.h"

namespace Qel::Quarvo {

// --- One kind

const EntityBiomeConfigDTO* EntityModel::FindBiome(BiomeId biome) const {
  const auto found = std::ranges::find(BiomeSpecificConfig, biome, &EntityBiomeConfigDTO::Id);
  return found == BiomeSpecificConfig.end() ? nullptr : &*found;
}

// May be negative when more live there than the cap allows: a cap of 4 with 6 counted gives -2. A
// column that is not in the map has none.
int EntityModel::GetChunkLimit(const Chunk& chunk) const {
  const auto count = ChunkSpawnCount.find(chunk.WorldPos());
  return ChunkSpawnCap - (count == ChunkSpawnCount.end() ? 0 : count->second);
}

float EntityModel::GetTotalWeight(const Chunk& chunk) const {
  const EntityBiomeConfigDTO* biome = FindBiome(chunk.BiomeId());
  // The biome's weight is added to the general one and does not replace it.
  return SpawnWeight + (biome ? biome->SpawnWeight : 0);
}

CheckSpawnCapResult EntityModel::IsCapReached(const Chunk& chunk) const {
  using enum CheckSpawnCapResult;
  if (SpawnCount >= SpawnCap) return TotalCapReached;
  // A chunk cap of 0 or less means no limit for a column, so it has to be tested before
  // GetChunkLimit, which would give 0 or less for it.
  if (ChunkSpawnCap > 0 && GetChunkLimit(chunk) <= 0) return ChunkCapReached;
  const EntityBiomeConfigDTO* biome = FindBiome(chunk.BiomeId());
  const auto inBiome = BiomeSpawnCount.find(chunk.BiomeId());
  const int count = inBiome == BiomeSpawnCount.end() ? 0 : inBiome->second;
  // A biome without a rule of its own sets no limit. One whose cap is 0 keeps the kind out
  // altogether, since 0 >= 0 already holds.
  return biome && count >= biome->SpawnCap ? BiomeCapReached : NotReached;
}

// --- All of them

EntityLifeCycleModel::EntityLifeCycleModel(const EntityLifeCycleSystemConfigDTO& config) {
  const auto own = config.CloneConfigs.find(KitloCore::CloneId::Ulbran);
  _rules = own != config.CloneConfigs.end() ? own->second : config.CloneConfigs.at(KitloCore::CloneId::Sorvel);
  // The list is moved out of the rules while it is read, so each kind has its rules and counters
  // in _models alone.
  for (const EntityConfigDTO& kind : std::exchange(_rules.Entities, {}))
    if (!_models.emplace(kind.Id, kind).second)
      throw std::invalid_argument("There are two rules for " + KitloCore::ToString(kind.Id));
}

const EntityModel* EntityLifeCycleModel::Find(EntityId id) const {
  const auto found = _models.find(id);
  return found == _models.end() ? nullptr : &found->second;
}
// The cast is sound because this overload runs on a model that is not const.
EntityModel* EntityLifeCycleModel::Find(EntityId id) { return const_cast<EntityModel*>(std::as_const(*this).Find(id)); }

// --- Who lives

Entity* EntityLifeCycleModel::GetEntity(const KitloCore::Guid& guid) const {
  const auto found = _guids.find(guid);
  return found == _guids.end() ? nullptr : found->second;
}

// Numbers start at 1, so 0 is free to mean that the entity is not listed. They are not given out
// twice: an object that leaves and comes back gets a higher one.
int64_t EntityLifeCycleModel::OrderOf(const Entity& entity) const {
  const auto found = _all.find(&entity);
  return found == _all.end() ? 0 : found->second;
}

void EntityLifeCycleModel::AddEntity(Entity& entity) {
  // A second call for the same entity changes no list.
  if (!_all.emplace(&entity, ++_lastOrder).second) return;
  _guids.emplace(entity.Guid(), &entity);
  _entities.push_back(&entity);
  if (auto* damageable = dynamic_cast<DamageableEntity*>(&entity)) _damageable.push_back(damageable);
  if (auto* creature = dynamic_cast<LivingCreature*>(&entity)) _creatures.push_back(creature);
  if (auto* cart = dynamic_cast<Cart*>(&entity)) _carts.push_back(cart);
  if (auto* boat = dynamic_cast<Boat*>(&entity)) _boats.push_back(boat);
  if (auto* mark = dynamic_cast<BlueprintEntity*>(&entity)) _blueprints.push_back(mark);
}

void EntityLifeCycleModel::RemoveEntity(Entity& entity) {
  // Comes before the test below, because an entity may be counted without having been listed yet.
  DecrementEntityCounter(entity);
  if (_all.erase(&entity) == 0) return;
  // The Guid may by now belong to another entity, whose entry must stay.
  if (const auto guid = _guids.find(entity.Guid()); guid != _guids.end() && guid->second == &entity) _guids.erase(guid);
  std::erase(_entities, &entity);
  std::erase(_damageable, &entity);
  std::erase(_creatures, &entity);
  std::erase(_carts, &entity);
  std::erase(_boats, &entity);
  std::erase(_blueprints, &entity);
}

// --- How many

void EntityLifeCycleModel::Count(const Place& place, int step) {
  EntityModel* model = Find(place.Id);
  // Unknown kinds are left out on the way up and on the way down alike, so the totals stay in
  // balance.
  if (!model) return;
  _total += step;
  if (model->IsAggressiveAnimal) _hostile += step;
  if (model->IsPassiveAnimal) _passive += step;
  model->SpawnCount += step;
  model->BiomeSpawnCount[place.Biome] += step;
  // The last one to go brings the column to 0 and its entry is dropped, else the map would grow
  // with each column ever visited.
  if ((model->ChunkSpawnCount[place.Column] += step) == 0) model->ChunkSpawnCount.erase(place.Column);
}

void EntityLifeCycleModel::IncrementEntityCounter(Entity& entity, EntityId id, const Chunk& chunk) {
  // The place is stored because the entity may wander into another column or biome before it is
  // counted down.
  const Place place{id, chunk.WorldPos(), chunk.BiomeId()};
  if (_counted.emplace(&entity, place).second) Count(place, 1);
}

void EntityLifeCycleModel::DecrementEntityCounter(const Entity& entity) {
  // Taking the entry out makes a second call harmless: it finds nothing and lowers no counter.
  if (const auto counted = _counted.extract(&entity)) Count(counted.mapped(), -1);
}

CheckSpawnCapResult EntityLifeCycleModel::CheckCap(const Chunk& chunk, EntityId id) const {
  using enum CheckSpawnCapResult;
  const EntityModel* model = Find(id);
  // A kind without rules is reported as if the world were full, so callers refuse it without a
  // test of their own.
  if (!model || _total > TotalCap()) return TotalCapReached;
  if (model->IsAggressiveAnimal && IsHostileAnimalsCapReached()) return TotalHostileCapReached;
  if (model->IsPassiveAnimal && IsPassiveAnimalsCapReached()) return TotalPassiveCapReached;
  return model->IsCapReached(chunk);
}

int EntityLifeCycleModel::GetTradersCount() const {
  int count = 0;
  for (const auto& [id, model] : _models)
    if (model.IsTrader) count += model.SpawnCount;
  return count;
}

}  // namespace Qel::Quarvo
