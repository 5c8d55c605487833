// Where the picture goes and where input comes from: a window of the desktop, or a picture in memory drawn by software.
// Main thread only.
#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "engine/base/Event.h"
#include "engine/base/Geometry.h"
#include "engine/platform/PixelSize.h"
#include "engine/platform/RawEvent.h"

namespace Qel::Engine {

// An OpenGL ES 3.0 context. Framebuffer 0 is the picture in both kinds and has 24 bits of depth and 8 of stencil.
class IGraphicsContext {
 public:
  virtual ~IGraphicsContext() = default;
  virtual void Present() = 0;  // shows the finished picture; off screen it stays readable
  virtual PixelSize Size() const = 0;
};

class IWindow : public IGraphicsContext {
 public:
  Event<const RawEvent&> Received;  // all input and window events, raised in Step::Events

  virtual void PollEvents() = 0;  // raises Received
  virtual bool IsMinimized() const = 0;
  virtual bool HasFocus() const = 0;
  virtual float PixelsPerInch() const = 0;

  virtual void SetVSync(int interval) = 0;  // how many display refreshes a frame lasts; 0: off
  virtual void SetIcon(PixelSize size, std::span<const uint8_t> rgba) = 0;  // rows from the bottom
  virtual void SetSize(PixelSize size) = 0;  // off screen up to the size it was opened with
  virtual void SetFullScreen(bool on) = 0;
  virtual bool IsFullScreen() const = 0;
  virtual void SetMayRest(bool on) = 0;  // whether the desktop may darken, lock and sleep
  virtual bool MayRest() const = 0;
  virtual void CapturePointer(bool on) = 0;            // hidden and held; only movements are reported
  virtual void SetTextInput(bool on) = 0;              // raises Text events and shows the keyboard of the device
  virtual void PlaceTextInput(const Rect& caret) = 0;  // in pixels from the bottom left
  virtual std::string Clipboard() const = 0;
  virtual void SetClipboard(const std::string& text) = 0;
};

// Both throw std::runtime_error with a sentence for the player.
std::unique_ptr<IWindow> OpenWindow(const std::string& title, PixelSize size, bool isFullScreen);
std::unique_ptr<IWindow> OpenOffscreen(PixelSize size);

}  // namespace Qel::Engine
