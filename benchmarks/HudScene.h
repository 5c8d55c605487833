#pragma once

namespace Qel::Quarvo {

struct CommandLine;

// What lies over the world while one walks: the whole HUD with a full hotbar and the compass, then a grid of 10,000
// entries that scrolls below a hundred flying pictures. Prints time, draw calls and allocations of a frame.
int RunHud(const CommandLine& line);

}  // namespace Qel::Quarvo
