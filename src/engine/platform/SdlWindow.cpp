/*
 * Opens a desktop window with an OpenGL ES 3.0 context through SDL and turns SDL's events into
 * RawEvents. PollEvents empties the queue through Translate, which passes window, finger and pad
 * events on to helpers; what they raise goes out through Received. On the way, positions change
 * from SDL's units, counted from the top left, to pixels from the bottom left. Once the display
 * server is lost, PollEvents sets _isGone and asks for the program to close, and Present, polling
 * and Close no longer call SDL.
 */
#define SDL_MAIN_HANDLED
#include <SDL.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <stdexcept>
#include <unordered_map>
#include <utility>

#include "engine/base/Log.h"
#include "engine/platform/FrameFence.h"
#include "engine/platform/Window.h"
#include "engine/platform/x11/DisplayWatch.h"

namespace Qel::Engine {

namespace {

constexpr int TITLE_HEIGHT = 40;
constexpr Uint32 SUBSYSTEMS = SDL_INIT_VIDEO | SDL_INIT_GAMECONTROLLER;

// Left alone, SDL falls back to drivers that show nothing; that is fine only for those who asked for it.
bool InitSdl() {
  // A driver named in the environment is taken as it is, without looking for a display first.
  if (std::getenv("SDL_VIDEODRIVER")) return SDL_Init(SUBSYSTEMS) == 0;
  if (!std::getenv("DISPLAY") && !std::getenv("WAYLAND_DISPLAY")) return false;
  // Some Wayland desktops draw a title bar only for programs that speak X11.
  SDL_SetHint(SDL_HINT_VIDEODRIVER, "x11,wayland");
  // Without the pads the game can still be played.
  return SDL_Init(SUBSYSTEMS) == 0 || SDL_Init(SDL_INIT_VIDEO) == 0;
}

class SdlWindow final : public IWindow {
 public:
  SdlWindow(const std::string& title, PixelSize size, bool isFullScreen) {
    // SDL reads most of these hints while it starts or while it makes the window, so they have to
    // be set before InitSdl.
    SDL_SetMainReady();
    SDL_SetHint(SDL_HINT_APP_NAME, title.c_str());  // where the desktop lists who keeps the computer awake
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    // With these two at their defaults SDL may make mouse events out of touches, or touches out of
    // the mouse, and one tap could arrive twice.
    SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
    SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
    SDL_SetHint(SDL_HINT_VIDEO_MINIMIZE_ON_FOCUS_LOSS, "0");
    SDL_SetHint(SDL_HINT_IME_SHOW_UI, "1");                // shows the candidate list of the input method
    SDL_SetHint(SDL_HINT_IME_SUPPORT_EXTENDED_TEXT, "1");  // else more than ten Chinese letters come in pieces
    SDL_SetHint(SDL_HINT_VIDEO_X11_FORCE_EGL, "1");        // the only way to OpenGL ES with every driver
    if (!InitSdl()) {
      SDL_Quit();
      throw std::runtime_error("No window can be opened, because there is no display. Use --offscreen or --headless.");
    }

    // The window is not larger than the screen; the room above it is for the title.
    SDL_Rect room{};
    // If the bounds cannot be read, the wished size stays. With a usable area of 1920 x 1050, a
    // wish for 1920 x 1080 becomes 1920 x 1010.
    if (SDL_GetDisplayUsableBounds(0, &room) == 0)
      size = {std::min(size.Width, room.w), std::min(size.Height, room.h - TITLE_HEIGHT)};

    // The attributes count only for windows and contexts made after them.
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
    SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 24);
    SDL_GL_SetAttribute(SDL_GL_STENCIL_SIZE, 8);
    SDL_GL_SetAttribute(SDL_GL_ALPHA_SIZE, 0);  // with an alpha channel, the desktop may shine through
    _window = SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, size.Width, size.Height,
                               SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI |
                                   (isFullScreen ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0));
    if (_window) _context = SDL_GL_CreateContext(_window);
    // A null context stands for both failures, since without a window none is made. The error text
    // is read before Close, whose SDL calls could replace it. Close is called by hand because the
    // destructor does not run when the constructor throws.
    if (!_context) {
      Log::Info(std::string("The graphics system says: ") + SDL_GetError());
      Close();
      throw std::runtime_error("This machine offers no OpenGL ES 3.0, which the game draws with.");
    }
    WatchDisplay(_window);
    // The context is current by now, because SDL_GL_CreateContext makes it so.
    _fence.Begin();
    SDL_SetWindowMinimumSize(_window, 320, 240);
    // SDL 2 can start with text input switched on, and typing would then raise Text events before
    // anybody called SetTextInput.
    SDL_StopTextInput();
  }
  ~SdlWindow() override { Close(); }

