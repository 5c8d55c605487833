// The pointer. Free: the left button is finger 0 of the touch hub, the wheel scrolls. Captured, while playing: hidden
// and held, only movements are reported, and buttons count as actions. For 0.3 s after a click that has freed or
// captured it, the next one with that button does nothing, unless the mouse has been moved. While it is free, each of
// these begins that time anew; in play one counts as soon as it is held for so long. Main thread.
#pragma once
#include "engine/base/Vec.h"

namespace Qel::Engine::Mouse {

void Capture(bool on);  // a window without focus gives the pointer back until it has the focus again
bool IsCaptured();
void LetGo();     // of the left button, as if the player did; only while the pointer is free
void EndPause();  // after such a click: the next one counts at once
bool ClicksOn();  // in play: the button that is down goes on with the clicks that have captured the pointer
Vec2 Delta();     // of this frame, in pixels
Vec2 Position();  // in pixels from the bottom left; the centre of the screen while captured

}  // namespace Qel::Engine::Mouse
