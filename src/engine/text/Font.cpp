/*
 * Turns UTF-8 text into placed glyphs, and glyphs into pictures on one texture that all fonts
 * share. Shape cuts a line into runs of one face with TakeWord and measures them at a fixed size,
 * so that advances don't depend on the window. Draw then renders a glyph for the real scale, or
 * finds it among those already on the sheet. A full sheet is emptied as a whole and its version
 * raised, after which places handed out earlier no longer hold. The shared state comes to life on
 * first use or with StartFonts and ends with StopFonts.
 */
#include "engine/text/Font.h"

#include <ft2build.h>
#include <hb-ft.h>
#include <hb.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <map>
#include <set>
#include <stdexcept>
#include <tuple>

#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include "engine/assets/Bitmap.h"
#include "engine/assets/Resources.h"
#include "engine/base/Log.h"
#include "engine/base/Utf8.h"
#include "engine/gfx/Sprite.h"
#include "engine/gfx/Texture.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"

namespace Qel::Engine {
namespace {

constexpr int SHEET_SIZE = 1024;
constexpr float SMOOTH_SIZE = 0.8f;  // size of outline fonts: their capitals are as high as the game's own
constexpr int MEASURE = 64;          // size in pixels at which outline fonts are measured, whatever size is drawn
constexpr uint32_t SPRITES = ~0u;    // face number of sprites, which come from no font
constexpr int SPRITE_DEPTH = 2;      // how far pictures reach below the base line, in pixels of the game's font

// Fills the texture in rows from left to right, each as high as its highest glyph, with a pixel
// left free between neighbours. Single glyphs are never removed: room comes back only when Clear
// empties everything.
struct GlyphSheet {
  TexturePtr Picture;
  uint32_t Version = 1;
  int X = 0, Y = 0, RowHeight = 0;
  std::map<std::tuple<const void*, int, uint32_t>, GlyphPicture> Places;  // face, size, glyph

