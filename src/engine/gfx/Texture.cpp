/*
 * Creates textures, fills them and sets how they are sampled. Update sends a picture as level 0
 * and computes the smaller levels on the processor with Halved, while the overload for several
 * levels sends each as given. TextureAccess makes those that start without pixels, for drawing and
 * for depth. Each Texture owns its GL object, and keeps its size and options even when there is
 * none.
 */
#include "engine/gfx/Texture.h"

#include <algorithm>

#include "engine/assets/Bitmap.h"
#include "engine/base/Log.h"
#include "engine/gfx/Internal.h"

namespace Qel::Engine {
namespace {

// Half the size. Colours count by their alpha, else clear pixels would draw dark rims around leaves.
Bitmap Halved(const Bitmap& from) {
  // An odd size is rounded down: 5 pixels become 2 and the last column isn't read. A side of 1
  // stays 1, and the min() calls below then take the same pixel twice.
  int width = std::max(from.Width() / 2, 1), height = std::max(from.Height() / 2, 1), channels = from.Channels();
  Bitmap out(width, height, {}, channels);
  auto pixels = from.Pixels();
  uint8_t* to = out.Pixels().data();
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x, to += channels) {
      int left = std::min(x * 2, from.Width() - 1), right = std::min(x * 2 + 1, from.Width() - 1);
      int low = std::min(y * 2, from.Height() - 1), high = std::min(y * 2 + 1, from.Height() - 1);
      const uint8_t* corners[] = {&pixels[(size_t(low) * from.Width() + left) * channels],
                                  &pixels[(size_t(low) * from.Width() + right) * channels],
                                  &pixels[(size_t(high) * from.Width() + left) * channels],
                                  &pixels[(size_t(high) * from.Width() + right) * channels]};
      // One opaque pixel of 200 beside three clear black ones: the sum is 51000 and alpha 255, so
      // the colour stays 200 while the alpha becomes 64. Where all four are clear, the plain
      // average avoids a division by zero.
      int sums[3] = {}, plain[3] = {}, alpha = 0;
      for (const uint8_t* p : corners) {
        int a = channels == 4 ? p[3] : 255;
        for (int c = 0; c < 3; ++c) sums[c] += p[c] * a, plain[c] += p[c];
        alpha += a;
      }
      for (int c = 0; c < 3; ++c)
        to[c] = static_cast<uint8_t>(alpha ? (sums[c] + alpha / 2) / alpha : (plain[c] + 2) / 4);
      if (channels == 4) to[3] = static_cast<uint8_t>((alpha + 2) / 4);
    }
  return out;
}

}  // namespace

TexturePtr Texture::Create(const Bitmap& picture, TextureOptions options) {
  TexturePtr texture(new Texture);
  texture->_name = Gl::CreateTexture();
  texture->_options = options;
  texture->Update(picture);
  return texture;
}

TexturePtr Texture::Create(std::span<const Bitmap> levels, TextureOptions options) {
  if (levels.empty()) return Create(Bitmap(1, 1), options);
  TexturePtr texture(new Texture);
  texture->_name = Gl::CreateTexture();
  texture->_options = options;
  // The count of pictures overrides the option: 5 pictures give MipLevels 4.
  texture->_options.MipLevels = static_cast<int>(levels.size()) - 1;
  texture->_width = levels[0].Width();
  texture->_height = levels[0].Height();
  texture->SetOptions(texture->_options);
  for (size_t i = 0; i < levels.size(); ++i)
    Gl::SetTextureLevel(texture->_name, static_cast<int>(i), levels[i].Width(), levels[i].Height(),
                        levels[i].Channels(), levels[i].Pixels().data());
  return texture;
}

// Only notes size and options; the name stays 0 until the caller makes a GL object.
TexturePtr TextureAccess::WithoutPixels(int width, int height, const TextureOptions& options) {
  TexturePtr texture(new Texture);
  texture->_width = width;
  texture->_height = height;
  texture->_options = options;
  return texture;
}

TexturePtr TextureAccess::ToDrawInto(int width, int height, const TextureOptions& options) {
  TexturePtr texture = WithoutPixels(width, height, options);
  texture->_name = Gl::CreateTexture();
  texture->SetOptions(options);
  // Storage for every level, since a texture sampled with mipmaps is incomplete while one is
  // missing. Of 256 x 64 with 8 levels, level 7 is 2 x 1.
  for (int level = 0; level <= options.MipLevels; ++level)
    Gl::SetTextureLevel(texture->_name, level, std::max(width >> level, 1), std::max(height >> level, 1), 4, nullptr);
  return texture;
}

TexturePtr TextureAccess::OfDepth(int width, int height) {
  TexturePtr texture = WithoutPixels(width, height, {});
  texture->_name = Gl::CreateTexture();
  Gl::MakeDepthTexture(texture->_name, width, height);
  return texture;
}

TexturePtr Texture::White() { return Create(Bitmap(1, 1, {255, 255, 255, 255})); }

Texture::~Texture() { Gl::DeleteTexture(_name); }

void Texture::Update(const Bitmap& picture) {
  // The old picture and size remain.
  if (picture.IsEmpty()) {
    Log::Error("A texture got an empty picture");
    return;
  }
  _width = picture.Width();
  _height = picture.Height();
  while (_options.MipLevels > 0 && std::max(_width, _height) >> _options.MipLevels == 0) --_options.MipLevels;
  // The loop above has cut levels that the picture has no pixels for: 16 pixels with 6 levels
  // asked end at level 4, which is 1 pixel. SetOptions has to follow it, because it tells GL the
  // last level to expect.
  SetOptions(_options);
  if (!_name) return;
  Gl::SetTextureLevel(_name, 0, _width, _height, picture.Channels(), picture.Pixels().data());
  Bitmap smaller;
  for (int level = 1; level <= _options.MipLevels; ++level) {
    smaller = Halved(level == 1 ? picture : smaller);
    Gl::SetTextureLevel(_name, level, smaller.Width(), smaller.Height(), smaller.Channels(), smaller.Pixels().data());
  }
}

void Texture::UpdatePart(const Bitmap& part, int x, int y) {
  if (x < 0 || y < 0 || x + part.Width() > _width || y + part.Height() > _height) {
    Log::Error("A part lies outside its texture");
    return;
  }
  if (!part.IsEmpty())
    Gl::SetTexturePart(_name, x, y, part.Width(), part.Height(), part.Channels(), part.Pixels().data());
}

void Texture::SetOptions(TextureOptions options) {
  _options = options;
  Gl::SetTextureSampling(_name, options.Magnify == Filter::Linear, options.Edges == Wrap::Repeat, options.MipLevels);
}

}  // namespace Qel::Engine
