/*
 * Maps the entity ids of flying and swimming creatures to the functions that make them. The table
 * is static, so the returned span stays valid after the call.
 */
#include "entities/species/Species.h"
#include "entities/species/flying/Fish.h"
#include "entities/species/flying/Flier.h"

namespace Qel::Quarvo {

std::span<const EntityMaker> FlyingAndSwimming() {
  static constexpr EntityMaker MAKERS[] = {
      {EntityId::Bird, MakeCreature<Bird>},
      {EntityId::Eagle, MakeCreature<Eagle>},
      {EntityId::Ghast, MakeCreature<Ghast>},
      {EntityId::PeacefulFish, MakeCreature<Fish>},
      {EntityId::AggressiveFish, MakeCreature<AggressiveFish>},
  };
  return MAKERS;
}

}  // namespace Qel::Quarvo
