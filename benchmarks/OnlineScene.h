// The flight over new land, with statistics on and a service that sends twenty long lists a second.
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunOnline(const CommandLine& line);  // fails when answers take too much of the main thread

}  // namespace Qel::Quarvo
