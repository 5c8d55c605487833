#include "entities/species/Species.h"
#include "entities/species/foes/Zombie.h"

namespace Qel::Quarvo {

std::span<const EntityMaker> Foes() {
  static constexpr EntityMaker MAKERS[] = {
      {EntityId::Zombie, MakeCreature<Zombie>},
      {EntityId::ZombieBaby, MakeCreature<Zombie>},
  };
  return MAKERS;
}

}  // namespace Qel::Quarvo
