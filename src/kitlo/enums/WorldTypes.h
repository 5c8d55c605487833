// What kind of world is played, and by which rules.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::KitloCore {

// The first four types here have no member for "not set": zero, which a value-initialised variable
// holds, is already Endless, Survival, WaitForEvent or Peaceful. Code that must tell a missing
// choice from these needs a std::optional, such as FromName returns for an unknown name. In the
// types after them zero is None.
QEL_ENUM(WorldType, int32_t, Endless = 0, Flat = 1)

QEL_ENUM(GameType, int32_t, Survival = 0, Creative = 1)

QEL_ENUM(WeatherType, int32_t, WaitForEvent = 0, Rain = 1, Snow = 2, Lightning = 3, Automatic = 4)

QEL_ENUM(LevelDifficulty, int32_t, Peaceful = 0, Easy = 1, Normal = 2, Hard = 3)

QEL_ENUM(MultiplayerType, uint8_t, None = 0, Spectator = 1, SnowballFight = 2, EggWars = 3, Peer2Peer = 4, BedWars = 5,
         SkyWars = 6, WeaponFight = 7)

// Where a creature came into the world.
QEL_ENUM(TerrainSpawnType, int32_t, None = 0, Surface = 1, Cave = 2, Water = 3)

QEL_ENUM(SeasonEventType, int32_t, None = 0, ChristmasBellsItemGathering = 1, ChristmasGiftBoxGathering = 2,
         SpringGiftBoxGathering = 3, SpaceGiftBoxGathering = 4, EasterEggsItemGathering = 5,
         ButterfliesItemGathering = 6, CocktailsItemGathering = 7, IceCreamsItemGathering = 8,
         TreasureChestsBoxGathering = 9, HalloweenMobsAndItemGathering = 10, ChristmasMobsGathering = 11)

}  // namespace Qel::KitloCore
