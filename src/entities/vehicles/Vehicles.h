#pragma once

#include "entities/EntityMakers.h"

namespace Qel::Quarvo {

std::span<const EntityMaker> Vehicles();  // carts, boats and armour stands

}  // namespace Qel::Quarvo
