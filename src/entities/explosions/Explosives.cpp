/*
 * Pairs the ids of three explosive entities with the functions that make them. The table is
 * static, so the returned span stays valid after the call.
 */
#include "entities/explosions/Explosives.h"

#include "entities/explosions/Fireball.h"
#include "entities/explosions/PrimedTNT.h"
#include "entities/explosions/Rocket.h"

namespace Qel::Quarvo {

std::span<const EntityMaker> Explosives() {
  static constexpr EntityMaker MAKERS[] = {{EntityId::PrimedTNT, &MakeThing<PrimedTNT>},
                                           {EntityId::Fireball, &MakeThing<Fireball>},
                                           {EntityId::Rocket, &MakeThing<Rocket>}};
  return MAKERS;
}

}  // namespace Qel::Quarvo
