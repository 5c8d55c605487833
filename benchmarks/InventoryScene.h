#pragma once

namespace Qel::Quarvo {

struct CommandLine;

// The screens in which items are moved: how long they take to open, what they cost while they are open, and what lists
// and searches take. Then all of them in every shape of the window, as pictures in build/inventory.
int RunInventory(const CommandLine& line);
// The whole catalogue scrolls by, a double chest stays open between busy hoppers, and a thousand openings must not need
// more and more memory.
int RunRummage(const CommandLine& line);

}  // namespace Qel::Quarvo
