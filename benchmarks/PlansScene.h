/*
 * Declares what the table of scenes runs under the name "plans".
 */
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunPlans(const CommandLine& line);

}  // namespace Qel::Quarvo
