// Size of the picture, whatever it is drawn into. Main thread only.
#pragma once
#include "engine/base/Event.h"
#include "engine/platform/PixelSize.h"

namespace Qel::Engine {
class IWindow;
}

namespace Qel::Engine::Screen {

PixelSize Size();
extern Event<PixelSize> Resized;
int VSync();  // how many display refreshes a frame lasts; 0: VSync is off
void SetVSync(int interval);
void Follow(IWindow* window);  // for the application: takes over its size and density; null keeps the last ones

}  // namespace Qel::Engine::Screen
