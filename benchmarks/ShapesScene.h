/*
 * Declares the entry point of the benchmark for building work.
 */
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunShapes(const CommandLine& line);

}  // namespace Qel::Quarvo
