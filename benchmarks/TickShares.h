// Measures which class of the game takes how much of a tick. It puts a mark before each handler of the clock; the
// handlers stay where they were, and may come and go. Main thread.
#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <vector>

#include "core/signals/Signal.h"

namespace Qel::Quarvo {

class TickShares {
 public:
  explicit TickShares(Core::Signal<int64_t>& ticks);
  ~TickShares();
  TickShares(const TickShares&) = delete;

  void Print(std::FILE* to) const;  // mean milliseconds of each class of handlers

 private:
  struct Mark {
    TickShares& Owner;
    std::string Class;  // class of the next handler; empty after the last one
    int64_t Nanoseconds = 0;
    void Begin(int64_t tick);
  };

  Core::Signal<int64_t>& _ticks;
  std::vector<std::unique_ptr<Mark>> _marks;
  Mark* _running = nullptr;
  int64_t _since = 0;
  int _count = 0;
};

}  // namespace Qel::Quarvo
