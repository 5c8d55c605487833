#include "engine/text/Font.h"

#include <ft2build.h>
#include <hb-ft.h>
#include <hb.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <map>
#include <stdexcept>
#include <tuple>

#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include "engine/assets/Bitmap.h"
#include "engine/assets/Resources.h"
#include "engine/base/Log.h"
#include "engine/gfx/Texture.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"

namespace Qel::Engine {
namespace {

constexpr int SHEET_SIZE = 1024;
// Letters made of pixels, by the size they were drawn for: smaller ones are too coarse to be enlarged, and from THIN on
// lines of one pixel are too fine beside enlarged ones, so they get a second.
constexpr int READABLE = 14, THIN = 20;

struct SheetPlace {
  Rect Place, Uv;
};

struct GlyphSheet {
  TexturePtr Picture;
  uint32_t Version = 1;
  int X = 0, Y = 0, RowHeight = 0;
  std::map<std::tuple<const void*, int, uint32_t>, SheetPlace> Places;  // face, pixels, glyph

  void Clear() {
    Bitmap empty(SHEET_SIZE, SHEET_SIZE, {255, 255, 255, 0});
    empty.Set(0, 0, {255, 255, 255, 255});  // for plain surfaces, which are then drawn together with texts
    Picture = Texture::Create(empty);
    Places.clear();
    X = Y = 1;
    RowHeight = 0;
    ++Version;
  }
  // False when the sheet is full.
  bool Add(const Bitmap& glyph, int& x, int& y) {
    if (X + glyph.Width() + 1 > SHEET_SIZE) X = 1, Y += RowHeight + 1, RowHeight = 0;
    if (Y + glyph.Height() + 1 > SHEET_SIZE || glyph.Width() + 2 > SHEET_SIZE) return false;
    x = X, y = Y;
    Picture->UpdatePart(glyph, x, y);
    X += glyph.Width() + 1;
    RowHeight = std::max(RowHeight, glyph.Height());
    return true;
  }
};

struct FontState {
  FT_Library Library = nullptr;
  GlyphSheet Sheet;
  FontPtr Default;
};
std::unique_ptr<FontState> state;

FontState& State() {
  if (!state) StartFonts();
  return *state;
}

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

}  // namespace

struct Font::Face {
  FT_Face Type = nullptr;
  hb_font_t* Shaper = nullptr;
  std::vector<int> PixelSizes;  // those that a font made of pixels was drawn for; none = smooth
  int Current = 0;              // size that both are set to

  ~Face() {
    if (Shaper) hb_font_destroy(Shaper);
    if (Type && state) FT_Done_Face(Type);
  }

  // The size to draw at, and how many times larger the result is shown.
  std::pair<int, float> Choose(float pixels) const {
    if (PixelSizes.empty()) return {std::max(RoundToInt(pixels), 1), 1.0f};
    std::pair<int, float> best{PixelSizes.front(), 1.0f};
    float least = 1e9f;
    for (int size : PixelSizes) {
      const bool isAlone = PixelSizes.size() == 1, canGrow = isAlone || (size >= READABLE && size < THIN);
      const float factor = canGrow ? std::max(std::round(pixels / size), 1.0f) : 1;
      const float fault = std::fabs(factor * size / pixels - 1);
      if (fault < least) least = fault, best = {size, factor};
    }
    return best;
  }
  void SetSize(int pixels) {
    if (Current == pixels) return;
    Current = pixels;
    auto strike = std::find(PixelSizes.begin(), PixelSizes.end(), pixels);
    if (FT_IS_SCALABLE(Type))
      FT_Set_Pixel_Sizes(Type, 0, pixels);
    else
      FT_Select_Size(Type, static_cast<int>(strike - PixelSizes.begin()));
    hb_ft_font_changed(Shaper);
  }
  int LoadFlags() const { return PixelSizes.empty() ? FT_LOAD_TARGET_LIGHT : FT_LOAD_TARGET_MONO; }

