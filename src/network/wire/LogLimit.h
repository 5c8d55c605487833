// Allows ten lines in the log a second, so that a player who sends invalid messages cannot fill it.
#pragma once

#include "engine/frame/Time.h"

namespace Qel::Quarvo {

class LogLimit {
 public:
  bool Allows() {
    const double now = Engine::Time::Real();
    if (now >= _next || now < _next - 1) _next = now + 1, _left = 10;  // the virtual clock may be reset
    return _left-- > 0;
  }

 private:
  double _next = 0;
  int _left = 0;
};

}  // namespace Qel::Quarvo
