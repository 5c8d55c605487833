#include "entities/EntityMakers.h"

#include "entities/explosions/Explosives.h"
#include "entities/species/Species.h"
#include "entities/vehicles/Vehicles.h"

namespace Qel::Quarvo {

namespace {

const std::array FAMILIES{
    Explosives(), FarmAnimals(), TameAnimals(), Foes(), FlyingAndSwimming(), Village(), Vehicles(),
};

}  // namespace

std::unique_ptr<Entity> MakeEntity(IServiceLocator& container, EntityId id, bool) {
  for (std::span<const EntityMaker> family : FAMILIES)
    for (const EntityMaker& maker : family)
      if (maker.Id == id) return maker.Make(container, id);
  return nullptr;
}

}  // namespace Qel::Quarvo
