// Whether tools for those who make the game are there: `./play --developer`. Players pay nothing for them, since none
// of them is made without it. Set before the game starts.
#pragma once

namespace Qel::Quarvo::Developer {

inline bool IsOn = false;

}  // namespace Qel::Quarvo::Developer
