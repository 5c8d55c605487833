#pragma once

#include "entities/EntityMakers.h"

namespace Qel::Quarvo {

std::span<const EntityMaker> Vehicles();  // carts, boats, armour stands and quadcopters

}  // namespace Qel::Quarvo
