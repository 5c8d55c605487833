// Block faces and facings.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::KitloCore {

// Default and None are no directions.
QEL_ENUM(Direction, uint8_t, South = 0, East = 1, North = 2, West = 3, Up = 4, Down = 5, Default = 6, None = 7)

}  // namespace Qel::KitloCore
