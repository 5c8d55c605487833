/*
 * Places an EGL fence behind the commands of each frame and keeps it until the next frame's fence
 * exists, then waits for the older one and destroys it.
 */
#include "engine/platform/FrameFence.h"

#include <epoxy/egl.h>

#include <utility>

namespace Qel::Engine {

void FrameFence::Begin() {
  EGLDisplay display = eglGetCurrentDisplay();
  // Otherwise _display stays null and Next() does nothing.
  if (display != EGL_NO_DISPLAY && epoxy_has_egl_extension(display, "EGL_KHR_fence_sync")) _display = display;
}

void FrameFence::Next() {
  if (!_display) return;
  EGLSync next = eglCreateSyncKHR(_display, EGL_SYNC_FENCE_KHR, nullptr);
  eglClientWaitSyncKHR(_display, next, EGL_SYNC_FLUSH_COMMANDS_BIT_KHR, 0);  // only sends the commands to the card
  // The first frame finds null here and passes at once.
  Wait(std::exchange(_last, next));
}

void FrameFence::End() { Wait(std::exchange(_last, nullptr)); }

void FrameFence::Wait(void* frame) const {
  if (!frame) return;
  eglClientWaitSyncKHR(_display, frame, 0, EGL_FOREVER_KHR);
  eglDestroySyncKHR(_display, frame);
}

}  // namespace Qel::Engine
