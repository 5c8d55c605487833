// Carts on their rounds, and things that explode: that they do what they should at every frame rate, and what it takes.
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunRailway(const CommandLine& line);  // fails when a cart derails or the rates do not agree
int RunBlast(const CommandLine& line);

}  // namespace Qel::Quarvo
