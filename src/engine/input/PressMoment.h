// When somebody has pressed. A press belongs to what the player saw when he pressed: for a moment after one that has
// changed it, the next ones may still be meant for what was there before. Main thread.
#pragma once
#include "engine/frame/Time.h"

namespace Qel::Engine {

inline constexpr double DOUBLE_PRESS = 0.3;  // s; a press that follows sooner is the second half of a double one

class PressMoment {
 public:
  static PressMoment Now() { return {Time::Real(), Time::Frame()}; }

  // Frames count, too: a slow device may take longer than a double press to open a screen, which nobody has seen
  // before.
  // `ago`: asks for a press that has begun so many seconds ago.
  bool HasJustBeen(double ago = 0) const {
    return _frame > 0 && (Time::Real() - ago - _real < DOUBLE_PRESS || Time::Frame() - _frame < FRAMES);
  }

  PressMoment() = default;

 private:
  static constexpr uint64_t FRAMES = 3;

  PressMoment(double real, uint64_t frame) : _real(real), _frame(frame) {}

  double _real = 0;
  uint64_t _frame = 0;  // 0: never
};

}  // namespace Qel::Engine
