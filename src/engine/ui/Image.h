// A picture on a screen: a sprite, or a plain rectangle without one. A sprite with borders keeps its corners and
// stretches between them.
#pragma once
#include "engine/base/Geometry.h"
#include "engine/gfx/Pointers.h"
#include "engine/ui/Visual.h"

namespace Qel::Engine {

class Image : public Visual {
 public:
  enum class Fill : uint8_t { FromLeft, FromRight, FromBottom, FromTop };

  Image() { TakesTouches = true; }

  const SpritePtr& Picture() const { return _sprite; }
  void SetPicture(SpritePtr sprite);
  void SetMaterial(MaterialPtr material);           // instead of the usual one of screens; gets the sprite's texture
  void SetFillAmount(float amount);                 // 0..1: only that part is shown
  void SetStateTint(Color tint) { _state = tint; }  // for controls: multiplied with the colour
  void SetStatePicture(SpritePtr sprite) { _statePicture = std::move(sprite); }  // for controls; null: its own picture
  float FillAmount() const { return _fill; }

  bool KeepsAspect = false;
  bool CoversAll = false;  // keeps its aspect, fills the rectangle and crops the rest
  bool IsTiled = false;
  bool IsNative = false;  // in its own size, in the middle of the rectangle
  Vec2 Shift{0};          // of a native one, in pixels of the sprite: parts of one picture stay together in any window
  bool Shimmers = false;  // with the glint of enchanted items
  Fill FillFrom = Fill::FromLeft;
  float PixelSize = 1;  // units of one sprite pixel in borders, tiles and native size

  void Paint(UiPainter& painter) override;
  Vec2 PreferredSize(float width) override;
  bool SetField(std::string_view name, std::string_view value) override;

 private:
  SpritePtr _sprite, _statePicture;
  MaterialPtr _material;
  float _fill = 1;
  Color _state = WHITE;
};

// Shows any texture, live ones of render targets too.
class RawImage : public Visual {
 public:
  RawImage() { TakesTouches = true; }

  void SetTexture(TexturePtr texture) { _texture = std::move(texture); }
  void SetMaterial(MaterialPtr material) { _material = std::move(material); }
  Rect Uv{0, 0, 1, 1};
  bool KeepsAspect = false;

  void Paint(UiPainter& painter) override;
  bool SetField(std::string_view name, std::string_view value) override;

 private:
  TexturePtr _texture;
  MaterialPtr _material;
};

}  // namespace Qel::Engine
