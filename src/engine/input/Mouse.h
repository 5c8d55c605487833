// The pointer. Free: the left button is finger 0 of the touch hub, the wheel scrolls. Captured, while playing: hidden
// and held, only movements are reported, and buttons count as actions. After a click with the free pointer the left one
// only counts 0.3 s later, if it is still held; after one in play the same button of the free pointer does nothing for as
// long. Main thread.
#pragma once
#include "engine/base/Vec.h"

namespace Qel::Engine::Mouse {

void Capture(bool on);  // a window without focus gives the pointer back until it has the focus again
bool IsCaptured();
Vec2 Delta();     // of this frame, in pixels
Vec2 Position();  // in pixels from the bottom left; the centre of the screen while captured

}  // namespace Qel::Engine::Mouse
