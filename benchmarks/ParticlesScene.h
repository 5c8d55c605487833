#pragma once

namespace Qel::Quarvo {

struct CommandLine;

// Every effect side by side in front of the sky, each at the moment when it looks best.
int RunParticles(const CommandLine& line);

}  // namespace Qel::Quarvo
