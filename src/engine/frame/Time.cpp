/*
 * Keeps the game clock, the frame number and the calendar. BeginFrame() moves them on once per
 * frame, by the measured time or by a fixed step when the virtual clock is on. A virtual step
 * above zero is what switches Real() and the calendar over as well. The values are separate
 * atomics, so another thread may briefly see a new frame number with the old game time.
 */
#include "engine/frame/Time.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <ctime>

#include "engine/base/Random.h"
#include "engine/frame/VirtualClock.h"

namespace Qel::Engine::Time {

namespace {

constexpr double LONGEST_FRAME = 1.0 / 3, FIRST_FRAME = 1.0 / 60;
constexpr int64_t VIRTUAL_START = 638'396'640'000'000'000;  // 1 January 2024
constexpr uint64_t VIRTUAL_SEED = 20240101;

double MachineSeconds() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

const double programStart = MachineSeconds();
std::atomic<double> now{0}, virtualReal{0};
std::atomic<float> delta{0}, virtualStep{0};
std::atomic<uint64_t> frame{0};
std::atomic<int> targetRate{60};
double lastFrameStart = -1;  // main thread only

}  // namespace

double Now() { return now.load(std::memory_order_relaxed); }
float Delta() { return delta.load(std::memory_order_relaxed); }
double Real() { return IsVirtual() ? virtualReal.load(std::memory_order_relaxed) : MachineSeconds() - programStart; }
uint64_t Frame() { return frame.load(std::memory_order_relaxed); }

int64_t UtcTicks() {
  // Half a virtual second gives VIRTUAL_START plus 5'000'000 ticks.
  if (IsVirtual()) return VIRTUAL_START + static_cast<int64_t>(Real() * TICKS_PER_SECOND);
  auto sinceEpoch = std::chrono::system_clock::now().time_since_epoch();
  return UNIX_EPOCH_TICKS + std::chrono::duration_cast<std::chrono::nanoseconds>(sinceEpoch).count() / 100;
}

int64_t LocalTicks() {
  int64_t utc = UtcTicks();
  // No time zone here, so that results do not depend on the machine's settings.
  if (IsVirtual()) return utc;
  std::time_t seconds = (utc - UNIX_EPOCH_TICKS) / TICKS_PER_SECOND;
  std::tm local{};
  localtime_r(&seconds, &local);
  // The offset is in seconds east of UTC: 3600 adds 36'000'000'000 ticks.
  return utc + local.tm_gmtoff * TICKS_PER_SECOND;
}

void SetTargetRate(int perSecond) { targetRate = std::max(perSecond, 0); }
int TargetRate() { return targetRate; }

void UseVirtualClock(float step) {
  virtualStep = std::max(step, 0.0f);
  virtualReal = 0;
  // Makes the next real frame count as FIRST_FRAME instead of measuring from a start before the
  // switch.
  lastFrameStart = -1;
  if (IsVirtual()) SharedRandom() = Random(VIRTUAL_SEED);
}
bool IsVirtual() { return virtualStep.load(std::memory_order_relaxed) > 0; }

void FollowVirtualClock(double real) {
  if (IsVirtual()) virtualReal = real;
}

void BeginFrame(bool isGameRunning) {
  double length;
  if (IsVirtual()) {
    length = virtualStep;
    virtualReal = virtualReal + length;
  } else {
    double start = MachineSeconds();
    // A halt of 2 s counts as 1/3 s, so the game does not leap ahead.
    length = lastFrameStart < 0 ? FIRST_FRAME : std::min(start - lastFrameStart, LONGEST_FRAME);
    lastFrameStart = start;
  }
  frame = frame + 1;
  // While paused the frame number and the last start still move on, so the pause is not added to
  // the first frame after it.
  delta = isGameRunning ? static_cast<float>(length) : 0;
  if (isGameRunning) now = now + length;
}

void Reset() {
  now = 0, delta = 0, frame = 0, targetRate = 60;
  UseVirtualClock(0);
}

}  // namespace Qel::Engine::Time
