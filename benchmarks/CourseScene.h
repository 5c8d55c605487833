// A player on a course of steps, ice, a ladder, slime, water and falls, by the commands that keys give: what he does is
// printed at 30, 60 and 144 frames a second, near the origin and far from it.
#pragma once

namespace Qel::Quarvo {

struct CommandLine;

int RunCourse(const CommandLine& line);  // fails when the rates do not agree

}  // namespace Qel::Quarvo
