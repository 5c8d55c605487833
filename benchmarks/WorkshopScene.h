#pragma once

namespace Qel::Quarvo {

struct CommandLine;

// Chests, doors, furnaces and the rest in a flat world, in every facing and state.
int RunWorkshop(const CommandLine& line);

}  // namespace Qel::Quarvo
