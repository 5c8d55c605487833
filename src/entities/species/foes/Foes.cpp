#include "entities/species/Species.h"
#include "entities/species/foes/Foe.h"
#include "entities/species/foes/Slime.h"
#include "entities/species/foes/Spider.h"
#include "entities/species/foes/Zombie.h"

namespace Qel::Quarvo {

std::span<const EntityMaker> Foes() {
  static constexpr EntityMaker MAKERS[] = {
      {EntityId::Zombie, MakeCreature<Zombie>},
      {EntityId::ZombieBaby, MakeCreature<Zombie>},
      {EntityId::Spider, MakeCreature<Spider>},
      {EntityId::Slime, MakeCreature<Slime>},
      {EntityId::Mantis, MakeFoe},
      {EntityId::Mummy, MakeFoe},
      {EntityId::BlackSkeleton, MakeFoe},
      {EntityId::Scorpion, MakeFoe},
      {EntityId::PolarBear, MakeFoe},
      {EntityId::GrizzlyBear, MakeFoe},
      {EntityId::Lion, MakeFoe},
      {EntityId::CookieAngry, MakeFoe},
      {EntityId::Creebez, MakeFoe},
  };
  return MAKERS;
}

}  // namespace Qel::Quarvo
