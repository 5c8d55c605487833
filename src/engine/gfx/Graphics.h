// Draws every frame: cameras by their order, then screens. Owns what lies on the graphics card.
// Made after the window and destroyed before it. Main thread.
#pragma once

#include <array>

#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "engine/gfx/gl/MeshPages.h"

namespace Qel::Engine {

class FrameLoop;
class IGraphicsContext;

class Graphics {
 public:
  // Without a context nothing is drawn, and everything else works.
  Graphics(FrameLoop& frames, IGraphicsContext* context);
  ~Graphics();
  Graphics(const Graphics&) = delete;

  static Gl::DrawFigures LastFrame();  // draw calls, triangles and memory of the last frame

  static Event<> Overlay;  // raised after the last camera: screens are drawn then

 private:
  void Draw();
  void Sweep();

  std::array<Subscription, 2> _hooks;
};

}  // namespace Qel::Engine
