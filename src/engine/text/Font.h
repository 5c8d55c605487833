// A chain of font files: the first one that has a letter draws it. Shaped by HarfBuzz, drawn by FreeType into one
// picture that all texts share. Main thread.
//
// Texts are measured in units of screens, so that a line breaks at the same word in every window; `size` is the height
// of a line. Letters made of pixels are enlarged by any factor: where one of their pixels is no whole number of the
// screen's, its edge is shaded by how much it covers.
//
// Little pictures can stand between the letters, coloured as they are: `<sprite=N>` in rich text.
//
// As an asset: Fonts/Name.fonts, a file name a line, looked for in the asset folder Fonts/ and then below the "fonts"
// folders of the system. Missing ones are passed over. Options behind a name:
//   pixels=16   a font made of pixels, so many to the height of a line
//   size=1.2    of a smooth font, so much larger than others
//   pitch=1.2   its lines stand that much farther apart, since its letters fill them
//   down=1      so many of our own font's pixels lower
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
  uint32_t Byte = 0;  // of the text, where its letter begins; glyphs that are drawn together share it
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

  // Adds the letters of a part of a line, which is read in one direction, in the order of the text. Those of one letter
  // stand as they are drawn, from left to right. No word mixes fonts where one of them has all its letters.
  void Shape(std::string_view line, size_t first, size_t end, bool isFromRight, float size, std::vector<Glyph>& out);
  float Pitch(const Glyph& glyph) const;  // line height as a multiple of the font size
  // `scale`: pixels of a unit. Thick letters lie behind others as their outline.
  GlyphPicture Draw(const Glyph& glyph, float size, float scale, bool isThick = false);

  static void SetSprites(std::vector<SpritePtr> sprites);  // by number; null where there is none
  static bool HasSprite(uint32_t number);
  static Glyph SpriteGlyph(uint32_t number, float size);  // a picture, with pixels as large as those of our letters

  static float Ascent(float size) { return size * 10 / 12; }  // above the base line
  static float Dot(float size) { return size / 12; }          // a pixel of the game's own letters

  static const TexturePtr& Sheet();  // its lower left pixel is white
  static uint32_t SheetVersion();    // another number when glyphs have moved: shape again

 private:
  Font();
  struct Face;
  Face* TakeWord(std::string_view text, size_t& at, size_t end);
  std::vector<std::unique_ptr<Face>> _faces;
};

// Letters of `text` that none of the fonts in these lines has. Needs no window.
std::u32string MissingLetters(const std::vector<std::string>& lines, std::string_view text);

void StartFonts();
void StopFonts();

}  // namespace Qel::Engine
