/*
 * Draws sprites and textures into the rectangle of their node. Image::Paint() works out which
 * shares of the rectangle the fill leaves, picks the picture of the state or its own, and then
 * takes one of four ways: plain rectangle, tiles, a single quad, or nine parts for a sprite with
 * borders. Shares from 0 to 1 are used throughout, so that the same cut can be applied to the
 * place and to the picture. RawImage draws one quad from a whole texture or a part of it.
 */
#include "engine/ui/Image.h"

#include <algorithm>
#include <cmath>

#include "engine/assets/Resources.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Sprite.h"
#include "engine/gfx/Texture.h"
#include "engine/scene/Template.h"
#include "engine/ui/Internal.h"

namespace Qel::Engine {
namespace {

Rect Part(const Rect& whole, float left, float bottom, float right, float top) {  // shares of `whole`
  return {whole.X + whole.Width * left, whole.Y + whole.Height * bottom, whole.Width * (right - left),
          whole.Height * (top - bottom)};
}

// Calls `draw(place, uv)` for each tile, from the bottom left on. The last ones may be cut.
template <class F>
void ForEachTile(const Rect& place, Vec2 tile, const Rect& uv, F draw) {
  // `tile` must be above 0 on both axes, or the loops do not end. With a width of 80.03 and tiles
  // of 40, the rest of 0.03 is left out and two tiles are drawn.
  constexpr float SLIVER = 0.05f;  // units: a remainder smaller than this gets no tile
  for (float y = 0; y < place.Height - SLIVER; y += tile.y)
    for (float x = 0; x < place.Width - SLIVER; x += tile.x) {
      // With a width of 100 and tiles of 40, the third one begins at 80, has a share of 0.5 and
      // shows the left half of the picture.
      const Vec2 share(std::min((place.Width - x) / tile.x, 1.0f), std::min((place.Height - y) / tile.y, 1.0f));
      draw({place.X + x, place.Y + y, tile.x * share.x, tile.y * share.y}, Part(uv, 0, 0, share.x, share.y));
    }
}

// Moves the borders of nine parts to the cuts, and those of the picture with them. All are shares.
void Cut(float (&place)[4], float (&picture)[4], float low, float high) {
  // Copies, because the loop overwrites both arrays while it still needs the old borders.
  const float from[] = {place[0], place[1], place[2], place[3]};
  const float to[] = {picture[0], picture[1], picture[2], picture[3]};
  for (int i = 0; i < 4; ++i) {
    // Borders at 0, 0.2, 0.8, 1 with the picture's at 0, 0.25, 0.75, 1, cut at 0.5: the third one
    // moves to 0.5, halfway through the middle part, and so to 0.5 in the picture. The last part
    // is left without width.
    const float at = std::clamp(from[i], low, high);
    const int part = at <= from[1] ? 0 : at <= from[2] ? 1 : 2;
    const float length = from[part + 1] - from[part];
    place[i] = at;
    // A part without length, as where a border is missing, has nothing to divide by and takes its
    // beginning.
    picture[i] = length > 0 ? to[part] + (to[part + 1] - to[part]) * (at - from[part]) / length : to[part];
  }
}

}  // namespace

void Image::SetPicture(SpritePtr sprite) { _sprite = std::move(sprite); }
void Image::SetMaterial(MaterialPtr material) { _material = std::move(material); }
void Image::SetFillAmount(float amount) { _fill = std::clamp(amount, 0.0f, 1.0f); }
Vec2 Image::PreferredSize(float) { return _sprite ? _sprite->Size() * PixelSize : Vec2(0); }

void Image::Paint(UiPainter& painter) {
  Rect place = Node().LocalRect();
  if (place.Width <= 0 || place.Height <= 0) return;  // its edges have left no room, as in an empty bar
  // The state's tint comes on top of the image's own, so a control can darken it without losing
  // the colour that was set.
  const Rgba8 tint = (_tint * _state).ToRgba8();
  float cut[4] = {0, 0, 1, 1};  // left, bottom, right, top
  if (_fill < 1) {
    if (_fill <= 0) return;
    bool isUpper = FillFrom == Fill::FromRight || FillFrom == Fill::FromTop;
    int side = FillFrom == Fill::FromLeft || FillFrom == Fill::FromRight ? 0 : 1;
    // A fill of 0.3 from the right moves the left cut to 0.7; from the bottom, it moves the upper
    // cut to 0.3.
    isUpper ? cut[side] = 1 - _fill : cut[side + 2] = _fill;
  }
  // Size, borders and texture below are those of the picture chosen here, which may differ from
  // state to state.
  const SpritePtr& sprite = _statePicture ? _statePicture : _sprite;
  if (!sprite) return painter.Quad(Part(place, cut[0], cut[1], cut[2], cut[3]), {}, tint, {}, _material);

  Rect uv = sprite->Uv();
  // The wish for the glint travels in the texture coordinates, so it must be added before parts
  // are taken from them.
  if (Shimmers) uv.Y += UiPainter::SHIMMER;
  const TexturePtr& texture = sprite->Picture();
  const Border& border = sprite->Edges();
  Vec2 size = sprite->Size();
  // A sprite pixel becomes a whole number of screen pixels.
  float pixel = std::max(std::round(PixelSize * painter.Unit()), 1.0f) / painter.Unit();
  // Tiling is decided before borders and aspect, so these have no effect on a tiled image.
  if (IsTiled) {
    const auto drawTile = [&](const Rect& at, const Rect& part) { painter.Quad(at, part, tint, texture, _material); };
    // With PixelSize 1 and 1.5 screen pixels to a unit, a sprite pixel takes 2 screen pixels, or
    // 1.33 units, and a sprite of 16 gives tiles of 21.33.
    Vec2 tile = size * pixel;
    for (int axis = 0; axis < 2; ++axis)  // an image as large as one tile: rounding must not add a gap or a second tile
      if (std::abs(place.Size()[axis] - size[axis] * PixelSize) < 0.5f) tile[axis] = place.Size()[axis];
    return ForEachTile(place, tile, uv, drawTile);
  }
  if (border == Border()) {
    if (CoversAll) {
      // The larger factor leaves no gap: a square sprite of 100 in 200 by 100 is doubled, and of
      // its height the middle half is shown, from 0.25 to 0.75.
      const float factor = std::max(place.Width / size.x, place.Height / size.y);
      const Vec2 share(place.Width / (size.x * factor), place.Height / (size.y * factor));
      return painter.Quad(place,
                          Part(uv, 0.5f - share.x / 2, 0.5f - share.y / 2, 0.5f + share.x / 2, 0.5f + share.y / 2),
                          tint, texture, _material);
    }
    if (KeepsAspect || IsNative) {
      // The smaller factor fits the whole sprite in: one of 50 by 50 in 200 by 100 becomes 100 by
      // 100 and begins 50 from the left. The native size does not depend on the rectangle and may
      // reach beyond it.
      const float factor = IsNative ? pixel : std::min(place.Width / size.x, place.Height / size.y);
      const Vec2 corner = place.Center() + ((IsNative ? Shift : Vec2(0)) - size / 2.0f) * factor;
      place = {corner.x, corner.y, size.x * factor, size.y * factor};
    }
    // Place and picture lose the same shares, so a half filled bar shows half of its picture
    // instead of a squeezed one.
    return painter.Quad(Part(place, cut[0], cut[1], cut[2], cut[3]), Part(uv, cut[0], cut[1], cut[2], cut[3]), tint,
                        texture, _material);
  }

  // Nine parts. Borders shrink together when there is no room for both.
  float shrink = std::min({1.0f, place.Width / std::max((border.Left + border.Right) * pixel, 1e-3f),
                           place.Height / std::max((border.Bottom + border.Top) * pixel, 1e-3f)});
  // Two borders of 10 in a width of 16 shrink by 0.8 to 8 each, and nothing is left between them.
  // The tiny lower limit above avoids a division by zero where a pair of borders is missing.
  float thick = pixel * shrink;
  float x[] = {0, border.Left * thick / place.Width, 1 - border.Right * thick / place.Width, 1};
  float y[] = {0, border.Bottom * thick / place.Height, 1 - border.Top * thick / place.Height, 1};
  // In the picture the borders keep their full size, even where they are drawn thinner: 4 of 16
  // pixels are 0.25.
  float u[] = {0, border.Left / size.x, 1 - border.Right / size.x, 1};
  float v[] = {0, border.Bottom / size.y, 1 - border.Top / size.y, 1};
  // Cut after the parts are laid out for the whole rectangle, so the borders do not change their
  // thickness as a bar fills.
  if (_fill < 1) {
    Cut(x, u, cut[0], cut[2]);
    Cut(y, v, cut[1], cut[3]);
  }
  painter.NineParts(place, x, y, uv, u, v, tint, texture, _material);
}

bool Image::SetField(std::string_view name, std::string_view value) {
  if (name == "sprite") {
    SetPicture(value.empty() ? nullptr : Resources::Load<Sprite>(value));
  } else if (name == "fill") {
    SetFillAmount(Fields::Number(value));
  } else if (name == "fillFrom") {
    // Any other word means from the left.
    FillFrom = value == "right"    ? Fill::FromRight
               : value == "bottom" ? Fill::FromBottom
               : value == "top"    ? Fill::FromTop
                                   : Fill::FromLeft;
  } else if (name == "keepAspect") {
    KeepsAspect = Fields::Flag(value);
  } else if (name == "coversAll") {
    CoversAll = Fields::Flag(value);
  } else if (name == "native") {
    IsNative = Fields::Flag(value);
  } else if (name == "shift") {
    const std::vector<float> n = Fields::Numbers(value, 2, 2);
    Shift = {n[0], n[1]};
  } else if (name == "tiled") {
    IsTiled = Fields::Flag(value);
  } else if (name == "pixelSize") {
    PixelSize = Fields::Number(value);
  } else if (name == "material") {
    SetMaterial(Resources::Load<Material>(value));
  } else {
    return Visual::SetField(name, value);
  }
  return true;
}

void RawImage::Paint(UiPainter& painter) {
  Rect place = Node().LocalRect();
  if (KeepsAspect && _texture) {
    // The aspect is that of the part in view: the left half of a texture of 512 by 256 is a
    // square.
    const Vec2 shown = Uv.Size() * Vec2(_texture->Width(), _texture->Height());
    const Vec2 size = shown * std::min(place.Width / shown.x, place.Height / shown.y);
    const Vec2 corner = place.Center() - size / 2.0f;
    place = {corner.x, corner.y, size.x, size.y};
  }
  painter.Quad(place, Uv, _tint.ToRgba8(), _texture, _material);
}

bool RawImage::SetField(std::string_view name, std::string_view value) {
  if (name != "keepAspect") return Visual::SetField(name, value);
  KeepsAspect = Fields::Flag(value);
  return true;
}

}  // namespace Qel::Engine
