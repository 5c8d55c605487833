/*
 * Maps the ids of hostile species to the functions that build them. Ids with a controller class of
 * their own go through MakeCreature, and a baby shares the class of its adult. The others go to
 * MakeFoe, which looks for the id among the rows of Foe.cpp and throws if there is none, so a new
 * id here needs a row there too.
 */
#include "entities/species/Species.h"
#include "entities/species/foes/Creeper.h"
#include "entities/species/foes/Enderman.h"
#include "entities/species/foes/RoamingFoes.h"
#include "entities/species/foes/Skeleton.h"
#include "entities/species/foes/Slime.h"
#include "entities/species/foes/Spider.h"
#include "entities/species/foes/Witch.h"
#include "entities/species/foes/ZombieTrader.h"

namespace Qel::Quarvo {

std::span<const EntityMaker> Foes() {
  // Static, because the returned span only points at this table and must stay valid after the
  // call.
  static constexpr EntityMaker MAKERS[] = {
      {EntityId::Zombie, MakeCreature<Zombie>},
      {EntityId::ZombieBaby, MakeCreature<Zombie>},
      {EntityId::ZombieTrader, MakeCreature<ZombieTrader>},
      {EntityId::ZombieTraderBaby, MakeCreature<ZombieTrader>},
      {EntityId::Skeleton, MakeCreature<Skeleton>},
      {EntityId::Creeper, MakeCreature<Creeper>},
      {EntityId::Witch, MakeCreature<Witch>},
      {EntityId::Enderman, MakeCreature<Enderman>},
      {EntityId::Ghost, MakeCreature<Ghost>},
      {EntityId::PumpkinJack, MakeCreature<PumpkinJack>},
      {EntityId::CursedFrank, MakeCreature<CursedFrank>},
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
