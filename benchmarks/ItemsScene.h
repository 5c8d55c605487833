#pragma once

namespace Qel::Quarvo {

struct CommandLine;

// Every item of the catalogue lies on stone, on slabs, on carpet and in water. Takes pictures, row after row; at night
// (--time 18000) with torches.
int RunItems(const CommandLine& line);
// A hundred resting items, then a stress test: two thousand items, a stream of them and arrows in the air. Prints what
// they add to ticks, frames, draw calls and memory.
int RunLitter(const CommandLine& line);

}  // namespace Qel::Quarvo
