/*
 * Lists how to make the tame kinds; the table is static, because the returned span only points
 * into it.
 */
#include "entities/species/Species.h"
#include "entities/species/tame/Horse.h"
#include "entities/species/tame/Ocelot.h"
#include "entities/species/tame/Wolf.h"

namespace Qel::Quarvo {

std::span<const EntityMaker> TameAnimals() {
  static constexpr EntityMaker MAKERS[] = {
      {EntityId::Wolf, MakeCreature<Wolf>},
      {EntityId::Ocelot, MakeCreature<Ocelot>},
      {EntityId::Horse, MakeCreature<Horse>},
      {EntityId::Elephant, MakeCreature<Elephant>},
  };
  return MAKERS;
}

}  // namespace Qel::Quarvo
