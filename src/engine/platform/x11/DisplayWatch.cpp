// Alone in its folder, because the headers of X11 define words such as None.
#include "engine/platform/x11/DisplayWatch.h"

#include <SDL_syswm.h>
#include <poll.h>

namespace Qel::Engine {

namespace {

Display* watched = nullptr;
bool isGone = false;

int OnLost(Display*) {
  isGone = true;
  return 0;
}
void GoOn(Display*, void*) {}  // without this handler Xlib calls exit(1) when the connection is lost

}  // namespace

void WatchDisplay(SDL_Window* window) {
  watched = nullptr;
  isGone = false;
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return;
  watched = info.info.x11.display;
  XSetIOErrorHandler(&OnLost);
  XSetIOErrorExitHandler(watched, &GoOn, nullptr);
}

// Asks the line itself, too: software that draws finds out in the middle of a picture, and then needs half a minute.
bool IsDisplayGone() {
  if (isGone || !watched) return isGone;
  pollfd line{ConnectionNumber(watched), 0, 0};
  isGone = poll(&line, 1, 0) > 0;
  return isGone;
}

}  // namespace Qel::Engine
