// A hundred creatures around the player in a real world: what they add to the ticks and frames of the game.
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunCreatures(const CommandLine& line);
int RunWalkers(const CommandLine& line);
int RunHorde(const CommandLine& line);  // the worst that should happen

}  // namespace Qel::Quarvo
