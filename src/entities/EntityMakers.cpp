/*
 * Chooses the class for a kind of entity: special kinds are settled first, then the family lists
 * are searched, and what is left becomes a creature with DummyBrains.
 */
#include "entities/EntityMakers.h"

#include <algorithm>
#include <array>

#include "blueprints/guides/BlueprintEntity.h"
#include "entities/ai/DummyBrains.h"
#include "entities/explosions/Explosives.h"
#include "entities/explosions/PrimedTNT.h"
#include "entities/species/Species.h"
#include "entities/spectators/Spectator.h"
#include "entities/vehicles/Vehicles.h"
#include "helpers/game/EntityKinds.h"

namespace Qel::Quarvo {

namespace {

// Searched in this order; the first entry with a matching id wins.
const std::array FAMILIES{
    Explosives(), FarmAnimals(), TameAnimals(), Foes(), FlyingAndSwimming(), Village(), Vehicles(),
};

// Kinds that keep the class of their own where another device drives the creatures.
constexpr EntityId THINGS[] = {EntityId::Boat,        EntityId::Cart,       EntityId::CartChest,  EntityId::CartHopper,
                               EntityId::CartTNT,     EntityId::Fireball,   EntityId::Trader,     EntityId::Rocket,
                               EntityId::Distributor, EntityId::Shopkeeper, EntityId::QuadCopter, EntityId::ArmorStand};

}  // namespace

std::unique_ptr<Entity> MakeEntity(IServiceLocator& container, EntityId id, bool isDummy) {
  if (id == EntityId::Player) return nullptr;  // ClientPlayerController makes the body of the player here
  if (IsSpectator(id)) return std::make_unique<Spectator>(container, id);
  if (id == EntityId::Blueprint) return std::make_unique<BlueprintEntity>(container);
  // Must come before the search: this kind is not among THINGS, so its replica would otherwise end
  // up as a creature with DummyBrains.
  if (isDummy && id == EntityId::PrimedTNT) return std::make_unique<PrimedTNTDummy>(container);
  // A replica of a Boat is still looked up in the families and gets its usual class; a replica of
  // a kind outside THINGS skips them.
  if (!isDummy || std::ranges::count(THINGS, id))
    for (std::span<const EntityMaker> family : FAMILIES)
      for (const EntityMaker& maker : family)
        if (maker.Id == id) return maker.Make(container, id);
  return MakeCreature<DummyBrains>(container, id);
}

}  // namespace Qel::Quarvo
