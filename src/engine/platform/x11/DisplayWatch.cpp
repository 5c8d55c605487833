// Alone in its folder, because the headers of X11 define words such as None.
#include "engine/platform/x11/DisplayWatch.h"

#include <SDL_syswm.h>
#include <poll.h>
#include <wayland-client-core.h>

#include <string>
#include <utility>

#include "engine/base/Log.h"

namespace Qel::Engine {

namespace {

int line = -1;        // to the display server
Window watched = {};  // of X11
bool isGone = false;

int OnLost(Display*) {
  isGone = true;
  return 0;
}
// Without these handlers Xlib calls exit(1): when the connection is lost, and when a request fails. A desktop that ends
// destroys the window first, and nobody could close a game that went on without one.
void GoOn(Display*, void*) {}
int OnError(Display* display, XErrorEvent* error) {
  if (error->resourceid == watched && (error->error_code == BadWindow || error->error_code == BadDrawable))
    isGone = true;
  static int last = 0;  // a request that fails in each frame is told once
  if (isGone || std::exchange(last, error->request_code) == error->request_code) return 0;
  char text[200];
  XGetErrorText(display, error->error_code, text, sizeof text);
  Log::Warning("X11 refuses request " + std::to_string(error->request_code) + ": " + text);
  return 0;
}

}  // namespace

void WatchDisplay(SDL_Window* window) {
  line = -1;
  isGone = false;
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  if (!SDL_GetWindowWMInfo(window, &info)) return;
  if (info.subsystem == SDL_SYSWM_WAYLAND) line = wl_display_get_fd(info.info.wl.display);
  if (info.subsystem != SDL_SYSWM_X11) return;
  line = ConnectionNumber(info.info.x11.display);
  watched = info.info.x11.window;
  XSetErrorHandler(&OnError);
  XSetIOErrorHandler(&OnLost);
  XSetIOErrorExitHandler(info.info.x11.display, &GoOn, nullptr);
}

// Asks the line itself, too: software that draws finds out in the middle of a picture, and then needs half a minute.
bool IsDisplayGone() {
  if (isGone || line < 0) return isGone;
  pollfd end{line, 0, 0};
  isGone = poll(&end, 1, 0) > 0;
  return isGone;
}

}  // namespace Qel::Engine
