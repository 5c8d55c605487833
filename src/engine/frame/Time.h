// The only clocks anybody reads. Any thread may read them; the frame loop moves them on.
#pragma once
#include <cstdint>

namespace Qel::Engine::Time {

double Now();        // game clock at the start of this frame, s: the sum of all Delta(); stands still while paused
float Delta();       // length of the last frame, s; at most 1/3 s on the real clock
double Real();       // s since the program started; never stops
int64_t UtcTicks();  // calendar: 100 ns since year 1
int64_t LocalTicks();
uint64_t Frame();  // counts from 1; 0 before the first frame

inline constexpr int64_t TICKS_PER_SECOND = 10'000'000;
inline constexpr int64_t UNIX_EPOCH_TICKS = 621'355'968'000'000'000;

void SetTargetRate(int perSecond);  // 0 = no limit
int TargetRate();

// Tests: every frame lasts exactly `step` seconds, nothing sleeps, the calendar starts at a fixed date and
// SharedRandom() from a fixed seed. 0 goes back to the real clock.
void UseVirtualClock(float step);
bool IsVirtual();  // time budgets do not apply

// For the frame loop.
void BeginFrame(bool isGameRunning);
void Reset();  // frame, game clock and virtual clock start again

}  // namespace Qel::Engine::Time
