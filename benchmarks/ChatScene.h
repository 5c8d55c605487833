// Thirty players walk about with names and bubbles, and write ten lines a second into a full conversation.
#pragma once

namespace Qel::Quarvo {

struct CommandLine;
int RunChat(const CommandLine& line);

}  // namespace Qel::Quarvo
