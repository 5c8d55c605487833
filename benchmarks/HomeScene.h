// A house with the furniture that the game brings, beside a bed and a door.
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunHome(const CommandLine& line);

}  // namespace Qel::Quarvo
