// States and sides of a mini-game.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::KitloCore {

QEL_ENUM(Team, uint8_t, None = 0, Team_1 = 1, Team_2 = 2, Team_3 = 3, Team_4 = 4, Team_5 = 5, Team_6 = 6, Team_7 = 7,
         Team_8 = 8)

QEL_ENUM(ChestRarity, int32_t, None = 0, Low = 1, Middle = 2, High = 3)

QEL_ENUM(WorldState, int32_t, Pending = 0, InGame = 1, GameEnded = 2)

}  // namespace Qel::KitloCore
