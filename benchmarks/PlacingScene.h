/*
 * Declares the run that sets out placeable items and photographs them.
 */
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunPlacing(const CommandLine& line);

}  // namespace Qel::Quarvo
