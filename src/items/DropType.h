// How an item came to lie in the world.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

QEL_ENUM(DropType, uint8_t, InstantPlace = 0, Throw = 1, Fall = 2, ProjectileStuckInBlock = 3)

}  // namespace Qel::Quarvo
