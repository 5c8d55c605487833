/*
 * Adds up the bytes in and out under one lock. The first call that finds the window older than its
 * length adds it to the totals, logs both and opens the next window. No timer runs here, so a
 * quiet link logs nothing until its next traffic.
 */
#include "network/link/SocketStats.h"

#include <cstdio>

#include "core/DebugQel.h"
#include "shell/settings/DebugContainer.h"

namespace Qel::Quarvo {

void SocketStats::UpdateStats(int64_t deltaIn, int64_t deltaOut) {
  if (!DebugContainer::SocketStatsEnabled) return;
  const Clock::time_point now = Clock::now();
  std::lock_guard lock(_lock);
  // This call only opens the window: its own bytes are not counted.
  if (_windowStart == Clock::time_point()) {
    _windowStart = now;
    return;
  }
  _inputBytesWindow += deltaIn;
  _outputBytesWindow += deltaOut;
  const double time = std::chrono::duration<double>(now - _windowStart).count();
  // Rates use the time that really passed, not the window's length: 16384 bytes after 8 s give
  // 16.0 Kb and 2.0 Kb/s.
  if (time <= _statsWindowTime) return;

  _inputBytesSum += _inputBytesWindow;
  _outputBytesSum += _outputBytesWindow;
  _timeSum += time;
  const auto kb = [](int64_t bytes) { return double(bytes) / 1024; };
  const double in = kb(_inputBytesSum), out = kb(_outputBytesSum);
  char line[300];
  std::snprintf(line, sizeof line,
                "... socket stats: Delta In: %.1f Kb (%.1f Kb/s) Delta Out: %.1f Kb (%.1f Kb/s) Total In: %.1f Kb "
                "(%.1f Kb/s) Total Out: %.1f Kb (%.1f Kb/s) Total Sum: %.1f Kb (%.1f Kb/s)",
                kb(_inputBytesWindow), kb(_inputBytesWindow) / time, kb(_outputBytesWindow),
                kb(_outputBytesWindow) / time, in, in / _timeSum, out, out / _timeSum, in + out, (in + out) / _timeSum);
  Core::DebugQel::LogError(line, Core::DebugQel::LogCategory::Multiplayer);
  _inputBytesWindow = _outputBytesWindow = 0;
  _windowStart = now;
}

}  // namespace Qel::Quarvo