  SheetPlace Draw(uint32_t glyph, int pixels) {
    GlyphSheet& sheet = State().Sheet;
    auto key = std::make_tuple(static_cast<const void*>(this), pixels, glyph);
    auto known = sheet.Places.find(key);
    if (known != sheet.Places.end()) return known->second;
    SheetPlace place{};
    if (FT_Load_Glyph(Type, glyph, LoadFlags() | FT_LOAD_RENDER) == 0) {
      const FT_GlyphSlot slot = Type->glyph;
      const FT_Bitmap& from = slot->bitmap;
      const int thicker = !PixelSizes.empty() && pixels >= THIN ? 1 : 0;
      int width = static_cast<int>(from.width), height = static_cast<int>(from.rows);
      if (width > 0 && height > 0) {
        Bitmap picture(width + thicker, height, {255, 255, 255, 0});
        for (int y = 0; y < height; ++y)
          for (int x = 0; x < width; ++x) {
            const uint8_t* row = from.buffer + static_cast<ptrdiff_t>(y) * from.pitch;
            uint8_t alpha = from.pixel_mode == FT_PIXEL_MODE_MONO ? (row[x >> 3] >> (7 - (x & 7)) & 1) * 255 : row[x];
            if (!alpha) continue;
            for (int i = 0; i <= thicker; ++i) picture.Set(x + i, height - 1 - y, {255, 255, 255, alpha});
          }
        width += thicker;
        int x = 0, y = 0;
        if (!sheet.Add(picture, x, y)) {
          sheet.Clear();  // whoever shows text notices the new version and shapes again
          if (!sheet.Add(picture, x, y)) return {};
        }
        place.Place = {float(slot->bitmap_left), float(slot->bitmap_top - height), float(width), float(height)};
        place.Uv = {float(x) / SHEET_SIZE, float(y) / SHEET_SIZE, float(width) / SHEET_SIZE,
                    float(height) / SHEET_SIZE};
      }
    }
    return sheet.Places[key] = place;
  }
};

Font::Font() = default;
Font::~Font() = default;

FontPtr Font::FromFiles(const std::vector<std::string>& lines) {
  FontPtr font(new Font);
  const std::vector<std::filesystem::path> folders = FontFolders();
  for (const std::string& line : lines) {
    size_t space = std::min(line.find(' '), line.size());
    std::string name = line.substr(0, space), options = line.substr(space);
    for (const std::filesystem::path& folder : folders) {
      std::string file = (folder / name).string();
      if (!Files::Exists(file)) continue;
      auto face = std::make_unique<Face>();
      if (FT_New_Face(State().Library, file.c_str(), 0, &face->Type) != 0) {
        Log::Warning("Font " + file + " can't be read");
        continue;
      }
      if (size_t at = options.find("pixels="); at != options.npos)
        face->PixelSizes = {std::max(std::atoi(options.c_str() + at + 7), 1)};
      else if (!FT_IS_SCALABLE(face->Type))
        for (int i = 0; i < face->Type->num_fixed_sizes; ++i)
          face->PixelSizes.push_back(std::max<int>(face->Type->available_sizes[i].height, 1));
      face->Shaper = hb_ft_font_create(face->Type, nullptr);
      hb_ft_font_set_load_flags(face->Shaper, face->LoadFlags());
      font->_faces.push_back(std::move(face));
      break;
    }
  }
  if (font->_faces.empty()) Log::Error("None of the fonts is installed that the game can write with");
  return font;
}

FontPtr Font::Default() {
  if (!State().Default) State().Default = Resources::Load<Font>("Fonts/Default");
  return State().Default;
}

void Font::Shape(std::string_view text, float pixels, std::vector<Glyph>& out) {
  if (_faces.empty()) return;
  // Runs of letters that the same font has.
  auto next = [&](size_t& at) {
    uint8_t first = static_cast<uint8_t>(text[at]);
    int length = first < 0x80 ? 1 : first < 0xE0 ? 2 : first < 0xF0 ? 3 : 4;
    uint32_t letter = length == 1 ? first : first & (0xFF >> (length + 1));
    for (size_t i = at + 1; i < std::min(at + length, text.size()); ++i) letter = letter << 6 | (text[i] & 0x3F);
    at = std::min(at + length, text.size());
    return letter;
  };
  auto choose = [&](uint32_t letter) {
    for (auto& face : _faces)
      if (FT_Get_Char_Index(face->Type, letter) != 0) return face.get();
    return static_cast<Face*>(nullptr);
  };
  hb_buffer_t* buffer = hb_buffer_create();
  for (size_t start = 0, at = 0; start < text.size(); start = at) {
    Face* face = choose(next(at));
    for (size_t end = at; end < text.size(); at = end) {
      uint32_t letter = next(end);
      Face* other = choose(letter);
      if (other != face && letter != ' ') break;
    }
    if (!face) face = _faces.front().get();  // its box for unknown letters
    auto [size, factor] = face->Choose(pixels);
    face->SetSize(size);
    hb_buffer_reset(buffer);
    hb_buffer_add_utf8(buffer, text.data(), static_cast<int>(text.size()), static_cast<unsigned>(start),
                       static_cast<int>(at - start));
    hb_buffer_set_direction(buffer, HB_DIRECTION_LTR);
    hb_buffer_guess_segment_properties(buffer);
    hb_shape(face->Shaper, buffer, nullptr, 0);
    unsigned count = 0;
    const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
    const hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(buffer, nullptr);
    for (unsigned i = 0; i < count; ++i) {
      SheetPlace drawn = face->Draw(infos[i].codepoint, size);
      Glyph glyph;
      Vec2 offset(std::round(positions[i].x_offset / 64.0f), std::round(positions[i].y_offset / 64.0f));
      glyph.Place = {(drawn.Place.X + offset.x) * factor, (drawn.Place.Y + offset.y) * factor,
                     drawn.Place.Width * factor, drawn.Place.Height * factor};
      glyph.Uv = drawn.Uv;
      glyph.Advance = std::round(positions[i].x_advance / 64.0f) * factor;
      glyph.Byte = infos[i].cluster;
      glyph.Dot = factor;
      out.push_back(glyph);
    }
  }
  hb_buffer_destroy(buffer);
}

float Font::Ascent(float pixels) {
  if (_faces.empty()) return pixels;
  auto [size, factor] = _faces.front()->Choose(pixels);
  _faces.front()->SetSize(size);
  return std::round(_faces.front()->Type->size->metrics.ascender / 64.0f) * factor;
}

float Font::LineHeight(float pixels) {
  if (_faces.empty()) return pixels;
  auto [size, factor] = _faces.front()->Choose(pixels);
  _faces.front()->SetSize(size);
  // Fonts made of pixels leave the room between lines to others.
  const float height = std::max(static_cast<float>(_faces.front()->Type->size->metrics.height) / 64, size * 1.15f);
  return std::round(height) * factor;
}

const TexturePtr& Font::Sheet() { return State().Sheet.Picture; }
uint32_t Font::SheetVersion() { return State().Sheet.Version; }

void StartFonts() {
  if (state) return;
  state = std::make_unique<FontState>();
  if (FT_Init_FreeType(&state->Library) != 0) throw std::runtime_error("FreeType does not start");
  state->Sheet.Clear();
  Resources::Register<Font>({.Name = "font", .Extensions = {".fonts"}, .Read = [](const AssetSource& source) {
                               std::vector<std::string> lines;
                               std::string_view text(reinterpret_cast<const char*>(source.Content.data()),
                                                     source.Content.size());
                               while (!text.empty()) {
                                 size_t end = std::min(text.find('\n'), text.size());
                                 std::string_view line = text.substr(0, end);
                                 text.remove_prefix(std::min(end + 1, text.size()));
                                 if (!line.empty() && line[0] != '#') lines.emplace_back(line);
                               }
                               return Font::FromFiles(lines);
                             }});
}

void StopFonts() {
  if (!state) return;
  state->Default.reset();
  FT_Library library = state->Library;
  state.reset();
  FT_Done_FreeType(library);  // with all faces
}

}  // namespace Qel::Engine
