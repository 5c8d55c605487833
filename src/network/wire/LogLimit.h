// Keeps whoever sends nonsense from filling the log: ten lines a second.
#pragma once

#include "engine/frame/Time.h"

namespace Qel::Quarvo {

class LogLimit {
 public:
  bool Allows() {
    const double now = Engine::Time::Real();
    if (now >= _next || now < _next - 1) _next = now + 1, _left = 10;  // a virtual clock may start again
    return _left-- > 0;
  }

 private:
  double _next = 0;
  int _left = 0;
};

}  // namespace Qel::Quarvo
