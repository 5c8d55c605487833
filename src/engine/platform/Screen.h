// Size of the picture, whatever it is drawn into. Main thread only.
#pragma once
#include "engine/base/Event.h"
#include "engine/platform/PixelSize.h"

namespace Qel::Engine::Screen {

PixelSize Size();
extern Event<PixelSize> Resized;
void SetVSync(int interval);

}  // namespace Qel::Engine::Screen
