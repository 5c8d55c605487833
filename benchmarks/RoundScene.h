// Rounds on a server: eight rooms of eight made players, and then the game itself among seven of them on islands in the
// sky. All of them run and build.
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunRound(const CommandLine& line);

}  // namespace Qel::Quarvo
