#include "core/jobs/TicketGate.h"

#include <algorithm>
#include <chrono>

#include "core/jobs/ShortLock.h"

namespace Qel::Core {

namespace {

constexpr std::chrono::microseconds PATIENCE{50};

}  // namespace

void TicketGate::Add(int tickets) {
  uint64_t old = _state.fetch_add(static_cast<uint64_t>(tickets));
  auto waiting = static_cast<int64_t>(old & (LOOKER - 1)) + tickets, lookers = static_cast<int64_t>(old / LOOKER);
  if (waiting <= lookers || _sleepers.load() == 0) return;
  std::lock_guard lock(_lock);
  auto called = static_cast<int>(std::min<int64_t>({waiting - lookers, _sleepers.load(), tickets}));
  _sleepers -= called;
  _wakes += called;
  for (int i = 0; i < called; i++) _bell.notify_one();
}

bool TicketGate::TryTake(uint64_t state) {
  while (state & (LOOKER - 1))
    if (_state.compare_exchange_weak(state, state - LOOKER - 1)) return true;
  return false;
}

bool TicketGate::Take() {
  for (;;) {
    auto end = std::chrono::steady_clock::now() + PATIENCE;
    do {
      for (int i = 0; i < 16; i++) {
        if (TryTake(_state.load(std::memory_order_relaxed))) return true;
        PauseThread();
      }
      if (_isClosed.load(std::memory_order_relaxed)) {
        _state -= LOOKER;
        return false;
      }
    } while (std::chrono::steady_clock::now() < end);
    _state -= LOOKER;
    Sleep();
    _state += LOOKER;
  }
}

void TicketGate::Sleep() {
  std::unique_lock lock(_lock);
  _sleepers++;  // from here on Add sees us; what it added before, we see
  if (_state.load() & (LOOKER - 1) || _isClosed) {
    _sleepers--;
    return;
  }
  _bell.wait(lock, [this] { return _wakes > 0 || _isClosed; });
  if (_wakes > 0)
    _wakes--;
  else
    _sleepers--;
}

void TicketGate::Open() {
  _state = 0;
  _sleepers = _wakes = 0;
  _isClosed = false;
}

void TicketGate::Close() {
  std::lock_guard lock(_lock);
  _isClosed = true;
  _bell.notify_all();
}

}  // namespace Qel::Core
