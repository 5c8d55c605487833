/*
 * Remembers the followed window and the VSync interval, and copies the window's size and density
 * into the Device info, from which Size reads.
 */
#include "engine/platform/Screen.h"

#include "engine/platform/Device.h"
#include "engine/platform/Window.h"

namespace Qel::Engine::Screen {

namespace {

IWindow* followed = nullptr;
int vSync = 0;

}  // namespace

Event<PixelSize> Resized;

PixelSize Size() { return Device::Info().Screen; }

int VSync() { return vSync; }

void SetVSync(int interval) {
  vSync = interval;
  if (followed) followed->SetVSync(interval);
}

void Follow(IWindow* window) {
  followed = window;
  if (!window) return;
  DeviceInfo info = Device::Info();
  PixelSize size = window->Size();
  bool isNew = size != info.Screen;
  info.Screen = size;
  info.PixelsPerInch = window->PixelsPerInch();
  info.SafeArea = {0, 0, static_cast<float>(size.Width), static_cast<float>(size.Height)};
  Device::Replace(std::move(info));
  // Raised last, after Device has been given the new info, because a listener may call Size.
  if (isNew) Resized.Raise(size);
}

}  // namespace Qel::Engine::Screen
