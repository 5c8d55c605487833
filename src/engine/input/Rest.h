// Whether the player presses anything, whatever it means to the game. For screens that come by themselves while he
// still presses what he meant for something else. Main thread.
#pragma once
#include <cmath>
#include <cstdint>
#include <set>
#include <utility>

#include "engine/frame/Routine.h"
#include "engine/platform/RawEvent.h"

namespace Qel::Engine {

// Ends when he has pressed nothing for 1.5 s since it began, on any device, or after `longest` seconds.
Routine HandsRest(float longest = INFINITY);

class HeldKeys {  // and buttons, fingers, sticks; for the input system
 public:
  void Hear(const RawEvent& event);
  void EndFrame() { _hasPressed = false; }
  bool IsAny() const { return _hasPressed || !_held.empty(); }  // also what was down for less than a frame

 private:
  std::set<std::pair<RawEvent::Kind, int64_t>> _held;  // how it went down, and its code or finger
  bool _hasPressed = false;                            // in this frame
};

}  // namespace Qel::Engine
