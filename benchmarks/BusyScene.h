// The whole game at once, and what it may take.
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

// Prints what it measured beside the budgets. Without drawing (--headless) those of time and memory, since nobody can
// tell the game's share from a driver's; else those of what is drawn.
int RunBusy(const CommandLine& line);

}  // namespace Qel::Quarvo
