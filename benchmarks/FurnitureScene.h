// A street of furniture, each piece of another model: what it costs to look at, to set down and to choose from.
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunFurniture(const CommandLine& line);

}  // namespace Qel::Quarvo
