// A chain of font files: the first one that has a letter draws it. Shaped by HarfBuzz, drawn by FreeType into one
// picture that all texts share. Main thread.
//
// As an asset: Fonts/Name.fonts, a file name a line, looked for in the asset folder Fonts/ and then below the "fonts"
// folders of the system. No font file belongs to the game; those of the usual packages are named. Missing ones are
// passed over. Fonts made of pixels are drawn in the sizes they hold and whole multiples of them. Options behind a
// name:
//   pixels=16   an outline font made of pixels of that size
#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Geometry.h"
#include "engine/gfx/Pointers.h"

namespace Qel::Engine {

class Font;
using FontPtr = std::shared_ptr<Font>;

struct Glyph {
  Rect Place;         // pixels, from the pen on the base line; empty for spaces
  Rect Uv;            // within Font::Sheet()
  float Advance = 0;  // to the next pen place
  uint32_t Byte = 0;  // of the text, where its letter begins
  float Dot = 1;      // size of one pixel of the font: how much bold letters are wider
};

class Font {
 public:
  static FontPtr Default();  // Fonts/Default
  static FontPtr FromFiles(const std::vector<std::string>& lines);
  ~Font();
  Font(const Font&) = delete;

  // One line of one direction. `pixels` is the height of the letters' square; pixel fonts take the nearest size.
  void Shape(std::string_view text, float pixels, std::vector<Glyph>& out);
  float Ascent(float pixels);  // of the first font: above the base line
  float LineHeight(float pixels);

  static const TexturePtr& Sheet();  // its lower left pixel is white
  static uint32_t SheetVersion();    // another number when glyphs have moved: shape again

 private:
  Font();
  struct Face;
  std::vector<std::unique_ptr<Face>> _faces;
};

void StartFonts();
void StopFonts();

}  // namespace Qel::Engine
