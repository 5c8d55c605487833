#pragma once

namespace Qel::Quarvo {

struct CommandLine;

// Sixteen marked places in view, five hundred signs with text, the map and the journal with all tasks: what each takes.
// Ends with the places and the signs in the picture.
int RunMarkers(const CommandLine& line);

}  // namespace Qel::Quarvo
