#pragma once

namespace Qel::Quarvo {

struct CommandLine;

// One hears, in a minute and a half: steps on every material, digging, building, breaking, a pig that passes from left
// to right, rain, a change of biome, and twenty explosions. With --record-sound FILE.wav it can be measured.
int RunSounds(const CommandLine& line);

}  // namespace Qel::Quarvo
