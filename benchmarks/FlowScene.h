// What moves by itself on flat land.
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunStreams(const CommandLine& line);  // water and lava come down a hillside, past flowers and torches

}  // namespace Qel::Quarvo
