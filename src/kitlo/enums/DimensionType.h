// The worlds that belong to one saved game. Saves and messages carry the numbers.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::KitloCore {

QEL_ENUM(DimensionType, int16_t, Upper = 0, Nether = 1)

}  // namespace Qel::KitloCore
