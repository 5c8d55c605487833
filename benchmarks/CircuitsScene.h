#pragma once

namespace Qel::Quarvo {

struct CommandLine;

// Small machines in a flat world, each one twice: at rest, and at work.
int RunCircuits(const CommandLine& line);

}  // namespace Qel::Quarvo
