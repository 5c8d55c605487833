// The end of an X11 or Wayland display, which comes when the player logs out or the machine is shut down. The library
// of X11 would end the program at once, a picture drawn for Wayland would crash it, and with it would go what the
// player has built since the last save. Main thread only.
#pragma once

struct SDL_Window;

namespace Qel::Engine {

void WatchDisplay(SDL_Window* window);  // does nothing under other window systems
bool IsDisplayGone();  // from then on nobody answers: SDL's functions for windows and the pointer may wait for ever

}  // namespace Qel::Engine
