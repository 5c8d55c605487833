/*
 * Pairs a colour texture with a depth texture under one framebuffer for drawing, and copies pixels
 * back from it or from the screen, which is framebuffer 0. Both kinds of reading share ReadFrom. A
 * target with mips needs TargetAccess::Finish once drawing is done, since drawing changes only the
 * full-sized level.
 */
#include "engine/gfx/RenderTarget.h"

#include <algorithm>
#include <bit>

#include "engine/gfx/Internal.h"
#include "engine/platform/Screen.h"

namespace Qel::Engine {
namespace {

Bitmap ReadFrom(uint32_t framebuffer, int width, int height, std::optional<Rect> part) {
  int left = 0, bottom = 0, right = width, top = height;
  if (part) {
    left = std::clamp(RoundToInt(part->X), 0, width);
    bottom = std::clamp(RoundToInt(part->Y), 0, height);
    // Clamped from `left` rather than 0, so the width can't be negative: in a picture 100 wide, a
    // part from 90 to 120 reads 90 to 100, and one that starts at 120 is empty and reads nothing.
    right = std::clamp(RoundToInt(part->X + part->Width), left, width);
    top = std::clamp(RoundToInt(part->Y + part->Height), bottom, height);
  }
  Bitmap picture(right - left, top - bottom, {0, 0, 0, 0});
  if (!picture.IsEmpty())
    Gl::ReadPixels(framebuffer, left, bottom, picture.Width(), picture.Height(), picture.Pixels().data());
  return picture;
}

}  // namespace

RenderTargetPtr RenderTarget::Create(int width, int height, bool mips) {
  RenderTargetPtr target(new RenderTarget);
  target->_width = width = std::clamp(width, 1, 8192);
  target->_height = height = std::clamp(height, 1, 8192);
  target->_mips = mips;
  // Halvings down to one pixel: 300 has 9 bits, so 8 levels lie below the picture.
  int levels = mips ? std::bit_width(static_cast<unsigned>(std::max(width, height))) - 1 : 0;
  target->_texture = TextureAccess::ToDrawInto(width, height, {.Magnify = Filter::Linear, .MipLevels = levels});
  target->_depth = TextureAccess::OfDepth(width, height);
  target->_framebuffer = Gl::CreateTarget(TextureAccess::Name(*target->_texture), TextureAccess::Name(*target->_depth));
  return target;
}

RenderTarget::~RenderTarget() { Gl::DeleteTarget(_framebuffer); }

Bitmap RenderTarget::Read(std::optional<Rect> part) const { return ReadFrom(_framebuffer, _width, _height, part); }

void TargetAccess::Finish(const RenderTarget& t) {
  if (t._mips) Gl::MakeMips(TextureAccess::Name(*t._texture));
}

namespace Screen {

Bitmap Capture() {
  PixelSize size = Size();
  return ReadFrom(0, size.Width, size.Height, {}).WithChannels(3);
}

}  // namespace Screen
}  // namespace Qel::Engine
