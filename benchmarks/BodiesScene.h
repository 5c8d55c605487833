// All creatures, players and vehicles in rows on a lawn, as the game's own templates give them. They idle, walk, run,
// strike and fall in turn.
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

void BuildBodiesScene();
int RunMeadow(const CommandLine& line);  // some of the bodies in a real world, in front of the player

}  // namespace Qel::Quarvo
