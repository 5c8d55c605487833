// A picture that cameras draw into, RGBA8 with 24 bits of depth. Main thread.
#pragma once
#include <cstdint>
#include <optional>

#include "engine/assets/Bitmap.h"
#include "engine/base/Geometry.h"
#include "engine/gfx/Pointers.h"

namespace Qel::Engine {

class RenderTarget {
 public:
  static RenderTargetPtr Create(int width, int height, bool mips = false);
  ~RenderTarget();
  RenderTarget(const RenderTarget&) = delete;
  RenderTarget& operator=(const RenderTarget&) = delete;

  Bitmap Read(std::optional<Rect> part = {}) const;  // waits for the graphics card; clear without graphics
  const TexturePtr& Picture() const { return _texture; }
  const TexturePtr& Depth() const { return _depth; }  // for what is drawn over the picture (Camera::Overlay)
  int Width() const { return _width; }
  int Height() const { return _height; }

 private:
  friend struct TargetAccess;
  RenderTarget() = default;

  TexturePtr _texture, _depth;
  uint32_t _framebuffer = 0;
  int _width = 0, _height = 0;
  bool _mips = false;
};

namespace Screen {
Bitmap Capture();  // the finished picture of this frame: call it at the end of the frame
}

}  // namespace Qel::Engine
