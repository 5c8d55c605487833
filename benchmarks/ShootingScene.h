#pragma once

namespace Qel::Quarvo {

struct CommandLine;

// Every kind of projectile flies at a wall, into water, at a row of cows and beyond the loaded land, at three frame
// rates; prints what became of it, and fails where the rates differ. With a window or --offscreen also as pictures.
int RunShooting(const CommandLine& line);

}  // namespace Qel::Quarvo