  void Clear() {
    Bitmap empty(SHEET_SIZE, SHEET_SIZE, {255, 255, 255, 0});
    empty.Set(0, 0, {255, 255, 255, 255});  // for plain surfaces, which are then drawn together with texts
    Picture = Texture::Create(empty);
    Places.clear();
    // Starting at 1 keeps glyphs off the white pixel at 0, 0.
    X = Y = 1;
    RowHeight = 0;
    ++Version;
  }
  // False when the sheet is full.
  bool Add(const Bitmap& glyph, int& x, int& y) {
    // With X at 1000, a glyph 30 wide would pass 1024 and opens a new row; if the old row began at
    // 1 and was 20 high, the new one begins at 22.
    if (X + glyph.Width() + 1 > SHEET_SIZE) X = 1, Y += RowHeight + 1, RowHeight = 0;
    // The second test catches glyphs wider than any row: 1022 pixels is the widest that fits, and
    // also the highest.
    if (Y + glyph.Height() + 1 > SHEET_SIZE || glyph.Width() + 2 > SHEET_SIZE) return false;
    x = X, y = Y;
    Picture->UpdatePart(glyph, x, y);
    X += glyph.Width() + 1;
    RowHeight = std::max(RowHeight, glyph.Height());
    return true;
  }
  // Puts a glyph on the sheet. `left` and `bottom`: its lower left corner, seen from the pen.
  GlyphPicture Keep(const Bitmap& glyph, int left, int bottom) {
    int x = 0, y = 0;
    if (!Add(glyph, x, y)) {
      Clear();  // whoever shows text notices the new version and draws again
      // On an empty sheet this fails only for a glyph that is too large by itself, which then gets
      // an empty picture.
      if (!Add(glyph, x, y)) return {};
    }
    return {.Place = {float(left), float(bottom), float(glyph.Width()), float(glyph.Height())},
            .Uv = {float(x) / SHEET_SIZE, float(y) / SHEET_SIZE, float(glyph.Width()) / SHEET_SIZE,
                   float(glyph.Height()) / SHEET_SIZE}};
  }
};

// Stretches only the place on screen and leaves the part of the sheet as it is, so one stored
// picture serves every whole factor.
GlyphPicture Enlarged(GlyphPicture picture, float factor) {
  Rect& place = picture.Place;
  place = {place.X * factor, place.Y * factor, place.Width * factor, place.Height * factor};
  return picture;
}

struct FontState {
  FT_Library Library = nullptr;
  GlyphSheet Sheet;
  FontPtr Default;
  std::vector<SpritePtr> Sprites;
};
std::unique_ptr<FontState> state;

// StartFonts also creates the sheet's texture, so whatever comes through here needs graphics to be
// ready.
FontState& State() {
  if (!state) StartFonts();
  return *state;
}

// In order of preference: the game's own fonts hide those of the system with the same file name.
// Empty entries of the system's list are passed over, so "/a::/b" gives /a/fonts and /b/fonts.
std::vector<std::filesystem::path> FontFolders() {
  std::vector<std::filesystem::path> folders{Paths::Assets() / "Fonts"};
  const char* home = std::getenv("XDG_DATA_HOME");
  if (home && *home) folders.push_back(std::filesystem::path(home) / "fonts");
  const char* system = std::getenv("XDG_DATA_DIRS");
  std::string all = system && *system ? system : "/usr/local/share:/usr/share";
  for (size_t at = 0; at < all.size();) {
    size_t end = std::min(all.find(':', at), all.size());
    if (end > at) folders.push_back(std::filesystem::path(all.substr(at, end - at)) / "fonts");
    at = end + 1;
  }
  return folders;
}

// The file that a line names; empty when it is not installed.
std::string FileOf(const std::string& line) {
  const std::vector<std::filesystem::path> folders = FontFolders();
  // The name ends at the first space, where the options begin; so the name itself can't contain
  // one.
  const std::string name = line.substr(0, line.find(' '));
  for (const std::filesystem::path& folder : folders)
    if (std::string file = (folder / name).string(); Files::Exists(file)) return file;
  return {};
}

// Drops empty lines and those that begin with #. The last line counts without a line break too.
std::vector<std::string> ReadLines(std::string_view text) {
  std::vector<std::string> lines;
  while (!text.empty()) {
    const size_t end = std::min(text.find('\n'), text.size());
    const std::string_view line = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    if (!line.empty() && line[0] != '#') lines.emplace_back(line);
  }
  return lines;
}

}  // namespace

struct Font::Face {
  FT_Face Type = nullptr;
  hb_font_t* Shaper = nullptr;
  int LinePixels = 0;  // height of a line, for letters made of pixels; 0: smooth
  int Current = 0;     // size that both face and shaper are set to
  float Size = SMOOTH_SIZE, Pitch = 1, Down = 0;

  // The shaper goes first, since it works on the FreeType face. Without `state` the library has
  // been closed, and the face with it, so it must not be closed again.
  ~Face() {
    if (Shaper) hb_font_destroy(Shaper);
    if (Type && state) FT_Done_Face(Type);
  }

  // Measuring and drawing share one FreeType face and switch its size back and forth, so each of
  // them has to call this before it loads or shapes anything. HarfBuzz must be told of the change,
  // or it would go on with the old scale.
  void SetSize(int pixels) {
    if (Current == pixels) return;
    Current = pixels;
    if (FT_IS_SCALABLE(Type))
      FT_Set_Pixel_Sizes(Type, 0, pixels);
    else
      FT_Select_Size(Type, 0);
    hb_ft_font_changed(Shaper);
  }
  // Units of one of the pixels at which the face is measured.
  float Measure(float size) {
    SetSize(LinePixels > 0 ? LinePixels : MEASURE);
    // At size 24, a font with 16 pixels to a line gives 24 / 16 = 1.5 units for a pixel; a smooth
    // one with the usual Size gives 24 * 0.8 / 64 = 0.3.
    return LinePixels > 0 ? size / static_cast<float>(LinePixels) : size * Size / MEASURE;
  }
  GlyphPicture Draw(uint32_t glyph, float size, float scale, bool isThick);
};

namespace {

// What FreeType has drawn, as coverage from 0 to 1, rows from the bottom.
struct Shades {
  int Width = 0, Height = 0;
  std::vector<float> Values;

