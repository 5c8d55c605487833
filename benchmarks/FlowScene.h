// Water, lava, falling sand and fire on flat land.
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunStreams(const CommandLine& line);  // water and lava come down a hillside, past flowers and torches
// These print what their frames took.
int RunFlood(const CommandLine& line);     // a dam breaks
int RunSandfall(const CommandLine& line);  // five hundred blocks fall
int RunWildfire(const CommandLine& line);  // a thousand fires, then rain

}  // namespace Qel::Quarvo
