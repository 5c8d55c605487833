// Pictures of the player's own arms, written to the current folder: every movement, and every sort of thing in the
// hand. --offscreen sets their size.
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunHands(const CommandLine& line);

}  // namespace Qel::Quarvo
