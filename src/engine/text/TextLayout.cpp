#include "engine/text/TextLayout.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string>

namespace Qel::Engine {
namespace {

constexpr std::pair<std::string_view, Rgba8> COLOR_NAMES[] = {
    {"black", {0, 0, 0, 255}},       {"blue", {0, 0, 255, 255}},     {"brown", {165, 42, 42, 255}},
    {"cyan", {0, 255, 255, 255}},    {"gray", {128, 128, 128, 255}}, {"green", {0, 128, 0, 255}},
    {"grey", {128, 128, 128, 255}},  {"lime", {0, 255, 0, 255}},     {"magenta", {255, 0, 255, 255}},
    {"orange", {255, 165, 0, 255}},  {"purple", {128, 0, 128, 255}}, {"red", {255, 0, 0, 255}},
    {"white", {255, 255, 255, 255}}, {"yellow", {255, 255, 0, 255}}};

struct Look {
  std::optional<Rgba8> Tint;
  bool IsItalic = false;
  bool operator==(const Look&) const = default;
};

struct Run {
  std::string Text;
  Look How;
  uint32_t Start;  // in the whole text
};

// Text without tags, cut where the look changes.
std::vector<Run> Split(std::string_view text, const TextStyle& style) {
  std::vector<Run> runs;
  Look look;
  if (!style.IsRich || text.find('<') == text.npos) {
    runs.push_back({std::string(text), look, 0});
    return runs;
  }
  std::vector<std::pair<char, Look>> open;  // tag, look outside it
  auto add = [&](std::string_view part, size_t at) {
    if (part.empty()) return;
    if (!runs.empty() && runs.back().How == look)
      runs.back().Text += part;
    else
      runs.push_back({std::string(part), look, static_cast<uint32_t>(at)});
  };
  for (size_t at = 0; at < text.size();) {
    size_t tag = std::min(text.find('<', at), text.size());
    add(text.substr(at, tag - at), at);
    if (tag == text.size()) break;
    size_t end = text.find('>', tag);
    std::string_view name = end == text.npos ? std::string_view() : text.substr(tag + 1, end - tag - 1);
    bool isTag = false;
    if (name == "b" || name == "i" || name.starts_with("color=")) {
      Look inner = look;
      if (name == "i") inner.IsItalic = true;
      std::optional<Rgba8> color;
      if (name[0] == 'c' && (color = ReadColor(name.substr(6)))) inner.Tint = color;
      if ((isTag = name[0] != 'c' || color)) {
        open.emplace_back(name[0], look);
        look = inner;
      }
    } else if (name == "/b" || name == "/i" || name == "/color") {
      if ((isTag = !open.empty() && open.back().first == name[1])) {
        look = open.back().second;
        open.pop_back();
      }
    }
    if (isTag) {
      at = end + 1;
    } else {
      add(text.substr(tag, 1), tag);
      at = tag + 1;
    }
  }
  return runs;
}

struct Letter {
  Glyph Shape;
  const Look* How;
  bool IsSpace, IsBreak, MayBreakAfter;
};

// Chinese, Japanese and Korean break between any two letters.
bool IsIdeograph(uint8_t first, uint8_t second) {
  return (first >= 0xE3 && first <= 0xE9) || (first == 0xE2 && second >= 0xBA) || (first >= 0xEA && first <= 0xED);
}

std::vector<Letter> Shape(Font& font, const std::vector<Run>& runs, float size) {
  std::vector<Letter> letters;
  std::vector<Glyph> glyphs;
  for (const Run& run : runs) {
    std::string_view text = run.Text;
    for (size_t at = 0; at <= text.size();) {
      size_t end = std::min(text.find('\n', at), text.size());
      glyphs.clear();
      font.Shape(text.substr(at, end - at), size, glyphs);
      for (Glyph& glyph : glyphs) {
        size_t byte = at + glyph.Byte;
        uint8_t first = text[byte], second = byte + 1 < text.size() ? text[byte + 1] : 0;
        glyph.Byte = run.Start + static_cast<uint32_t>(byte);
        bool isSpace = first == ' ';
        letters.push_back({glyph, &run.How, isSpace, false, isSpace || first == '-' || IsIdeograph(first, second)});
      }
      if (end == text.size()) break;
      Glyph none;
      none.Byte = run.Start + static_cast<uint32_t>(end);
      letters.push_back({none, &run.How, false, true, true});
      at = end + 1;
    }
  }
  return letters;
}

struct Line {
  size_t First, End;
  float Width = 0;  // without spaces at its end
};

std::vector<Line> Break(const std::vector<Letter>& letters, float width) {
  std::vector<Line> lines;
  auto close = [&](size_t first, size_t end) {
    Line line{first, end};
    float pen = 0;
    for (size_t i = first; i < end; ++i) {
      pen += letters[i].Shape.Advance;
      if (!letters[i].IsSpace && !letters[i].IsBreak) line.Width = pen;
    }
    lines.push_back(line);
  };
  size_t first = 0, lastBreak = 0;
  float pen = 0;
  for (size_t i = 0; i < letters.size(); ++i) {
    const Letter& letter = letters[i];
    if (letter.IsBreak) {
      close(first, i + 1);
      first = lastBreak = i + 1;
      pen = 0;
      continue;
    }
    pen += letter.Shape.Advance;
    if (width > 0 && pen > width + 0.01f && !letter.IsSpace && i > first) {
      size_t end = lastBreak > first ? lastBreak : i;  // a word longer than the line is cut
      close(first, end);
      first = lastBreak = end;
      pen = 0;
      for (size_t j = first; j <= i; ++j) pen += letters[j].Shape.Advance;
    }
    if (letter.MayBreakAfter) lastBreak = i + 1;
  }
  close(first, letters.size());
  return lines;
}

float Share(TextAlign align) { return static_cast<float>(static_cast<int>(align) % 3) / 2; }
float HeightShare(TextAlign align) { return static_cast<float>(static_cast<int>(align) / 3) / 2; }

Vec2 Measure(const std::vector<Line>& lines, float lineHeight) {
  Vec2 size(0, lineHeight * static_cast<float>(lines.size()));
  for (const Line& line : lines) size.x = std::max(size.x, line.Width);
  return size;
}

// Drops the lines below the box, and ends the last one in dots.
bool Cut(Font& font, const TextStyle& style, Vec2 box, std::vector<Letter>& letters, std::vector<Line>& lines) {
  const size_t room = std::max<size_t>(static_cast<size_t>(box.y / (style.Size * style.LineSpacing) + 0.05f), 1);
  const bool isTooHigh = box.y > 0 && lines.size() > room;
  if (isTooHigh) lines.resize(room);
  bool isCut = false;
  for (size_t i = 0; i < lines.size(); ++i) {
    Line& line = lines[i];
    if (line.Width <= box.x + 0.01f && !(isTooHigh && i + 1 == lines.size())) continue;
    isCut = true;
    std::vector<Glyph> dots;
    font.Shape("…", style.Size, dots);
    float width = 0;
    for (const Glyph& dot : dots) width += dot.Advance;
    size_t end = line.First;
    float pen = 0;
    for (; end < line.End && !letters[end].IsBreak && pen + letters[end].Shape.Advance + width <= box.x; ++end)
      pen += letters[end].Shape.Advance;
    while (end > line.First && letters[end - 1].IsSpace) pen -= letters[--end].Shape.Advance;
    // In place of the letters behind it, of which there is at least one.
    if (end == letters.size()) letters.push_back(letters.back());
    letters[end] = {dots.empty() ? Glyph() : dots[0], letters[end].How, false, false, false};
    line.End = end + 1;
    line.Width = pen + width;
  }
  return isCut;
}

}  // namespace

void TextLayout::Set(Font& font, std::string_view text, const TextStyle& style, Vec2 box, float scale) {
  const std::vector<Run> runs = Split(text, style);
  std::vector<Letter> letters = Shape(font, runs, style.Size);
  std::vector<Line> lines = Break(letters, style.Wraps ? box.x : 0);
  IsCut = style.IsCut && Cut(font, style, box, letters, lines);

  LineHeight = style.Size * style.LineSpacing;
  Lines = static_cast<int>(lines.size());
  Size = Measure(lines, LineHeight);
  const Rgba8 plain = style.Tint.ToRgba8();
  const float top = box.y - (box.y - Size.y) * HeightShare(style.Align);
  auto write = [&](bool isOutline) {
    float y = top - Font::Ascent(style.Size);
    for (const Line& line : lines) {
      float x = (box.x - line.Width) * Share(style.Align);
      const float bottom = y + Font::Ascent(style.Size) - LineHeight;
      for (size_t i = line.First; i < line.End; ++i) {
        const Letter& letter = letters[i];
        const Glyph& glyph = letter.Shape;
        if (!style.IsRich && !isOutline) Stops.push_back({glyph.Byte, x, bottom});
        const GlyphPicture picture = letter.IsBreak ? GlyphPicture() : font.Draw(glyph, style.Size, scale, isOutline);
        if (picture.Place.Width > 0) {
          Rgba8 tint = letter.How->Tint.value_or(plain);
          if (letter.How->Tint) tint.A = static_cast<uint8_t>(tint.A * plain.A / 255);
          if (isOutline) {
            tint = style.Outline->ToRgba8();
            tint.A = static_cast<uint8_t>(tint.A * plain.A / 255);
          }
          // Every letter begins at a whole pixel: the same one looks the same everywhere.
          const Vec2 pen((x + glyph.Offset.x) * scale, (y + glyph.Offset.y) * scale);
          const Rect place{std::round(pen.x) + picture.Place.X, std::round(pen.y) + picture.Place.Y,
                           picture.Place.Width, picture.Place.Height};
          Quads.push_back({place, picture.Uv, tint, letter.How->IsItalic ? std::round(place.Height * 0.2f) : 0});
        }
        x += glyph.Advance;
      }
      const bool isLast = line.End == letters.size() && &line == &lines.back();
      if (!style.IsRich && isLast && !isOutline) Stops.push_back({static_cast<uint32_t>(text.size()), x, bottom});
      y -= LineHeight;
    }
  };
  uint32_t version;
  int tries = 0;
  do {  // a full sheet moves the letters drawn before
    version = Font::SheetVersion();
    Quads.clear();
    Stops.clear();
    if (style.Outline) write(true);
    write(false);
  } while (version != Font::SheetVersion() && ++tries < 3);
}

std::optional<Rgba8> ReadColor(std::string_view text) {
  if (text.size() >= 2 && text.front() == '"' && text.back() == '"') text = text.substr(1, text.size() - 2);
  for (auto& [name, color] : COLOR_NAMES)
    if (text == name) return color;
  if (!text.starts_with('#') || (text.size() != 7 && text.size() != 9)) return {};
  uint32_t value = 0;
  auto [end, error] = std::from_chars(text.data() + 1, text.data() + text.size(), value, 16);
  if (error != std::errc() || end != text.data() + text.size()) return {};
  if (text.size() == 7) value = value << 8 | 0xFF;
  return Rgba8{uint8_t(value >> 24), uint8_t(value >> 16), uint8_t(value >> 8), uint8_t(value)};
}

Vec2 MeasureText(Font& font, std::string_view text, const TextStyle& style, float width) {
  const std::vector<Run> runs = Split(text, style);
  return Measure(Break(Shape(font, runs, style.Size), style.Wraps ? width : 0), style.Size * style.LineSpacing);
}

}  // namespace Qel::Engine
