// What changes by itself in a real world: what the passes of random ticks take, and a storm to look at.
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunGrowth(const CommandLine& line);
int RunSnowfall(const CommandLine& line);  // a walk where it snows
int RunStorm(const CommandLine& line);     // by the land: rain with a strike of lightning, or snow

}  // namespace Qel::Quarvo