  // Outside the picture nothing is covered, which lets Thickened look beyond the edges.
  float At(int x, int y) const {
    return x < 0 || y < 0 || x >= Width || y >= Height ? 0 : Values[static_cast<size_t>(y * Width + x)];
  }
  // Each pixel takes the darkest shade within `by` pixels of it in both directions, so a single
  // dot becomes a square of 3 by 3 for `by` = 1. The picture grows by `by` on every side, and the
  // caller has to move its corner by as much.
  Shades Thickened(int by) const {
    Shades thick{Width + 2 * by, Height + 2 * by, {}};
    for (int y = 0; y < thick.Height; ++y)
      for (int x = 0; x < thick.Width; ++x) {
        float most = 0;
        for (int dy = -by; dy <= by; ++dy)
          for (int dx = -by; dx <= by; ++dx) most = std::max(most, At(x - by + dx, y - by + dy));
        thick.Values.push_back(most);
      }
    return thick;
  }
};

Shades Read(const FT_Bitmap& from) {
  Shades shades{static_cast<int>(from.width), static_cast<int>(from.rows), {}};
  // FreeType's first row is the top one here, so reading from the last row puts the bottom first.
  for (int y = shades.Height - 1; y >= 0; --y)
    for (int x = 0; x < shades.Width; ++x) {
      const uint8_t* row = from.buffer + static_cast<ptrdiff_t>(y) * from.pitch;
      // In pictures of one bit a pixel, the highest bit is the leftmost: x = 10 is bit 5 of the
      // second byte. Other modes are read as one byte a pixel.
      const int alpha = from.pixel_mode == FT_PIXEL_MODE_MONO ? (row[x >> 3] >> (7 - (x & 7)) & 1) * 255 : row[x];
      shades.Values.push_back(static_cast<float>(alpha) / 255);
    }
  return shades;
}

// Enlarged shades: each pixel of the result is as dark as the part of it that is covered.
struct LargeShades {
  int Left, Bottom;
  Shades Picture;
};
// The corner is scaled along with the picture, since it decides where pixel borders fall. One full
// pixel at left = 1 with factor 1.5 covers 1.5 to 3, so the result begins at 1, is 2 wide and has
// the shades 0.5 and 1. The small tolerances keep rounding errors from adding an empty row or
// column at the edges.
LargeShades Enlarge(const Shades& from, int left, int bottom, float factor) {
  const float x0 = static_cast<float>(left) * factor, y0 = static_cast<float>(bottom) * factor;
  LargeShades to{static_cast<int>(std::floor(x0 + 1e-3f)), static_cast<int>(std::floor(y0 + 1e-3f)), {}};
  to.Picture.Width = static_cast<int>(std::ceil(static_cast<float>(left + from.Width) * factor - 1e-3f)) - to.Left;
  to.Picture.Height =
      static_cast<int>(std::ceil(static_cast<float>(bottom + from.Height) * factor - 1e-3f)) - to.Bottom;
  to.Picture.Values.resize(static_cast<size_t>(to.Picture.Width * to.Picture.Height));
  // Length of a screen pixel that an enlarged pixel covers along one axis. Both axes multiplied
  // give the area.
  auto overlap = [&](int pixel, float begin) {
    const float low = std::max(static_cast<float>(pixel), begin), high = std::min(pixel + 1.0f, begin + factor);
    return std::max(high - low, 0.0f);
  };
  for (int y = 0; y < from.Height; ++y)
    for (int x = 0; x < from.Width; ++x) {
      const float shade = from.At(x, y), fromX = x0 + static_cast<float>(x) * factor,
                  fromY = y0 + static_cast<float>(y) * factor;
      if (shade <= 0) continue;
      // The corner was rounded with a tolerance and this is not, so it could come out as -1
      // without the limit.
      for (int v = std::max(static_cast<int>(std::floor(fromY)) - to.Bottom, 0);
           v < to.Picture.Height && static_cast<float>(v + to.Bottom) < fromY + factor; ++v)
        for (int u = std::max(static_cast<int>(std::floor(fromX)) - to.Left, 0);
             u < to.Picture.Width && static_cast<float>(u + to.Left) < fromX + factor; ++u)
          to.Picture.Values[static_cast<size_t>(v * to.Picture.Width + u)] +=
              shade * overlap(u + to.Left, fromX) * overlap(v + to.Bottom, fromY);
    }
  return to;
}

}  // namespace

// Smooth letters are rendered at their final size. Letters made of pixels are rendered at their
// own size: whole factors only stretch the quad, while others are shaded by Enlarge and stored
// separately for each factor.
GlyphPicture Font::Face::Draw(uint32_t glyph, float size, float scale, bool isThick) {
  const bool isSmooth = LinePixels == 0;
  float factor = isSmooth ? 1 : size * scale / static_cast<float>(LinePixels);  // pixels for each pixel of the letter
  const int pixels = isSmooth ? std::max(RoundToInt(size * Size * scale), 1) : LinePixels;
  const bool isWhole = std::fabs(factor - std::round(factor)) < 0.01f;  // drawn once, and scaled by the graphics card
  if (isWhole) factor = std::round(factor);
  GlyphSheet& sheet = State().Sheet;
  // The lowest bit tells thick from thin. With 16 pixels to a line and size 24, scale 1 gives
  // factor 1.5 and the keys 3072 and 3073; scale 2 gives factor 3, which shares the keys 0 and 1
  // with all whole factors.
  const int sizeKey = (isSmooth ? pixels : isWhole ? 0 : RoundToInt(factor * 1024)) * 2 + (isThick ? 1 : 0);
  const auto key = std::make_tuple(static_cast<const void*>(this), sizeKey, glyph);
  const float enlarge = isWhole ? factor : 1;
  if (auto known = sheet.Places.find(key); known != sheet.Places.end()) return Enlarged(known->second, enlarge);

  GlyphPicture made{};
  SetSize(pixels);
  const int flags = isSmooth ? FT_LOAD_TARGET_LIGHT : FT_LOAD_TARGET_MONO;
  // Spaces have no bitmap and glyphs may fail to load. Both leave `made` empty, and that is stored
  // as well, so they are not tried again until the sheet is cleared.
  if (FT_Load_Glyph(Type, glyph, flags | FT_LOAD_RENDER) == 0 && Type->glyph->bitmap.width > 0) {
    Shades shades = Read(Type->glyph->bitmap);
    // FreeType gives the height of the top edge above the base line: a top of 9 with 12 rows puts
    // the bottom at -3, below the line.
    int left = Type->glyph->bitmap_left, bottom = Type->glyph->bitmap_top - shades.Height;
    if (isThick) {
      // The outline is as wide as one pixel of the game's font: size 24 at scale 2 gives 4 screen
      // pixels. Letters made of pixels grow by one of their own, before Enlarge, so that the
      // outline is scaled with them.
      const int by = isSmooth ? std::max(RoundToInt(Dot(size) * scale), 1) : 1;
      shades = shades.Thickened(by);
      left -= by, bottom -= by;
    }
    if (!isWhole) {
      LargeShades large = Enlarge(shades, left, bottom, factor);
      shades = std::move(large.Picture);
      left = large.Left, bottom = large.Bottom;
    }
    // Alpha alone carries the shape. Summed shares can pass 1 by rounding, hence the limit before
    // the conversion to a byte.
    Bitmap picture(shades.Width, shades.Height, {255, 255, 255, 0});
    for (int y = 0; y < shades.Height; ++y)
      for (int x = 0; x < shades.Width; ++x)
        picture.Set(x, y, {255, 255, 255, static_cast<uint8_t>(std::min(shades.At(x, y), 1.0f) * 255 + 0.5f)});
    made = sheet.Keep(picture, left, bottom);
  }
  // The entry is written only after Keep, which may have emptied Places to make room.
  return Enlarged(sheet.Places[key] = made, enlarge);
}

namespace {

// Enlarges a coloured picture as letters are enlarged: colours are weighed by what they cover.
Bitmap Enlarge(const Bitmap& from, float factor) {
  Shades parts[4];  // red, green, blue, alpha
  for (Shades& part : parts) part = {from.Width(), from.Height(), {}};
  for (int y = 0; y < from.Height(); ++y)
    for (int x = 0; x < from.Width(); ++x) {
      const Rgba8 pixel = from.At(x, y);
      const float cover = float(pixel.A) / 255;
      const float values[] = {float(pixel.R) * cover, float(pixel.G) * cover, float(pixel.B) * cover, cover};
      for (int i = 0; i < 4; ++i) parts[i].Values.push_back(values[i]);
    }
  for (Shades& part : parts) part = Enlarge(part, 0, 0, factor).Picture;
  Bitmap to(parts[3].Width, parts[3].Height);
  for (int y = 0; y < to.Height(); ++y)
    for (int x = 0; x < to.Width(); ++x) {
      const float cover = parts[3].At(x, y);
      const auto shade = [&](int part) {
        // The lower limit avoids a division by zero where nothing is covered.
        return uint8_t(std::min(parts[part].At(x, y) / std::max(cover, 1e-3f) + 0.5f, 255.0f));
      };
      to.Set(x, y, {shade(0), shade(1), shade(2), uint8_t(std::min(cover, 1.0f) * 255 + 0.5f)});
    }
  return to;
}

// Treats factors as Face::Draw does, but without thick pictures. The number must have passed
// HasSprite, since the sprite is used unchecked.
GlyphPicture DrawSprite(uint32_t number, float size, float scale) {
  float factor = Font::Dot(size) * scale;
  const bool isWhole = std::fabs(factor - std::round(factor)) < 0.01f;
  if (isWhole) factor = std::round(factor);
  GlyphSheet& sheet = State().Sheet;
  // The null in place of a face keeps sprite numbers apart from glyph numbers of fonts.
  const auto key = std::make_tuple(static_cast<const void*>(nullptr), isWhole ? 0 : RoundToInt(factor * 1024), number);
  auto known = sheet.Places.find(key);
  if (known == sheet.Places.end()) {
    const Bitmap pixels = State().Sprites[number]->Pixels();
    // Stored whole pictures keep the depth in their own pixels, as Enlarged multiplies it later;
    // uneven ones are stored at final size, so a factor of 1.5 puts the bottom at -3.
    const int bottom = isWhole ? -SPRITE_DEPTH : RoundToInt(-SPRITE_DEPTH * factor);
    const GlyphPicture made = sheet.Keep(isWhole ? pixels : Enlarge(pixels, factor), 0, bottom);
    known = sheet.Places.emplace(key, made).first;
  }
  return Enlarged(known->second, isWhole ? factor : 1);
}

}  // namespace

void Font::SetSprites(std::vector<SpritePtr> sprites) {
  State().Sprites = std::move(sprites);
  // Pictures are cached by number, so a number with a new sprite would go on showing the old one.
  // The letters go as well and are drawn again when asked for.
  State().Sheet.Clear();
}

bool Font::HasSprite(uint32_t number) { return number < State().Sprites.size() && State().Sprites[number]; }

// Needs a number for which HasSprite is true. One dot of space follows the picture: 10 pixels wide
// at size 24 advances by 11 * 2 = 22 units.
Glyph Font::SpriteGlyph(uint32_t number, float size) {
  return {.Advance = (State().Sprites[number]->Size().x + 1) * Dot(size), .Id = number, .Face = SPRITES};
}

// Both stand here because the vector of faces can be destroyed only where Face is a complete type.
Font::Font() = default;
Font::~Font() = default;

// The order of the lines is the order of preference. Files that are not found or can't be read are
// skipped, so the font may end up without faces; Shape then adds nothing and Pitch falls back to
// 1.
FontPtr Font::FromFiles(const std::vector<std::string>& lines) {
  FontPtr font(new Font);
  for (const std::string& line : lines) {
    const std::string file = FileOf(line);
    if (file.empty()) continue;
    auto face = std::make_unique<Face>();
    if (FT_New_Face(State().Library, file.c_str(), 0, &face->Type) != 0) {
      Log::Warning("Font " + file + " can't be read");
      continue;
    }
    // Keys include the space before and the equals sign behind, so a file name that merely
    // contains such a word isn't taken for an option.
    auto option = [&](std::string_view key, float otherwise) {
      const size_t at = line.find(key);
      return at == line.npos ? otherwise : std::strtof(line.c_str() + at + key.size(), nullptr);
    };
    // Multiplies the usual size: size=1.2 gives 0.96.
    face->Size *= option(" size=", 1);
    face->Pitch = option(" pitch=", 1);
    face->Down = option(" down=", 0);
    // The option comes before what the file says. Without it, a font that has only fixed sizes
    // takes the height of its first one, which is also the one SetSize selects. It is at least 1,
    // because 0 stands for smooth.
    if (const float pixels = option(" pixels=", 0); pixels >= 1)
      face->LinePixels = static_cast<int>(pixels);
    else if (!FT_IS_SCALABLE(face->Type) && face->Type->num_fixed_sizes > 0)
      face->LinePixels = std::max<int>(face->Type->available_sizes[0].height, 1);
    face->Shaper = hb_ft_font_create(face->Type, nullptr);
    // Without hinting, the advances of smooth letters grow evenly with the size, so those measured
    // at 64 pixels hold for every size.
    hb_ft_font_set_load_flags(face->Shaper, face->LinePixels > 0 ? FT_LOAD_TARGET_MONO : FT_LOAD_NO_HINTING);
    font->_faces.push_back(std::move(face));
  }
  if (font->_faces.empty()) Log::Error("None of the fonts is installed that the game can write with");
  return font;
}

FontPtr Font::Default() {
  if (!State().Default) State().Default = Resources::Load<Font>("Fonts/Default");
  return State().Default;
}

// The first font that has all letters of the word at `at`, which moves behind it. Digits and signs go by themselves.
Font::Face* Font::TakeWord(std::string_view text, size_t& at, size_t end) {
  hb_unicode_funcs_t* unicode = hb_unicode_funcs_get_default();
  const size_t first = at;
  // A word is a run of letters of one script. Marks that inherit their script stay with the letter
  // before them, while common signs end a word and stand alone: "ab12" is taken as "ab", "1" and
  // "2".
  hb_script_t script = HB_SCRIPT_COMMON;
  std::vector<uint32_t> letters;
  for (size_t next = at; next < end; at = next) {
    const uint32_t letter = TakeLetter(text, next);
    const hb_script_t own = hb_unicode_script(unicode, letter);
    if (letters.empty()) script = own;
    if (!letters.empty() && own != HB_SCRIPT_INHERITED && (own != script || own == HB_SCRIPT_COMMON)) break;
    letters.push_back(letter);
  }
  // Tries all letters and then just the first one. By then `at` has been set back behind that
  // letter, so the rest of the word gets its own try at the next call.
  for (size_t count = letters.size(); count > 0; count = count > 1 ? 1 : 0) {  // else a font for the first letter alone
    for (auto& face : _faces)
      if (std::all_of(letters.begin(), letters.begin() + static_cast<ptrdiff_t>(count),
                      [&](uint32_t letter) { return FT_Get_Char_Index(face->Type, letter) != 0; }))
        return face.get();
    TakeLetter(text, at = first);
  }
  return _faces.front().get();  // whose box stands for missing glyphs
}

void Font::Shape(std::string_view line, size_t first, size_t end, bool isFromRight, float size,
                 std::vector<Glyph>& out) {
  if (_faces.empty() || first >= end) return;
  hb_buffer_t* buffer = hb_buffer_create();
  auto shape = [&](Face& face, size_t from, size_t to) {
    // HarfBuzz counts in 64ths of a pixel. At size 24, a smooth advance of 2048 is 32 measured
    // pixels, or 32 * 0.3 = 9.6 units. Measure also sets the size of the face, so it has to come
    // before hb_shape.
    const float unit = face.Measure(size) / 64, down = face.Down * Dot(size);
    hb_buffer_reset(buffer);
    // The whole line is passed with the run marked in it: letters at the ends can then join
    // according to their neighbours, and clusters count bytes from the start of the line.
    hb_buffer_add_utf8(buffer, line.data(), static_cast<int>(line.size()), static_cast<unsigned>(from),
                       static_cast<int>(to - from));
    hb_buffer_set_direction(buffer, isFromRight ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
    // Fills in script and language only; the direction set above stays.
    hb_buffer_guess_segment_properties(buffer);
    hb_shape(face.Shaper, buffer, nullptr, 0);
    unsigned count = 0;
    const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
    const hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(buffer, nullptr);
    uint32_t index = 0;
    while (_faces[index].get() != &face) ++index;
    // Only the glyphs of this run may be sorted below, not those that `out` held before.
    const size_t begin = out.size();
    for (unsigned i = 0; i < count; ++i)
      out.push_back({.Advance = static_cast<float>(positions[i].x_advance) * unit,
                     .Offset = Vec2(positions[i].x_offset, positions[i].y_offset) * unit - Vec2(0, down),
                     .Byte = infos[i].cluster,
                     .Id = infos[i].codepoint,
                     .Face = index});
    // Glyphs come as they are drawn, from left to right; the result is in the order of the text.
    if (isFromRight)
      std::stable_sort(out.begin() + static_cast<ptrdiff_t>(begin), out.end(),
                       [](const Glyph& a, const Glyph& b) { return a.Byte < b.Byte; });
  };
  // TakeWord reads one word ahead. `stop` is the end of the run with the same face, while `at` may
  // already lie behind the first word of the next face. Words with the faces A, A, B thus become
  // two runs, and the second starts with the word already taken.
  size_t at = first;
  for (Face* face = TakeWord(line, at, end); first < end;) {
    Face* next = face;
    size_t stop = at;
    while (at < end && (next = TakeWord(line, at, end)) == face) stop = at;
    shape(*face, first, stop);
    first = stop;
    face = next;
  }
  hb_buffer_destroy(buffer);
}

// The face number of sprites is beyond any list of faces, so they get the plain height of 1.
float Font::Pitch(const Glyph& glyph) const { return glyph.Face < _faces.size() ? _faces[glyph.Face]->Pitch : 1; }

// Sprites have no outline: asked for a thick one, this gives an empty picture.
GlyphPicture Font::Draw(const Glyph& glyph, float size, float scale, bool isThick) {
  if (glyph.Face == SPRITES)
    return isThick || !HasSprite(glyph.Id) ? GlyphPicture{} : DrawSprite(glyph.Id, size, scale);
  return glyph.Face < _faces.size() ? _faces[glyph.Face]->Draw(glyph.Id, size, scale, isThick) : GlyphPicture{};
}

const TexturePtr& Font::Sheet() { return State().Sheet.Picture; }
// Draw itself can raise this in the middle of a text, so compare it after the last glyph too: the
// first ones may have lost their places.
uint32_t Font::SheetVersion() { return State().Sheet.Version; }

// Opens a library of its own instead of calling State, which would create a texture. Each font
// strikes out the letters it has; what remains is sorted and free of duplicates.
std::u32string MissingLetters(const std::vector<std::string>& lines, std::string_view text) {
  std::set<char32_t> letters;
  for (size_t at = 0; at < text.size();) letters.insert(TakeLetter(text, at));
  // Line breaks, tabs and other control characters need no glyph.
  std::erase_if(letters, [](char32_t letter) { return letter < U' '; });
  FT_Library library;
  if (FT_Init_FreeType(&library) != 0) throw std::runtime_error("FreeType does not start");
  for (const std::string& line : lines) {
    const std::string file = FileOf(line);
    FT_Face face;
    if (file.empty() || FT_New_Face(library, file.c_str(), 0, &face) != 0) continue;
    std::erase_if(letters, [&](char32_t letter) { return FT_Get_Char_Index(face, letter) != 0; });
  }
  FT_Done_FreeType(library);  // with all faces
  return {letters.begin(), letters.end()};
}

void StartFonts() {
  if (state) return;
  state = std::make_unique<FontState>();
  if (FT_Init_FreeType(&state->Library) != 0) throw std::runtime_error("FreeType does not start");
  state->Sheet.Clear();
  Resources::Register<Font>({.Name = "font", .Extensions = {".fonts"}, .Read = [](const AssetSource& source) {
                               return Font::FromFiles(ReadLines(
                                   {reinterpret_cast<const char*>(source.Content.data()), source.Content.size()}));
                             }});
}

// The default font is released while `state` still stands, so that its faces are closed one by one
// if nobody else holds it. Fonts held elsewhere lose their faces with the library, and ~Face then
// sees that `state` is gone. The library is copied out first because it must outlast the state.
void StopFonts() {
  if (!state) return;
  state->Default.reset();
  FT_Library library = state->Library;
  state.reset();
  FT_Done_FreeType(library);  // with all faces
}

}  // namespace Qel::Engine
