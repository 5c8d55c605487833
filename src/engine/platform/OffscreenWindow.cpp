/*
 * Draws into an off-screen EGL surface with Mesa's software renderer, so that pictures can be made
 * without a display. The constructor runs Create, which leaves an OpenGL ES 3 context current on
 * the calling thread; Close undoes it, from the destructor as well as after a failed start. No
 * input arrives: the other window calls keep plain state or do nothing, and the one event raised
 * is Resized, from SetSize. The surface keeps its opening size for life, while the reported size
 * may be smaller.
 */
#include <epoxy/egl.h>

#include <algorithm>
#include <cstdlib>
#include <stdexcept>
#include <utility>

#include "engine/platform/FrameFence.h"
#include "engine/platform/Window.h"

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
// Drivers stay loaded, or what they do could not be told from what the program does.
extern "C" int dlclose(void*) noexcept { return 0; }
#endif

namespace Qel::Engine {

namespace {

class OffscreenWindow final : public IWindow {
 public:
  explicit OffscreenWindow(PixelSize size) : _size(size) {
    // The same picture on every machine, whatever its graphics card.
    setenv("LIBGL_ALWAYS_SOFTWARE", "true", 1);
    // The destructor does not run for an object whose constructor throws, so whatever Create had
    // made by then is released here. The variable above has to be set before this point, because
    // Mesa reads it while it starts up.
    try {
      Create();
    } catch (...) {
      Close();
      throw;
    }
  }
  ~OffscreenWindow() override { Close(); }

  // Nobody else would wait for the renderer, and its commands would pile up.
  void Present() override { _fence.Next(); }
  PixelSize Size() const override { return _size; }

  void PollEvents() override {}
  bool IsMinimized() const override { return false; }
  bool HasFocus() const override { return true; }
  float PixelsPerInch() const override { return 96; }

  void SetVSync(int) override {}
  void SetIcon(PixelSize, std::span<const uint8_t>) override {}
  void SetSize(PixelSize size) override {
    // The surface cannot grow, so each side is cut to the opening size on its own: opened at 800 x
    // 600, a wish for 1024 x 500 gives 800 x 500. The event is raised even when the size stays the
    // same.
    _size = {std::min(size.Width, _largest.Width), std::min(size.Height, _largest.Height)};
    Received.Raise({.What = RawEvent::Kind::Resized});
  }
  void SetFullScreen(bool on) override { _isFullScreen = on; }
  bool IsFullScreen() const override { return _isFullScreen; }
  void SetMayRest(bool on) override { _mayRest = on; }
  bool MayRest() const override { return _mayRest; }
  void CapturePointer(bool) override {}
  void SetTextInput(bool) override {}
  void PlaceTextInput(const Rect&) override {}
  std::string Clipboard() const override { return _clipboard; }
  void SetClipboard(const std::string& text) override { _clipboard = text; }

 private:
  static void Require(bool isThere) {
    if (!isThere)
      throw std::runtime_error("Drawing without a display needs the software renderer of Mesa, which is missing here.");
  }

  void Create() {
    // Without a display this looks among the client extensions, which can be asked for before
    // anything is initialised.
    Require(epoxy_has_egl_extension(EGL_NO_DISPLAY, "EGL_MESA_platform_surfaceless"));
    _display = eglGetPlatformDisplayEXT(EGL_PLATFORM_SURFACELESS_MESA, nullptr, nullptr);
    Require(_display != EGL_NO_DISPLAY && eglInitialize(_display, nullptr, nullptr) && eglBindAPI(EGL_OPENGL_ES_API));
    Require(epoxy_has_egl_extension(_display, "EGL_KHR_fence_sync"));

    const EGLint format[] = {EGL_SURFACE_TYPE,
                             EGL_PBUFFER_BIT,
                             EGL_RENDERABLE_TYPE,
                             EGL_OPENGL_ES3_BIT,
                             EGL_RED_SIZE,
                             8,
                             EGL_GREEN_SIZE,
                             8,
                             EGL_BLUE_SIZE,
                             8,
                             EGL_ALPHA_SIZE,
                             8,
                             EGL_DEPTH_SIZE,
                             24,
                             EGL_STENCIL_SIZE,
                             8,
                             EGL_NONE};
    EGLConfig config = nullptr;
    EGLint count = 0;
    // eglChooseConfig also succeeds when nothing matches, and then count is 0.
    Require(eglChooseConfig(_display, format, &config, 1, &count) && count > 0);
    const EGLint area[] = {EGL_WIDTH, _size.Width, EGL_HEIGHT, _size.Height, EGL_NONE};
    const EGLint version[] = {EGL_CONTEXT_MAJOR_VERSION, 3, EGL_CONTEXT_MINOR_VERSION, 0, EGL_NONE};
    _surface = eglCreatePbufferSurface(_display, config, area);
    _context = eglCreateContext(_display, config, EGL_NO_CONTEXT, version);
    Require(_surface != EGL_NO_SURFACE && _context != EGL_NO_CONTEXT);
    Require(eglMakeCurrent(_display, _surface, _surface, _context));
    _fence.Begin();
  }

  // Copes with a start that stopped halfway: without a display there is nothing to undo, and the
  // context and the surface are each checked on their own.
  void Close() {
    if (_display == EGL_NO_DISPLAY) return;
    _fence.End();
    // EGL puts off destroying a context or surface that is still current, so both are let go
    // first. The fence is ended before that, while the context is still current.
    eglMakeCurrent(_display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    if (_context != EGL_NO_CONTEXT) eglDestroyContext(_display, _context);
    if (_surface != EGL_NO_SURFACE) eglDestroySurface(_display, _surface);
    eglTerminate(_display);
    eglReleaseThread();
  }

  // _largest copies _size, so _size has to stay declared before it: members are initialised in the
  // order of their declaration.
  PixelSize _size, _largest = _size;
  EGLDisplay _display = EGL_NO_DISPLAY;
  EGLSurface _surface = EGL_NO_SURFACE;
  EGLContext _context = EGL_NO_CONTEXT;
  FrameFence _fence;
  std::string _clipboard;
  bool _isFullScreen = false, _mayRest = true;
};

}  // namespace

std::unique_ptr<IWindow> OpenOffscreen(PixelSize size) { return std::make_unique<OffscreenWindow>(size); }

}  // namespace Qel::Engine
