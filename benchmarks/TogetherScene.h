// A busy world that is open to friends, and what they take.
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunTogether(const CommandLine& line);

}  // namespace Qel::Quarvo