  void Present() override {
    if (IsDisplayGone()) return;
    SDL_GL_SwapWindow(_window);
    _fence.Next();
  }
  PixelSize Size() const override {
    PixelSize size;
    // This size is in pixels; on dense displays the window size, in SDL's own units, can be
    // smaller.
    SDL_GL_GetDrawableSize(_window, &size.Width, &size.Height);
    return size;
  }

  void PollEvents() override {
    // Done in the first poll and not in the constructor, because nobody can listen to Received
    // before the window exists.
    if (!std::exchange(_hasKeymap, true)) TellKeymap();
    SDL_Event event;
    while (!IsDisplayGone() && SDL_PollEvent(&event)) Translate(event);
    // Only the first poll that finds the display gone gets past this line, so the two events below
    // are raised once. The loop above asks before each event, as the connection may break while
    // the queue is being emptied.
    if (!IsDisplayGone() || std::exchange(_isGone, true)) return;
    Log::Warning("The display is gone.");
    Raise({.What = RawEvent::Kind::CloseRequested});
    Raise({.What = RawEvent::Kind::Minimized});  // so that the last frames are not drawn
  }

  bool IsMinimized() const override { return SDL_GetWindowFlags(_window) & SDL_WINDOW_MINIMIZED; }
  bool HasFocus() const override { return SDL_GetWindowFlags(_window) & SDL_WINDOW_INPUT_FOCUS; }
  // Some screens tell a size of a few millimetres. None is lower than 2 inches: else a finger would miss by half of it.
  float PixelsPerInch() const override {
    float dpi = 0;
    // The index is negative on failure, and display 0 is used then.
    const int display = std::max(SDL_GetWindowDisplayIndex(_window), 0);
    if (SDL_GetDisplayDPI(display, &dpi, nullptr, nullptr) != 0 || dpi <= 0) return 96;
    SDL_Rect place;
    // The shorter side is taken to be at least 2 inches: with 1080 rows, a reported 2000 becomes
    // 540, while 110 stays 110.
    return SDL_GetDisplayBounds(display, &place) == 0 ? std::min(dpi, float(std::min(place.w, place.h)) / 2) : dpi;
  }

