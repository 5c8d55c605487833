// What play tests ask about the round that their game takes part in.
#pragma once

namespace Qel::Quarvo {

class Spectator;
struct RoundState;

namespace PlayTests {

const RoundState* StateOfRound();  // null outside rounds
bool IsRoundRunning();             // it has begun and not ended
bool HasWon();
Spectator* FindFoe();  // another player who lives; null: there is none

}  // namespace PlayTests
}  // namespace Qel::Quarvo
