// A mutex for a few dozen instructions at a time: whoever finds it taken looks again for a moment before it sleeps.
#pragma once

#include <atomic>

namespace Qel::Core {

inline void PauseThread() {
#if defined(__x86_64__) || defined(__i386__)
  __builtin_ia32_pause();
#elif defined(__aarch64__)
  asm volatile("yield");
#endif
}

class ShortLock {
 public:
  void lock() {
    for (int i = 0; i < 100; i++) {
      int expected = FREE;
      if (_state.load(std::memory_order_relaxed) == FREE &&
          _state.compare_exchange_weak(expected, TAKEN, std::memory_order_acquire))
        return;
      PauseThread();
    }
    while (_state.exchange(AWAITED, std::memory_order_acquire) != FREE) _state.wait(AWAITED, std::memory_order_relaxed);
  }
  void unlock() {
    if (_state.exchange(FREE, std::memory_order_release) == AWAITED) _state.notify_one();
  }

 private:
  static constexpr int FREE = 0, TAKEN = 1, AWAITED = 2;

  std::atomic<int> _state = FREE;
};

}  // namespace Qel::Core
