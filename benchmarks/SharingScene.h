// A world of 10,000 columns on its way to a service and back.
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunSharing(const CommandLine& line);

}  // namespace Qel::Quarvo
