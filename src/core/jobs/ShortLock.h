// A mutex for a few dozen instructions at a time: whoever finds it taken tries again for a moment before it sleeps.
#pragma once

#include <mutex>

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
    for (int i = 0; i < 200; i++) {
      if (_mutex.try_lock()) return;
      PauseThread();
    }
    _mutex.lock();
  }
  void unlock() { _mutex.unlock(); }

 private:
  std::mutex _mutex;
};

}  // namespace Qel::Core
