// Shows the building plans of the game from all four sides: a picture for each.
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunBuildings(const CommandLine& line);

}  // namespace Qel::Quarvo
