// Rounds on a server: eight rooms of eight made players, and then the game itself among seven of them on islands in the
// sky. All of them run and build.
#pragma once

namespace Qel::Quarvo {

int RunRound();

}  // namespace Qel::Quarvo
