// Fingers on the screen, and the mouse while its pointer is free. Main thread; events are raised synchronously, and
// scripted tests raise them themselves. Positions are pixels from the bottom left.
//
// The hub does not decide what a touch means. A drag begins when the finger is farther from where it went down than
// 0.06 inch, or the mouse than 4 pixels; until then it rests, however it rolls and trembles. Every touch is reported,
// also those that a screen takes: ask Ui::IsOver at Down.
#pragma once
#include "engine/base/Event.h"
#include "engine/base/Vec.h"

namespace Qel::Engine {

struct TouchHub {
  Event<int, Vec2> Down;               // finger, position
  Event<int, Vec2, float> Stationary;  // finger, position, s since Down; in every frame in which it rests
  Event<int, Vec2, float> Up;          // finger, position, s held
  Event<int, Vec2, Vec2> DragBegin;    // finger, position, where it went down
  Event<int, Vec2, Vec2> DragMove;     // finger, position, movement since the last event
  Event<int, Vec2> DragEnd;            // after Up
  Event<float> Pinch;                  // change of the distance of two fingers in pixels; a wheel notch is 40

  bool IsTakenAway = false;  // during Up and DragEnd: not the player lifts the finger, the window has lost its focus
};

}  // namespace Qel::Engine
