/*
 * Pairs the entity ids of the village with the functions that make them; several ids may share one
 * class.
 */
#include "entities/species/Species.h"
#include "entities/species/village/CookieGood.h"
#include "entities/species/village/IronGolem.h"
#include "entities/species/village/StillHuman.h"
#include "entities/species/village/Villager.h"

namespace Qel::Quarvo {

std::span<const EntityMaker> Village() {
  // Static, because the span returned only points at this table, which must outlive the call.
  static constexpr EntityMaker MAKERS[] = {
      {EntityId::Trader, MakeCreature<Villager>},  // of every profession
      {EntityId::TraderBaby, MakeCreature<Villager>},     {EntityId::CookieGood, MakeCreature<CookieGood>},
      {EntityId::IronGolem, MakeCreature<IronGolem>},     {EntityId::Shopkeeper, MakeCreature<Shopkeeper>},
      {EntityId::Distributor, MakeCreature<Distributor>},  // of every metal
  };
  return MAKERS;
}

}  // namespace Qel::Quarvo
