// Counts the creatures that come by themselves while the player stands in a new world by day and by night. Without a
// window and on the virtual clock that takes seconds: --headless --virtual-clock 0.05
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunCensus(const CommandLine& line);
int RunVillageCensus(const CommandLine& line);  // counts those in the nearest village

}  // namespace Qel::Quarvo
