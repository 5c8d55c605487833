// Small grounds on which creatures must find their way, or something to do. Each prints what came of it, how long it
// took and how often somebody turned back and forth. Without a window and on the virtual clock that takes seconds, and
// the outcomes are the same at any frame rate: --headless --virtual-clock 0.0333
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunMaze(const CommandLine& line);

}  // namespace Qel::Quarvo
