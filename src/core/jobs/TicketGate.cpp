/*
 * Hands out job tickets to workers that spin briefly, then sleep. Lookers and tickets share one
 * atomic word, so a single read compares them; the sleep and wake counters change under the lock.
 */
#include "core/jobs/TicketGate.h"

#include <chrono>

#include "core/jobs/ShortLock.h"

namespace Qel::Core {

namespace {

constexpr std::chrono::microseconds PATIENCE{50};

}  // namespace

void TicketGate::Add(int tickets) {
  auto added = static_cast<uint64_t>(tickets);
  CallHelp(_state.fetch_add(added) + added);
}

void TicketGate::CallHelp(uint64_t state) {
  // With 3 tickets and 1 looker a sleeper is woken; with 1 and 1 the looker suffices. A wake still
  // pending also holds back the next.
  if ((state & (LOOKER - 1)) <= state / LOOKER || _sleepers.load() == 0 || _wakes.load() > 0) return;
  std::lock_guard lock(_lock);
  if (_sleepers == 0 || _wakes > 0) return;
  _sleepers--;
  _wakes++;
  _bell.notify_one();
}

bool TicketGate::TryTake(uint64_t state) {
  while (state & (LOOKER - 1)) {
    // One exchange takes the ticket and ends the looking; a failed one reloads state.
    uint64_t left = state - LOOKER - 1;
    if (!_state.compare_exchange_weak(state, left)) continue;
    CallHelp(left);
    return true;
  }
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
      // Tested after the tickets, so those left are still taken once closed.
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
  _sleepers++;  // counted before the last look for tickets, so that no Add at that time is missed
  if (_state.load() & (LOOKER - 1) || _isClosed) {
    _sleepers--;
    return;
  }
  _bell.wait(lock, [this] { return _wakes > 0 || _isClosed; });
  // CallHelp has already taken a woken worker off _sleepers; one released by Close alone does that
  // itself.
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
