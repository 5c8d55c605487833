/*
 * Pairs the id of each farm animal with the function that makes it, in a static table, so the
 * returned span stays valid and the caller owns nothing.
 */
#include "entities/species/Species.h"
#include "entities/species/farm/Chicken.h"
#include "entities/species/farm/Cow.h"
#include "entities/species/farm/Pig.h"
#include "entities/species/farm/Rabbit.h"
#include "entities/species/farm/Sheep.h"

namespace Qel::Quarvo {

std::span<const EntityMaker> FarmAnimals() {
  static constexpr EntityMaker MAKERS[] = {
      {EntityId::Pig, MakeCreature<Pig>},     {EntityId::Chicken, MakeCreature<Chicken>},
      {EntityId::Cow, MakeCreature<Cow>},     {EntityId::Rabbit, MakeCreature<Rabbit>},
      {EntityId::Sheep, MakeCreature<Sheep>},
  };
  return MAKERS;
}

}  // namespace Qel::Quarvo
