// A hundred creatures around the player in a real world: what they add to the ticks and frames of the game.
#pragma once

#include "kitlo/enums/EntityId.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

struct CommandLine;

// Spawns creatures in a spiral around a place, on dry ground, and returns how many have come. The distances are in
// blocks.
int PopulateAround(KitloCore::Vector3i center, KitloCore::EntityId kind, int wanted, float closest = 4,
                   float farthest = 40);

int RunCreatures(const CommandLine& line);
int RunWalkers(const CommandLine& line);
int RunHorde(const CommandLine& line);  // a hundred zombies hunt the player, and four hundred cows stand about

}  // namespace Qel::Quarvo
