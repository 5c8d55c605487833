// What players see of their own arms: every act, with what it takes, and every sort of thing in the hand, as pictures
// in the current folder. --offscreen gives them another shape.
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunHands(const CommandLine& line);

}  // namespace Qel::Quarvo
