/*
 * Hands out parts of a texture as sprites and finds them in an atlas by name. Several sprites can
 * share one SheetPixels, so its file is decoded once for them all.
 */
#include "engine/gfx/Sprite.h"

#include "engine/gfx/Texture.h"

namespace Qel::Engine {

const Bitmap& SheetPixels::Get() {
  // The exchange empties _file, so decoding is tried once: bytes that can't be decoded leave an
  // empty bitmap for good.
  if (!_file.empty()) _pixels = Bitmap::Decode(std::exchange(_file, {})).value_or(Bitmap());
  return _pixels;
}

Sprite::Sprite(std::string name, TexturePtr texture, Rect pixels, Vec2 pivot, Border border,
               std::shared_ptr<SheetPixels> sheet)
    : _name(std::move(name)),
      _texture(std::move(texture)),
      _rect(pixels),
      _pivot(pivot),
      _border(border),
      _sheet(std::move(sheet)) {}

SpritePtr Sprite::FromTexture(TexturePtr texture) {
  Rect whole{0, 0, float(texture->Width()), float(texture->Height())};
  return std::make_shared<Sprite>("", std::move(texture), whole);
}

Rect Sprite::Uv() const {
  float width = static_cast<float>(_texture->Width()), height = static_cast<float>(_texture->Height());
  // In a texture 48 wide, a sprite that starts at 24 and is 12 wide gets X 0.5 and Width 0.25.
  return {_rect.X / width, _rect.Y / height, _rect.Width / width, _rect.Height / height};
}

Bitmap Sprite::Pixels() const {
  if (!_sheet) return {};
  return _sheet->Get().Cut(RoundToInt(_rect.X), RoundToInt(_rect.Y), RoundToInt(_rect.Width), RoundToInt(_rect.Height));
}

SpriteAtlas::SpriteAtlas(TexturePtr texture, std::vector<SpritePtr> sprites, std::string name)
    : _name(std::move(name)), _texture(std::move(texture)), _sprites(std::move(sprites)) {
  // When two sprites share a name, emplace keeps the first for Find; All still lists both.
  for (const SpritePtr& sprite : _sprites) _byName.emplace(sprite->Name(), sprite);
}

SpritePtr SpriteAtlas::Find(std::string_view name) const {
  auto found = _byName.find(name);
  return found == _byName.end() ? nullptr : found->second;
}

}  // namespace Qel::Engine
