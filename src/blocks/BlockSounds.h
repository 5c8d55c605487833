// What a block sounds like. The sound manager keeps a set of clips for each member.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

// Sounds of digging a block and of walking on it.
QEL_ENUM(SoundDiggBlockType, uint8_t, None = 0, Grass = 1, Gravel = 2, Ladder = 3, Sand = 4, Snow = 5, Stone = 6,
         Wood = 7, Leaves = 8, Ice = 9, Glass = 10, Wool = 11, Water = 12, Slime = 13)

QEL_ENUM(SoundDestroyBlockType, uint8_t, Default = 0, Glass = 1, Pumpking = 2, Wool = 3, Sand = 4, Solid = 5, Grass = 6,
         None = 7, Slime = 8)

QEL_ENUM(SoundBuildBlockType, uint8_t, Default = 0, Lilipad = 1, Wood = 2, Stone = 3, Sand = 4, Solid = 5, Glass = 6,
         Grass = 7, Bars = 8, Spawner = 9, Anvil = 10, None = 11, Slime = 12)

}  // namespace Qel::Quarvo
