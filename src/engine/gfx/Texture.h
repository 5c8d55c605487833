// A picture on the graphics card. Main thread.
#pragma once
#include <cstdint>
#include <span>

#include "engine/gfx/Pointers.h"

namespace Qel::Engine {

class Bitmap;

enum class Filter : uint8_t { Nearest, Linear };
enum class Wrap : uint8_t { Clamp, Repeat };

struct TextureOptions {
  Filter Magnify = Filter::Nearest;
  Wrap Edges = Wrap::Clamp;
  int MipLevels = 0;  // smaller copies below the picture itself; 4 keeps the cells of a 16-pixel atlas apart
};

// As an asset, a texture is Name.png (or .jpg). Beside it may stand
//   Name.tex        lines "filter nearest|linear", "wrap clamp|repeat", "mips N"
//   Name.mip1.png   and so on: hand-made smaller copies instead of computed ones
class Texture {
 public:
  static TexturePtr Create(const Bitmap& picture, TextureOptions options = {});
  static TexturePtr Create(std::span<const Bitmap> levels, TextureOptions options = {});  // each half the one before
  static TexturePtr White();                                                              // one white pixel
  ~Texture();
  Texture(const Texture&) = delete;
  Texture& operator=(const Texture&) = delete;

  void Update(const Bitmap& picture);                 // takes the new size
  void UpdatePart(const Bitmap& part, int x, int y);  // must lie inside; mipmaps stay as they are
  void SetOptions(TextureOptions options);            // a new number of mipmaps applies from the next Update on

  int Width() const { return _width; }
  int Height() const { return _height; }
  const TextureOptions& Options() const { return _options; }

 private:
  friend class RenderTarget;
  friend struct TextureAccess;
  Texture() = default;

  uint32_t _name = 0;  // of the GL object; 0 without graphics
  int _width = 0, _height = 0;
  TextureOptions _options;
};

}  // namespace Qel::Engine