  void SetVSync(int interval) override { SDL_GL_SetSwapInterval(interval); }
  void SetIcon(PixelSize size, std::span<const uint8_t> rgba) override {
    SDL_Surface* picture = SDL_CreateRGBSurfaceWithFormat(0, size.Width, size.Height, 32, SDL_PIXELFORMAT_RGBA32);
    if (!picture) return;
    const size_t row = static_cast<size_t>(size.Width) * 4;
    // The rows come from the bottom but SDL keeps them from the top: at a height of 32, row 0 is
    // filled from row 31. They are copied one at a time because pitch may be larger than a row of
    // pixels.
    for (int y = 0; y < size.Height; ++y)
      std::memcpy(static_cast<uint8_t*>(picture->pixels) + static_cast<ptrdiff_t>(y) * picture->pitch,
                  rgba.data() + static_cast<size_t>(size.Height - 1 - y) * row, row);
    SDL_SetWindowIcon(_window, picture);
    SDL_FreeSurface(picture);
  }
  void SetSize(PixelSize size) override {
    if (!_isGone) SDL_SetWindowSize(_window, size.Width, size.Height);
  }
  void SetFullScreen(bool on) override {
    if (on != IsFullScreen() && !_isGone) SDL_SetWindowFullscreen(_window, on ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
  }
  bool IsFullScreen() const override { return SDL_GetWindowFlags(_window) & SDL_WINDOW_FULLSCREEN_DESKTOP; }
  void SetMayRest(bool on) override {
    if (!_isGone) on ? SDL_EnableScreenSaver() : SDL_DisableScreenSaver();
  }
  bool MayRest() const override { return SDL_IsScreenSaverEnabled(); }
  void CapturePointer(bool on) override {
    if (!_isGone) SDL_SetRelativeMouseMode(on ? SDL_TRUE : SDL_FALSE);
  }
  void SetTextInput(bool on) override {
    if (!_isGone) on ? SDL_StartTextInput() : SDL_StopTextInput();
  }
  // Turns the caret back into SDL's units, the reverse of what ToPixels does for input. SDL wants
  // the top edge: with a density of 2, a picture 1200 high and a caret at Y 100 with height 40,
  // that is (1200 - 100 - 40) / 2 = 530. A caret thinner than one unit still gets a width of 1.
  void PlaceTextInput(const Rect& caret) override {
    const float density = Density();
    const auto scaled = [density](float pixels) { return static_cast<int>(pixels / density); };
    const SDL_Rect place{scaled(caret.X), scaled(static_cast<float>(Size().Height) - caret.Y - caret.Height),
                         std::max(scaled(caret.Width), 1), scaled(caret.Height)};
    SDL_SetTextInputRect(&place);
  }
  std::string Clipboard() const override {
    // SDL allocates this text for the caller, so it is copied and then given back with SDL_free.
    char* text = SDL_GetClipboardText();
    std::string copy = text ? text : "";
    SDL_free(text);
    return copy;
  }
  void SetClipboard(const std::string& text) override { SDL_SetClipboardText(text.c_str()); }

 private:
  // Also runs after a failed start, so the window and the context may be null. The order matters:
  // the fence ends while its context still exists, the context goes before its window, and
  // SDL_Quit comes last because the calls above need SDL running.
  void Close() {
    if (IsDisplayGone()) return;  // without a display server SDL could hang; the end of the process frees everything
    for (auto& [id, pad] : _pads) SDL_GameControllerClose(pad);
    _fence.End();
    if (_context) SDL_GL_DeleteContext(_context);
    if (_window) SDL_DestroyWindow(_window);
    SDL_Quit();
  }

  // Window systems count points from the top left, and on dense displays in units larger than a pixel.
  float Density() const {
    int width = 0, height = 0;
    SDL_GetWindowSize(_window, &width, &height);
    // Pixels per SDL unit: 2 when a window 800 units wide is drawn with 1600 pixels. A width of 0
    // gives 1 and not a division by zero.
    return width > 0 ? static_cast<float>(Size().Width) / static_cast<float>(width) : 1;
  }
  // The - 1 makes the top row the highest valid one: with a density of 2 and a height of 1200, y =
  // 0 gives 1199 and y = 599 gives 1.
  Vec2 ToPixels(float x, float y) const {
    float density = Density();
    return {x * density, static_cast<float>(Size().Height) - 1 - y * density};
  }
  Vec2 ToPixels(int x, int y) const { return ToPixels(static_cast<float>(x), static_cast<float>(y)); }

  void Raise(RawEvent event) { Received.Raise(event); }

  void Translate(const SDL_Event& event) {
    using Kind = RawEvent::Kind;
    switch (event.type) {
      case SDL_QUIT:
        return Raise({.What = Kind::CloseRequested});
      case SDL_APP_LOWMEMORY:
        return Raise({.What = Kind::LowMemory});
      case SDL_WINDOWEVENT:
        return TranslateWindow(event.window);
      case SDL_KEYDOWN:
      case SDL_KEYUP:
        return Raise({.What = event.type == SDL_KEYDOWN ? Kind::KeyDown : Kind::KeyUp,
                      .IsRepeat = event.key.repeat != 0,
                      .Code = static_cast<uint16_t>(event.key.keysym.scancode)});
      case SDL_TEXTINPUT:
        return Raise({.What = Kind::Text, .Text = event.text.text});
      case SDL_TEXTEDITING:
        return Raise({.What = Kind::Composing, .Text = event.edit.text});
      case SDL_TEXTEDITING_EXT:
        // The string of this longer event belongs to whoever receives the event. Text holds its
        // own copy, so the original can be freed once the event has been raised.
        Raise({.What = Kind::Composing, .Text = event.editExt.text});
        return SDL_free(event.editExt.text);
      case SDL_KEYMAPCHANGED:
        return TellKeymap();
      case SDL_MOUSEMOTION: {
        // A movement is only scaled and turned over, without the offset of a position: with a
        // density of 2, 3 to the right and 4 down become (6, -8).
        float density = Density();
        return Raise({.What = Kind::PointerMove,
                      .Position = ToPixels(event.motion.x, event.motion.y),
                      .Delta = Vec2(event.motion.xrel, -event.motion.yrel) * density});
      }
      case SDL_MOUSEBUTTONDOWN:
      case SDL_MOUSEBUTTONUP:
        if (IsFinger(event.button)) return;
        // SDL counts buttons from 1, so left, middle and right (1, 2, 3) become 0, 1 and 2.
        return Raise({.What = event.type == SDL_MOUSEBUTTONDOWN ? Kind::PointerDown : Kind::PointerUp,
                      .Code = static_cast<uint16_t>(event.button.button - 1),
                      .Position = ToPixels(event.button.x, event.button.y)});
      case SDL_MOUSEWHEEL: {
        // With reversed scrolling SDL delivers opposite values and marks them as flipped; the sign
        // turns them back, so that y > 0 keeps its meaning.
        float sign = event.wheel.direction == SDL_MOUSEWHEEL_FLIPPED ? -1.0f : 1.0f;
        return Raise({.What = Kind::Wheel, .Delta = Vec2(event.wheel.preciseX, event.wheel.preciseY) * sign});
      }
      case SDL_FINGERDOWN:
      case SDL_FINGERMOTION:
      case SDL_FINGERUP:
        return TranslateFinger(event.tfinger);
      default:
        return TranslatePad(event);
    }
  }

  // While the pointer is captured, X11 also calls a finger on the screen the left button.
  bool IsFinger(const SDL_MouseButtonEvent& button) {
    constexpr Uint32 SAME_PRESS = 50;  // ms
    if (button.button != SDL_BUTTON_LEFT) return false;
    if (button.type == SDL_MOUSEBUTTONDOWN)
      _isFingerButton = _capturedFinger && button.timestamp - *_capturedFinger <= SAME_PRESS;
    return _isFingerButton;
  }

  // Adds one entry for each key in scancode order, so a reader finds a letter by its place. A
  // letter outside ASCII takes several bytes in UTF-8, so places have to be counted in characters
  // and not in bytes.
  void TellKeymap() {
    std::string letters;
    for (int place = SDL_SCANCODE_A; place <= SDL_SCANCODE_SLASH; ++place) {
      const SDL_Keycode key = SDL_GetKeyFromScancode(SDL_Scancode(place));
      // Leaves out control characters, the space, and keys that have no character, whose codes
      // carry the scancode bit. They become a space, which keeps the later places in line.
      const bool isLetter = key > ' ' && key != SDLK_DELETE && !(key & SDLK_SCANCODE_MASK);
      letters += isLetter ? SDL_GetKeyName(key) : " ";
    }
    Raise({.What = RawEvent::Kind::Keymap, .Text = letters});
  }

  void TranslateWindow(const SDL_WindowEvent& event) {
    using Kind = RawEvent::Kind;
    switch (event.event) {
      // SDL sends this one whether the program or the user changed the size. The event carries no
      // numbers; listeners ask Size.
      case SDL_WINDOWEVENT_SIZE_CHANGED:
        return Raise({.What = Kind::Resized});
      case SDL_WINDOWEVENT_MINIMIZED:
      case SDL_WINDOWEVENT_HIDDEN:
        return Raise({.What = Kind::Minimized});
      case SDL_WINDOWEVENT_RESTORED:
      case SDL_WINDOWEVENT_SHOWN:
      // Maximizing can bring back a minimized window, so it counts as visible again.
      case SDL_WINDOWEVENT_MAXIMIZED:
        return Raise({.What = Kind::Restored});
      case SDL_WINDOWEVENT_FOCUS_GAINED:
        return Raise({.What = Kind::FocusGained});
      case SDL_WINDOWEVENT_FOCUS_LOST:
        return Raise({.What = Kind::FocusLost});
      default:
        return;
    }
  }

  void TranslateFinger(const SDL_TouchFingerEvent& finger) {
    using Kind = RawEvent::Kind;
    // Kept for IsFinger, which compares the left button's time with it. The finger itself is still
    // reported as a touch below.
    if (finger.type == SDL_FINGERDOWN && SDL_GetRelativeMouseMode()) _capturedFinger = finger.timestamp;
    // SDL gives finger positions as fractions of the window from the top left: in 800 x 600
    // pixels, (0.25, 0.1) becomes (200, 540).
    Vec2 size(Size().Width, Size().Height);
    Kind kind = finger.type == SDL_FINGERDOWN ? Kind::TouchDown
                : finger.type == SDL_FINGERUP ? Kind::TouchUp
                                              : Kind::TouchMove;
    Raise({.What = kind,
           .Id = finger.fingerId,
           .Position = Vec2(finger.x, 1 - finger.y) * size,
           .Delta = Vec2(finger.dx, -finger.dy) * size});
  }

  void TranslatePad(const SDL_Event& event) {
    using Kind = RawEvent::Kind;
    switch (event.type) {
      case SDL_CONTROLLERDEVICEADDED:
        // When a pad is added, which is its index in the list of devices; when it is removed, and
        // in button and axis events, it is the instance id. So the id is looked up here and used
        // as the key from now on.
        if (SDL_GameController* pad = SDL_GameControllerOpen(event.cdevice.which)) {
          SDL_JoystickID id = SDL_JoystickInstanceID(SDL_GameControllerGetJoystick(pad));
          _pads[id] = pad;
          Raise({.What = Kind::PadConnected, .Id = id});
        }
        return;
      case SDL_CONTROLLERDEVICEREMOVED:
        // Pads that could not be opened are not in the map, so their removal is not reported
        // either.
        if (auto pad = _pads.find(event.cdevice.which); pad != _pads.end()) {
          SDL_GameControllerClose(pad->second);
          _pads.erase(pad);
          Raise({.What = Kind::PadGone, .Id = event.cdevice.which});
        }
        return;
      case SDL_CONTROLLERBUTTONDOWN:
      case SDL_CONTROLLERBUTTONUP:
        // PadButton lists its buttons in SDL's order up to Right, so the number is passed on
        // unchanged. Later SDL buttons have no name there and are dropped.
        if (event.cbutton.button > SDL_CONTROLLER_BUTTON_DPAD_RIGHT) return;
        return Raise({.What = event.type == SDL_CONTROLLERBUTTONDOWN ? Kind::PadDown : Kind::PadUp,
                      .Code = event.cbutton.button,
                      .Id = event.cbutton.which});
      case SDL_CONTROLLERAXISMOTION: {
        // SDL's range is -32768 to 32767, so the lowest value would come out just below -1 without
        // the limit.
        float value = std::max(static_cast<float>(event.caxis.value) / 32767, -1.0f);
        // SDL counts stick movement downwards as positive, so the two vertical axes change sign.
        // Triggers run from 0 to 32767 and keep theirs.
        bool isVertical =
            event.caxis.axis == SDL_CONTROLLER_AXIS_LEFTY || event.caxis.axis == SDL_CONTROLLER_AXIS_RIGHTY;
        return Raise({.What = Kind::PadMove,
                      .Code = event.caxis.axis,
                      .Id = event.caxis.which,
                      .Value = isVertical ? -value : value});
      }
      default:
        return;
    }
  }

  SDL_Window* _window = nullptr;
  bool _isGone = false;  // the connection to the display server is lost
  SDL_GLContext _context = nullptr;
  FrameFence _fence;
  bool _hasKeymap = false;                // the keyboard's letters have been reported
  std::optional<Uint32> _capturedFinger;  // when one last went down while the pointer was captured
  bool _isFingerButton = false;           // the left button that is down, or was last, is that finger
  // The opened pads by instance id. Each is closed when it is removed, or in Close if it is still
  // connected then.
  std::unordered_map<SDL_JoystickID, SDL_GameController*> _pads;
};

}  // namespace

// The constructor either finishes with a current context or throws, so the caller does not get a
// half-opened window.
std::unique_ptr<IWindow> OpenWindow(const std::string& title, PixelSize size, bool isFullScreen) {
  return std::make_unique<SdlWindow>(title, size, isFullScreen);
}

}  // namespace Qel::Engine
