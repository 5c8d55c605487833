/*
 * Pairs the ids of seven kinds of entity with the functions that make them, each an instance of
 * MakeThing for one class.
 */
#include "entities/vehicles/Vehicles.h"

#include "entities/vehicles/ArmorStand.h"
#include "entities/vehicles/Boat.h"
#include "entities/vehicles/Cart.h"
#include "entities/vehicles/CartsWithLoad.h"
#include "entities/vehicles/QuadCopter.h"

namespace Qel::Quarvo {

std::span<const EntityMaker> Vehicles() {
  // Static, because the returned span points into this table and would dangle if the table ended
  // with the call.
  static constexpr EntityMaker MAKERS[] = {{EntityId::Cart, &MakeThing<Cart>},
                                           {EntityId::CartChest, &MakeThing<CartChest>},
                                           {EntityId::CartHopper, &MakeThing<CartHopper>},
                                           {EntityId::CartTNT, &MakeThing<CartTNT>},
                                           {EntityId::Boat, &MakeThing<Boat>},
                                           {EntityId::ArmorStand, &MakeThing<ArmorStand>},
                                           {EntityId::QuadCopter, &MakeThing<QuadCopter>}};
  return MAKERS;
}

}  // namespace Qel::Quarvo
