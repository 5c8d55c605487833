/*
 * Translates between the variant of a spawn egg and the creature in it, and sends new creatures to
 * the entity life cycle system. One ordered table serves both directions, so the place of an entry
 * is the number that an egg carries, and moving an entry changes what existing eggs hatch. Both
 * spawning functions look up the chunk and the life cycle system first, then fill an EntityData
 * record, turn it into a child if need be, and hand it over last.
 */
#include "entities/lifecycle/SpawnEgg.h"

#include <algorithm>
#include <stdexcept>

#include "core/RandomManager.h"
#include "entities/lifecycle/EntityIds.h"
#include "entities/lifecycle/EntitySpawnProvider.h"
#include "entities/views/PrefabManager.h"
#include "helpers/game/EntityKinds.h"
#include "helpers/values/DirectionExtension.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/records/EntityData.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using enum KitloCore::EntityId;

namespace {

// The creature by the variant of its egg.
constexpr EntityId HATCHED[] = {
    Chicken, Pig,       Cow,           Lion,     Sheep,       Zombie, Skeleton,     GrizzlyBear,    Scorpion,
    Creeper, PolarBear, Spider,        Trader,   Horse,       Wolf,   Ocelot,       Rabbit,         Bird,
    Witch,   IronGolem, Enderman,      Eagle,    Ghast,       Slime,  PeacefulFish, AggressiveFish, ZombieTrader,
    Mummy,   Mantis,    BlackSkeleton, Elephant, CursedFrank, Ghost,  PumpkinJack,  CookieGood,     CookieAngry,
    Creebez};

constexpr float FRIENDLY_CHILD_CHANCE = 0.2f, ZOMBIE_CHILD_CHANCE = 0.05f;

// The caller asks whether a roll is below this chance, so the 0 given to all other creatures
// yields no child even for a roll of exactly 0.
float ChildChance(EntityId id) {
  if (id == Zombie || id == ZombieTrader) return ZOMBIE_CHILD_CHANCE;
  constexpr EntityId FRIENDLY[] = {Pig, Chicken, Cow, Rabbit, Sheep, Horse, Wolf, Ocelot};
  return SpawnManagerExtentions::IsTrader(id) || std::ranges::count(FRIENDLY, id) > 0 ? FRIENDLY_CHILD_CHANCE : 0;
}

}  // namespace

EntityId SpawnEgg::GetEntityId(uint8_t decorId) {
  // The table has 37 entries, so 36 (Creebez) is the last number accepted and 37 throws.
  if (decorId >= std::size(HATCHED)) throw std::invalid_argument("GetEntityId(): decorId = " + std::to_string(decorId));
  const EntityId id = HATCHED[decorId];
  // Variant 12 stands for traders in general, so two calls with it may return different ids.
  return id == Trader ? GetRandomTrader() : id;
}

uint8_t SpawnEgg::GetDecorId(EntityId id) {
  // Each profession maps back to the one Trader entry, which gives 12. This relies on the enum
  // keeping the professions together between Farmer and Leatherworker.
  const auto found = std::ranges::find(HATCHED, id >= Farmer && id <= Leatherworker ? Trader : id);
  return found == std::end(HATCHED) ? NO_EGG : uint8_t(found - std::begin(HATCHED));
}

SpawnResult SpawnEgg::EggSpawn(uint8_t decorId, DimensionType dimension, Vector3i worldPosition,
                               KitloCore::Direction direction, Vector3i normal, IServiceLocator& container) {
  IWorld& world = *container.World();
  Chunk* chunk = world.GetChunk(dimension, worldPosition);
  // Comes before GetEntityId, so a wrong variant over a missing chunk gives ChunkMissing rather
  // than an exception.
  if (!chunk || !container.EntityLifeCycleSystem()) return {nullptr, SpawnAllowanceResult::ChunkMissing};
  EntityData creature;
  creature.Id = GetEntityId(decorId);
  // Needs the id, hence its place after the lookup. A fish is refused in any block but
  // Flowing_Water, before a prefab variant is drawn.
  if (SpawnManagerExtentions::IsFish(creature.Id) &&
      world.GetBlock(dimension, worldPosition).ItemId() != ItemId::Flowing_Water)
    return {nullptr, SpawnAllowanceResult::FishChecksFailed};
  creature.Pos = worldPosition;
  creature.Dimension = dimension;
  creature.Rotation = RotationY(direction) + 180;
  creature.PrefabVariant = RandomVariant(creature.Id, container);
  if (Core::RandomManager::NextFloat() < ChildChance(creature.Id)) TransformEntityToChild(creature);
  return container.EntityLifeCycleSystem()->SpawnEntityByPlayer(*chunk, creature, normal,
                                                                EntitySpawnRules::SendToServer);
}

void SpawnEgg::HatchChickens(DimensionType dimension, Vector3i worldPosition, IServiceLocator& container) {
  constexpr float FOUR = 0.025f, ONE = 0.125f;
  Chunk* chunk = container.World()->GetChunk(dimension, worldPosition);
  // One roll decides both outcomes, as the ranges are nested: 0.02 gives four chicks, 0.1 gives
  // one, 0.3 gives none.
  const float roll = Core::RandomManager::NextFloat();
  if (!chunk || !container.EntityLifeCycleSystem() || !RulesOf(container).MaySetOut || roll > ONE) return;
  EntityData chick;
  chick.Id = Chicken;
  chick.Pos = worldPosition;
  chick.Dimension = dimension;
  // Drawn once for the record, so four chicks from one egg share the same variant.
  chick.PrefabVariant = RandomVariant(Chicken, container);
  TransformEntityToChild(chick);
  // All chicks of an egg hatch at one place, where a creature set down by hand would find somebody already.
  for (int left = roll <= FOUR ? 4 : 1; left > 0; --left)
    container.EntityLifeCycleSystem()->SpawnEntity(*chunk, chick, EntitySpawnPolicy::SpawnedByPlayer,
                                                   EntitySpawnRules::SendToServer);
}

}  // namespace Qel::Quarvo
