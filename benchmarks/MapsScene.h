// Enters the game's own maps for rounds, without a server, and takes pictures of each: from above, from its corners, and
// what players see first.
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunMaps(const CommandLine& line);  // --world-name KEY: that map alone

}  // namespace Qel::Quarvo
