/*
 * Copies the screen into a small target and blurs it there, once across and once down in each
 * round. Take does all the work, and Picture hands out its last result. Two targets take turns as
 * source and destination; they are kept between calls and made anew only when the size changes.
 */
#include "engine/gfx/BlurredPicture.h"

#include <algorithm>

#include "engine/gfx/Internal.h"
#include "engine/gfx/Painter.h"

namespace Qel::Engine {
namespace {

constexpr int SMALLER = 4;
// Pixels of the small picture between the samples, round by round: wide ones first, then those that smooth them.
constexpr float STEPS[] = {2.5f, 1.5f, 1};

const PropertyId DIRECTION = Property("_Direction");

}  // namespace

TexturePtr BlurredPicture::Picture() const { return _shown ? _shown->Picture() : TexturePtr(); }

void BlurredPicture::Take(Vec2 pixels) {
  if (!Gl::IsReady()) return;
  // A screen of 1920 by 1080 becomes 480 by 270. Tiny screens still get one pixel.
  const int width = std::max(int(pixels.x) / SMALLER, 1), height = std::max(int(pixels.y) / SMALLER, 1);
  if (!_shown || _shown->Width() != width || _shown->Height() != height) {
    _shown = RenderTarget::Create(width, height);
    _spare = RenderTarget::Create(width, height);
  }
  if (!_look) _look = Material::Create("Blur");
  Gl::NoScissor();
  Gl::CopyPicture(0, int(pixels.x), int(pixels.y), TargetAccess::Framebuffer(*_shown), width, height);
  Gl::SetViewport(0, 0, width, height);
  const Vec2 size(width, height);
  for (const float step : STEPS)
    for (const Vec2 direction : {Vec2(step / size.x, 0), Vec2(0, step / size.y)}) {
      _look->Set(DIRECTION, Vec4(direction, 0, 0));
      Gl::BindTarget(TargetAccess::Framebuffer(*_spare));
      const ScreenBatch batch = WholePicture(size, _look, _shown->Picture());
      PaintScreen(std::span(&batch, 1), size);
      // What was just written is the source of the next pass, and after the last one it is the
      // result.
      std::swap(_shown, _spare);
    }
  Gl::BindTarget(0);
  Gl::SetViewport(0, 0, int(pixels.x), int(pixels.y));
}

}  // namespace Qel::Engine
