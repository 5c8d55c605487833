// A chain of font files: the first one that has a letter draws it. Shaped by HarfBuzz, drawn by FreeType into one
// picture that all texts share. Main thread.
//
// Texts are measured in units of screens, so that a line breaks at the same word in every window; `size` is the height
// of a line. Letters made of pixels are enlarged by any factor: where one of their pixels is no whole number of the
// screen's, its edge is shaded by how much it covers.
//
// As an asset: Fonts/Name.fonts, a file name a line, looked for in the asset folder Fonts/ and then below the "fonts"
// folders of the system. Missing ones are passed over. Options behind a name:
//   pixels=16   an outline font made of pixels, so many to the height of a line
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
  float Advance = 0;  // units, to the next pen place
  Vec2 Offset{0};     // units, from the pen on the base line
  uint32_t Byte = 0;  // of the text, where its letter begins
  uint32_t Id = 0, Face = 0;
};

struct GlyphPicture {
  Rect Place;  // pixels, from the pen on the base line; empty for spaces
  Rect Uv;     // within Font::Sheet()
};

class Font {
 public:
  static FontPtr Default();  // Fonts/Default
  static FontPtr FromFiles(const std::vector<std::string>& lines);
  ~Font();
  Font(const Font&) = delete;

  void Shape(std::string_view text, float size, std::vector<Glyph>& out);  // one line of one direction
  // `scale`: pixels of a unit. Thick letters lie behind others as their outline.
  GlyphPicture Draw(const Glyph& glyph, float size, float scale, bool isThick = false);
  static float Ascent(float size) { return size * 10 / 12; }  // above the base line
  static float Dot(float size) { return size / 12; }          // a pixel of the game's own letters

  static const TexturePtr& Sheet();  // its lower left pixel is white
  static uint32_t SheetVersion();    // another number when glyphs have moved: shape again

 private:
  Font();
  struct Face;
  Face* FaceOf(uint32_t letter);
  std::vector<std::unique_ptr<Face>> _faces;
};

void StartFonts();
void StopFonts();

}  // namespace Qel::Engine
