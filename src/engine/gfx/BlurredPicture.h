// What has been drawn to the screen so far, small and out of focus: the backdrop of a screen. Main thread.
#pragma once
#include "engine/base/Vec.h"
#include "engine/gfx/Pointers.h"

namespace Qel::Engine {

class BlurredPicture {
 public:
  void Take(Vec2 pixels);      // from the screen of that size, while it is drawn; leaves the screen as the target
  TexturePtr Picture() const;  // null before the first

 private:
  RenderTargetPtr _shown, _spare;
  MaterialPtr _look;
};

}  // namespace Qel::Engine
