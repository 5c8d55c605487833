// How long a finger rests in the world until more comes of it than of a tap. It has one press for what a mouse does
// with two buttons, and many people tap slowly. Seconds.
#pragma once

namespace Qel::Quarvo::FingerTimes {

inline constexpr float TAP = 0.25f;      // a shorter press is a tap in any case, a longer one if nothing has come of it
inline constexpr float HOLD = 0.3f;      // then it draws a bow, eats or boards
inline constexpr float DIG = 0.55f;      // then it digs or throws, and is no tap any more
inline constexpr float SLOW_USE = 1.2f;  // the same at what a tap uses, such as a door, or builds of a building plan

}  // namespace Qel::Quarvo::FingerTimes
