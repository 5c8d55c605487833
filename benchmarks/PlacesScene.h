// Goes to the nearest place of each kind and takes pictures of it: from afar, at the entrance, and inside.
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunPlaces(const CommandLine& line);

}  // namespace Qel::Quarvo
