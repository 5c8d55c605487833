#include "entities/species/Species.h"
#include "entities/species/farm/Cow.h"

namespace Qel::Quarvo {

std::span<const EntityMaker> FarmAnimals() {
  static constexpr EntityMaker MAKERS[] = {
      {EntityId::Cow, MakeCreature<Cow>},
  };
  return MAKERS;
}

}  // namespace Qel::Quarvo
