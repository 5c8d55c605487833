#pragma once

namespace Qel::Quarvo {

struct CommandLine;

// What aiming, the action button, hunger, breath, effects and hits take in a crowd; then how long one waits for the
// land after a death and after a journey, fifty times.
int RunFight(const CommandLine& line);

}  // namespace Qel::Quarvo
