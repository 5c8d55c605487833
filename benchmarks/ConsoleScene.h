// What the console takes of a frame: hints at each key, and the largest box that one can fill.
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunConsole(const CommandLine& line);

}  // namespace Qel::Quarvo
