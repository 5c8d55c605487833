#pragma once

namespace Qel::Quarvo {

struct CommandLine;

// Every kind of creature in a pen of its own, in a flat world. With --survival foes come for the player.
int RunZoo(const CommandLine& line);

}  // namespace Qel::Quarvo
