/*
 * Turns a text into coloured, placed rectangles for its glyphs, and into caret places if it is not
 * rich. Split separates the tags from the text, Shape makes glyphs of it paragraph by paragraph,
 * and Break groups them into lines, which Cut may shorten. Up to there glyphs stay in the order of
 * the text; Order yields the order from left to right, for drawing and for the caret alike. Glyphs
 * point to the looks in Plain, which must therefore outlive them. MeasureText takes the same steps
 * as far as the lines, so that its sizes agree with the layout.
 */
#include "engine/text/TextLayout.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string>
#include <utility>

#include "engine/base/Utf8.h"
#include "engine/text/Scripts.h"

namespace Qel::Engine {
namespace {

// ReadColor compares these exactly, so "Red" is not found.
constexpr std::pair<std::string_view, Rgba8> COLOR_NAMES[] = {
    {"black", {0, 0, 0, 255}},       {"blue", {0, 0, 255, 255}},     {"brown", {165, 42, 42, 255}},
    {"cyan", {0, 255, 255, 255}},    {"gray", {128, 128, 128, 255}}, {"green", {0, 128, 0, 255}},
    {"grey", {128, 128, 128, 255}},  {"lime", {0, 255, 0, 255}},     {"magenta", {255, 0, 255, 255}},
    {"orange", {255, 165, 0, 255}},  {"purple", {128, 0, 128, 255}}, {"red", {255, 0, 0, 255}},
    {"white", {255, 255, 255, 255}}, {"yellow", {255, 255, 0, 255}}};

constexpr std::string_view SPRITE_LETTER = "\uFFFC";  // placeholder for a sprite in the text

// Without a tint the letter takes that of the style. The comparison lets Split join neighbouring
// parts that look the same.
struct Look {
  std::optional<Rgba8> Tint;
  bool IsItalic = false;
  std::optional<uint32_t> Sprite;
  bool operator==(const Look&) const = default;
};

// A part begins where the one before it ends, and none is empty unless the whole text is.
// "a<i>b</i>" becomes "ab" with parts that end at 1 and 2.
struct Plain {  // text without tags
  struct Part {
    size_t End;
    Look How;
  };
  std::string Text;
  std::vector<Part> Parts;  // cut where the look changes
};

// The number must fill the rest of the tag and name a sprite the font has: "sprite=7x", "sprite="
// and a number too large for 32 bits all fail.
std::optional<uint32_t> SpriteOf(std::string_view tag) {
  constexpr std::string_view BEGIN = "sprite=";
  uint32_t number = 0;
  if (!tag.starts_with(BEGIN)) return {};
  const auto [end, error] = std::from_chars(tag.data() + BEGIN.size(), tag.data() + tag.size(), number);
  if (error != std::errc() || end != tag.data() + tag.size() || !Font::HasSprite(number)) return {};
  return number;
}

Plain Split(std::string_view text, const TextStyle& style) {
  Plain plain;
  Look look;
  if (!style.IsRich || text.find('<') == text.npos) {
    plain.Text = text;
    plain.Parts.push_back({text.size(), look});
    return plain;
  }
  // A stack: a closing tag counts only if it matches the tag opened last. In "<b><i>x</b>" the
  // "</b>" is shown as written. Tags left open hold to the end of the text.
  std::vector<std::pair<char, Look>> open;  // tag, look outside it
  auto add = [&](std::string_view part) {
    if (part.empty()) return;
    plain.Text += part;
    if (!plain.Parts.empty() && plain.Parts.back().How == look)
      plain.Parts.back().End = plain.Text.size();
    else
      plain.Parts.push_back({plain.Text.size(), look});
  };
  for (size_t at = 0; at < text.size();) {
    size_t tag = std::min(text.find('<', at), text.size());
    add(text.substr(at, tag - at));
    if (tag == text.size()) break;
    size_t end = text.find('>', tag);
    // Without a closing bracket the name is empty, which matches no tag.
    std::string_view name = end == text.npos ? std::string_view() : text.substr(tag + 1, end - tag - 1);
    bool isTag = false;
    if (name == "b" || name == "i" || name.starts_with("color=")) {
      Look inner = look;
      if (name == "i") inner.IsItalic = true;
      std::optional<Rgba8> color;
      // 6 is the length of "color=". A colour that can't be read leaves `isTag` false, and the tag
      // appears as text.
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
    } else if (name == "<") {
      add(name);
      isTag = true;
    } else if (const std::optional<uint32_t> sprite = SpriteOf(name)) {
      // A sprite is white and upright whatever surrounds it; the look around it comes back right
      // after.
      const Look around = std::exchange(look, {.Tint = Rgba8{255, 255, 255, 255}, .Sprite = sprite});
      add(SPRITE_LETTER);
      look = around;
      isTag = true;
    }
    if (isTag) {
      at = end + 1;
    } else {
      // Only the bracket is taken as text, and the search goes on behind it, so that in "<x<b>"
      // the "<b>" is still found.
      add(text.substr(tag, 1));
      at = tag + 1;
    }
  }
  // Text made of nothing but tags still gets a part, since others read `Parts.front()`.
  if (plain.Parts.empty()) plain.Parts.push_back({0, look});
  return plain;
}

// A glyph. Those that are drawn together, such as a letter and its marks, share a byte.
struct Letter {
  // `Byte` counts from the start of the paragraph while ShapeParagraph works, and from the start
  // of the whole text afterwards.
  Glyph Shape;
  // Points into `Plain::Parts`, which must not change while the letters are in use.
  const Look* How;
  bool IsSpace = false, IsBreak = false, MayEndLine = false;
  uint8_t Level = 0, Paragraph = 0;  // bidirectional levels: odd ones run from right to left
};

struct Letters : std::vector<Letter> {
  float Pitch = 1;  // line height as a multiple of the font size

  // For glyphs with the bytes 0, 1, 1, 3, `Begin(2)` is 1. `at` must be a valid index.
  size_t Begin(size_t at) const {  // the first glyph of the same letter
    while (at > 0 && !(*this)[at].IsBreak && (*this)[at - 1].Shape.Byte == (*this)[at].Shape.Byte) --at;
    return at;
  }
};

// Adds the glyphs of one paragraph of the text, from `begin` on.
void ShapeParagraph(Font& font, const Plain& plain, size_t begin, size_t end, float size, Letters& letters) {
  const std::string_view text = std::string_view(plain.Text).substr(begin, end - begin);
  const Reading reading = ReadingOf(text);
  const std::vector<bool> ends = LineEnds(text);
  const size_t first = letters.size();
  auto part = std::ranges::find_if(plain.Parts, [&](const Plain::Part& some) { return some.End > begin; });
  std::vector<Glyph> glyphs;
  // Each round shapes one run, which ends where the look or the level changes, or with the
  // paragraph.
  for (size_t at = 0, stop = 0; at < text.size(); at = stop) {
    // One step is enough: a run never goes beyond its part, and no part is empty here.
    if (part->End <= begin + at) ++part;
    stop = std::min(part->End - begin, text.size());
    const uint8_t level = reading.Levels.empty() ? 0 : reading.Levels[at];
    if (!reading.Levels.empty())
      stop = size_t(std::find_if(reading.Levels.begin() + ptrdiff_t(at), reading.Levels.begin() + ptrdiff_t(stop),
                                 [&](uint8_t other) { return other != level; }) -
                    reading.Levels.begin());
    glyphs.clear();
    // The steps below compare neighbouring bytes and need glyphs in the order of the text, also in
    // runs read from the right. Order turns those around later.
    if (!part->How.Sprite) font.Shape(text, at, stop, level % 2 != 0, size, glyphs);
    // Equal sprites in a row share one part, so each placeholder in the run gets its own glyph.
    for (size_t letter = at; part->How.Sprite && letter < stop; letter += SPRITE_LETTER.size()) {
      glyphs.push_back(Font::SpriteGlyph(*part->How.Sprite, size));
      glyphs.back().Byte = uint32_t(letter);
    }
    for (const Glyph& glyph : glyphs) {
      letters.push_back({.Shape = glyph,
                         .How = &part->How,
                         .IsSpace = text[glyph.Byte] == ' ',
                         .Level = level,
                         .Paragraph = reading.FromRight});
      letters.Pitch = std::max(letters.Pitch, font.Pitch(glyph));
    }
  }
  // Only the last glyph of a letter has a greater byte behind it, so no line ends between a letter
  // and its marks. For a ligature on bytes 3 and 4 the next byte is 5, and `ends[4]` decides.
  for (size_t i = first; i < letters.size(); ++i) {
    const size_t next = i + 1 < letters.size() ? letters[i + 1].Shape.Byte : text.size();
    letters[i].MayEndLine = next > letters[i].Shape.Byte && ends[next - 1];
  }
  // Must follow the loop above, which looks up `ends` by offsets within the paragraph.
  for (size_t i = first; i < letters.size(); ++i) letters[i].Shape.Byte += uint32_t(begin);
}

// Each '\n' becomes a break glyph of its own behind its paragraph. After a final '\n' one more,
// empty paragraph is shaped, which adds nothing.
Letters Shape(Font& font, const Plain& plain, float size) {
  Letters letters;
  for (size_t at = 0;;) {
    const size_t end = std::min(plain.Text.find('\n', at), plain.Text.size());
    ShapeParagraph(font, plain, at, end, size, letters);
    if (end == plain.Text.size()) return letters;
    // The break is read like its paragraph, so that it falls at the end of the line; an empty
    // paragraph counts as read from the left.
    const uint8_t paragraph = at < end ? letters.back().Paragraph : 0;
    // A break is not drawn, but it needs a look all the same: Cut may put the dots in its place
    // and keep that look.
    letters.push_back({.Shape = {.Byte = uint32_t(end)},
                       .How = &plain.Parts.front().How,
                       .IsBreak = true,
                       .MayEndLine = true,
                       .Level = paragraph,
                       .Paragraph = paragraph});
    at = end + 1;
  }
}

struct Line {
  // Indices of glyphs; `End` is one behind the last, and a break belongs to the line it ends.
  size_t First, End;
  float Width = 0;        // without spaces at its end
  float Spaces = 0;       // their width
  bool CutsWord = false;  // its last word goes on in the next line

  bool FromRight(const Letters& letters) const { return First < End && letters[First].Paragraph != 0; }
};

// Fills each line as far as it goes; a width of 0 breaks at '\n' only. There is always at least
// one line, even for empty text, and callers rely on it.
std::vector<Line> Break(const Letters& letters, float width) {
  std::vector<Line> lines;
  auto close = [&](size_t first, size_t end) {
    Line line{first, end};
    float pen = 0;
    // Advances of 10, 10 and a space of 5 give a width of 20 and 5 of spaces.
    for (size_t i = first; i < end; ++i) {
      pen += letters[i].Shape.Advance;
      if (!letters[i].IsSpace && !letters[i].IsBreak) line.Width = pen;
    }
    line.Spaces = pen - line.Width;
    lines.push_back(line);
  };
  // `lastEnd` is the last place where the current line may end. It is greater than `first` only
  // once such a place was passed.
  size_t first = 0, lastEnd = 0;
  float pen = 0;
  for (size_t i = 0; i < letters.size(); ++i) {
    const Letter& letter = letters[i];
    if (letter.IsBreak) {
      close(first, i + 1);
      first = lastEnd = i + 1;
      pen = 0;
      continue;
    }
    pen += letter.Shape.Advance;
    // Spaces may hang over the edge. The small tolerance keeps rounding from wrapping text that
    // just fits.
    if (width > 0 && pen > width + 0.01f && !letter.IsSpace) {
      const bool cutsWord = lastEnd <= first;  // a single word is longer than the line
      const size_t end = cutsWord ? letters.Begin(i) : lastEnd;
      // If a single letter is wider than the line, `end` equals `first`. It then stays and sticks
      // out, as a line without letters would help nobody.
      if (end > first) {
        close(first, end);
        lines.back().CutsWord = cutsWord;
        first = lastEnd = end;
        pen = 0;
        // The letters from the new start up to this one were already passed and count towards the
        // new line. With a width of 100 and advances of 30 in one word, the fourth letter makes
        // 120, the line closes behind three, and `pen` restarts at 30.
        for (size_t j = first; j <= i; ++j) pen += letters[j].Shape.Advance;
      }
    }
    // Comes after the check of the width, or a letter that is too far right would itself count as
    // a place to end the line.
    if (letter.MayEndLine) lastEnd = i + 1;
  }
  close(first, letters.size());
  return lines;
}

// The glyphs of a line as they are drawn, from left to right.
std::vector<size_t> Order(const Letters& letters, const Line& line) {
  // Glyphs drawn together move as one, so that marks stay behind their letter when a run is
  // reversed.
  struct Group {
    size_t First, End;
    uint8_t Level;
  };
  std::vector<Group> groups;
  uint8_t highest = 0;
  for (size_t i = line.First, end; i < line.End; i = end) {
    for (end = i + 1; end < line.End && letters.Begin(end) == i;) ++end;
    groups.push_back({i, end, letters[i].Level});
  }
  // Must come before the highest level is looked up, as it changes levels.
  for (size_t i = groups.size();
       i > 0 && (letters[groups[i - 1].First].IsSpace || letters[groups[i - 1].First].IsBreak);)
    groups[--i].Level = letters[line.First].Paragraph;  // trailing spaces take the direction of the paragraph
  for (const Group& group : groups) highest = std::max(highest, group.Level);
  // From the highest level down, each stretch of that level or above is reversed. Levels 0 1 1 2 2
  // first give the groups 0 1 2 4 3, then 0 3 4 2 1: the inner run reads from left to right again.
  for (uint8_t level = highest; level > 0; --level)
    for (size_t i = 0, end; i < groups.size(); i = end + 1) {
      for (end = i; end < groups.size() && groups[end].Level >= level;) ++end;
      std::reverse(groups.begin() + ptrdiff_t(i), groups.begin() + ptrdiff_t(end));
    }
  std::vector<size_t> order;
  for (const Group& group : groups)
    for (size_t i = group.First; i < group.End; ++i) order.push_back(i);
  return order;
}

// Adds the caret's places in letters that are drawn together from `x` on: a ligature holds more than one letter.
void AddStops(const Plain& plain, const Letters& letters, size_t first, float x, float width, float bottom,
              std::vector<TextLayout::Stop>& stops) {
  // `first` must be the first glyph of its letter, as the search for the last one compares with
  // it.
  const Letter& letter = letters[first];
  size_t last = first;
  while (last + 1 < letters.size() && letters.Begin(last + 1) == first) ++last;
  const size_t end = last + 1 < letters.size() ? letters[last + 1].Shape.Byte : plain.Text.size();
  std::vector<uint32_t> begins;
  for (size_t at = letter.Shape.Byte; at < end;) {
    const auto begin = uint32_t(at);
    // The caret never stops between a letter and its marks. A mark at the very start gets a place,
    // so `begins` is not empty for the division below.
    if (!IsMark(TakeLetter(plain.Text, at)) || begins.empty()) begins.push_back(begin);
  }
  // The width is shared out evenly. A ligature of two letters, 20 wide at 100, has stops at 100
  // and 110; read from the right they are at 120 and 110, and the last one ends at 100.
  const float step = (letter.Level % 2 ? -width : width) / float(begins.size());
  if (letter.Level % 2) x += width;
  for (uint32_t begin : begins) {
    stops.push_back({begin, x, bottom, x + step, letter.Paragraph != 0});
    x += step;
  }
}

// Depends on the order of TextAlign, three columns in each of three rows: Center is 4, so its
// column and its row are both 1, which gives a half each.
float Share(TextAlign align) { return static_cast<float>(static_cast<int>(align) % 3) / 2; }
float HeightShare(TextAlign align) { return static_cast<float>(static_cast<int>(align) / 3) / 2; }

// The left end of a line, spaces included.
float BeginOf(const Line& line, const Letters& letters, const TextStyle& style, float width) {
  const bool fromRight = line.FromRight(letters);
  const float share = Share(style.Align);
  // Left becomes right for a line read from the right; the other alignments stay. In a box of 100,
  // such a line of 60 with 5 of spaces begins at 35: its spaces hang out on the left, and the
  // letters start at 40.
  const float x = (width - line.Width) * (fromRight && share == 0 ? 1 : share);
  return fromRight ? x - line.Spaces : x;
}

// Adds the places of the caret in all lines. `bottom`: of the first line.
void AddAllStops(const Plain& plain, const Letters& letters, const std::vector<Line>& lines, const TextStyle& style,
                 float width, float bottom, std::vector<TextLayout::Stop>& stops) {
  const float pitch = style.Size * style.LineSpacing * letters.Pitch;
  float x = 0;
  for (const Line& line : lines) {
    if (&line != &lines.front()) bottom -= pitch;
    x = BeginOf(line, letters, style, width);
    const std::vector<size_t> order = Order(letters, line);
    for (size_t at = 0; at < order.size(); ++at) {
      const size_t i = order[at];
      // Glyphs of one letter are neighbours in `order`, so their advances can be added up until
      // another letter comes.
      if (letters.Begin(i) == i) {
        float together = letters[i].Shape.Advance;
        for (size_t j = at + 1; j < order.size() && letters.Begin(order[j]) == i; ++j)
          together += letters[order[j]].Shape.Advance;
        AddStops(plain, letters, i, x, together, bottom, stops);
      }
      x += letters[i].Shape.Advance;
    }
  }
  // The stops were added from left to right, which differs from the order of the text where it is
  // read from the right.
  std::ranges::stable_sort(stops, {}, &TextLayout::Stop::Byte);
  const Line& last = lines.back();
  // The caret at the end stands behind the last letter. If the last line is empty, `x` is still
  // the beginning of that line from the loop.
  if (last.First < last.End) x = stops.back().End;
  stops.push_back({static_cast<uint32_t>(plain.Text.size()), x, bottom, x, last.FromRight(letters)});
}

Rgba8 TintOf(const Letter& letter, const TextStyle& style, Rgba8 plain, bool isOutline) {
  // An outline has one colour whatever the tags say, and `style.Outline` must be set for it. The
  // opacity of the style applies on top: 128 on a tint of 128 gives 64.
  if (!isOutline && !letter.How->Tint) return plain;
  Rgba8 tint = isOutline ? style.Outline->ToRgba8() : *letter.How->Tint;
  tint.A = static_cast<uint8_t>(tint.A * plain.A / 255);
  return tint;
}

// The height of so many lines. Only between them is there more room for fonts whose letters fill a line.
float Height(size_t lines, const TextStyle& style, float pitch) {
  const float line = style.Size * style.LineSpacing;
  // With a size of 48 and a pitch of 1.5, one line is 48 high, as with any pitch, and two are 120.
  return line * (float(lines) * pitch - (pitch - 1));
}

Vec2 Measure(const std::vector<Line>& lines, const TextStyle& style, float pitch) {
  Vec2 size(0, Height(lines.size(), style, pitch));
  for (const Line& line : lines) size.x = std::max(size.x, line.Width);
  return size;
}

// Drops the lines below the box, and ends the last one in dots.
bool Cut(Font& font, const TextStyle& style, Vec2 box, Letters& letters, std::vector<Line>& lines) {
  // One line stays however low the box is. A twentieth of the font size may stick out.
  size_t room = 1;
  while (room < lines.size() && Height(room + 1, style, letters.Pitch) <= box.y + 0.05f * style.Size) ++room;
  const bool isTooHigh = box.y > 0 && lines.size() > room;
  if (isTooHigh) lines.resize(room);
  bool isCut = false;
  for (size_t i = 0; i < lines.size(); ++i) {
    Line& line = lines[i];
    // Dots are needed where a line is too wide, and at the end of the last line left when others
    // were dropped, even if that line fits.
    if (line.Width <= box.x + 0.01f && !(isTooHigh && i + 1 == lines.size())) continue;
    isCut = true;
    std::vector<Glyph> dots;
    font.Shape("…", 0, std::string_view("…").size(), false, style.Size, dots);
    float width = 0;
    for (const Glyph& dot : dots) width += dot.Advance;
    size_t end = line.First;
    float pen = 0;
    // Keeps letters only while the dots still fit behind them.
    for (; end < line.End && !letters[end].IsBreak && pen + letters[end].Shape.Advance + width <= box.x; ++end)
      pen += letters[end].Shape.Advance;
    // Goes back to the beginning of a letter, so that none is left without some of its marks.
    for (const size_t begin = end < line.End ? letters.Begin(end) : end; end > std::max(begin, line.First);)
      pen -= letters[--end].Shape.Advance;
    while (end > line.First && letters[end - 1].IsSpace) pen -= letters[--end].Shape.Advance;
    // The dots take the place of the letters behind `end`, of which there is at least one.
    if (end == letters.size()) letters.push_back(letters.back());
    // Taken only now, because adding a letter may move the others in memory.
    Letter& last = letters[end];
    // The dots keep the place in the text of the letter they replace, which the caret needs.
    const uint32_t byte = last.Shape.Byte;
    last = {.Shape = dots.empty() ? Glyph() : dots[0],
            .How = last.How,
            .Level = last.Paragraph,
            .Paragraph = last.Paragraph};
    last.Shape.Byte = byte;
    // The letters behind the dots stay in the list but belong to no line, so they are not drawn.
    line.End = end + 1;
    line.Width = pen + width;
    line.Spaces = 0;
  }
  return isCut;
}

}  // namespace

void TextLayout::Set(Font& font, std::string_view text, const TextStyle& style, Vec2 box, float scale) {
  const Plain plain = Split(text, style);
  Letters letters = Shape(font, plain, style.Size);
  std::vector<Line> lines = Break(letters, style.Wraps ? box.x : 0);
  // Runs before anything is measured, since it changes both the letters and the lines.
  IsCut = style.IsCut && Cut(font, style, box, letters, lines);

  const float height = style.Size * style.LineSpacing;
  LineHeight = height * letters.Pitch;
  Lines = static_cast<int>(lines.size());
  Size = Measure(lines, style, letters.Pitch);
  const Rgba8 plainTint = style.Tint.ToRgba8();
  // Y points up. In a box 100 high, text of 60 has its top at 100, 80 or 60 for top, middle and
  // bottom.
  const float top = box.y - (box.y - Size.y) * HeightShare(style.Align);
  Stops.clear();
  // Stops count bytes of the text without tags, which is the text as given only when it is not
  // rich. The extra room of a high line lies half above and half below: with 72 and 48, the bottom
  // is 60 under the top.
  if (!style.IsRich) AddAllStops(plain, letters, lines, style, box.x, top - (LineHeight + height) / 2, Stops);
  auto write = [&](bool isOutline) {
    float y = top - Font::Ascent(style.Size);
    for (const Line& line : lines) {
      float x = BeginOf(line, letters, style, box.x);
      for (const size_t i : Order(letters, line)) {
        const Letter& letter = letters[i];
        const Glyph& glyph = letter.Shape;
        // Breaks and glyphs without a picture add no rectangle, but their advance still moves the
        // pen.
        const GlyphPicture picture = letter.IsBreak ? GlyphPicture() : font.Draw(glyph, style.Size, scale, isOutline);
        if (picture.Place.Width > 0) {
          // Every letter begins at a whole pixel, so that the same one looks the same everywhere.
          const Vec2 pen((x + glyph.Offset.x) * scale, (y + glyph.Offset.y) * scale);
          const Rect place{std::round(pen.x) + picture.Place.X, std::round(pen.y) + picture.Place.Y,
                           picture.Place.Width, picture.Place.Height};
          // Whole pixels again, a fifth of the height.
          const float slant = letter.How->IsItalic ? std::round(place.Height * 0.2f) : 0;
          Quads.push_back({place, picture.Uv, TintOf(letter, style, plainTint, isOutline), slant});
        }
        x += glyph.Advance;
      }
      y -= LineHeight;
    }
  };
  uint32_t version;
  int tries = 0;
  do {  // again when the glyph sheet was full: its glyphs have moved
    // Read before drawing: if it differs afterwards, rectangles written earlier hold outdated
    // places in the sheet, so all are made anew, three times at most.
    version = Font::SheetVersion();
    Quads.clear();
    // All outlines come before all letters in `Quads`, so that in this order none covers a
    // neighbouring letter.
    if (style.Outline) write(true);
    write(false);
  } while (version != Font::SheetVersion() && ++tries < 3);
}

std::string PlainInRichText(std::string_view text) {
  // "a<b" becomes "a<<>b", which Split turns back into "a<b". A '>' needs no care, as it means
  // nothing without a '<'.
  std::string rich;
  for (const char letter : text) letter == '<' ? rich += "<<>" : rich += letter;
  return rich;
}

std::optional<Rgba8> ReadColor(std::string_view text) {
  // The check of the length keeps a single quote from counting as both ends.
  if (text.size() >= 2 && text.front() == '"' && text.back() == '"') text = text.substr(1, text.size() - 2);
  for (auto& [name, color] : COLOR_NAMES)
    if (text == name) return color;
  if (!text.starts_with('#') || (text.size() != 7 && text.size() != 9)) return {};
  uint32_t value = 0;
  auto [end, error] = std::from_chars(text.data() + 1, text.data() + text.size(), value, 16);
  // All digits must have been read: "#12345G" stops early and gives no colour.
  if (error != std::errc() || end != text.data() + text.size()) return {};
  // Without an alpha the colour is opaque: "#FF8000" becomes 0xFF8000FF, that is 255, 128, 0, 255.
  if (text.size() == 7) value = value << 8 | 0xFF;
  return Rgba8{uint8_t(value >> 24), uint8_t(value >> 16), uint8_t(value >> 8), uint8_t(value)};
}

Vec2 MeasureText(Font& font, std::string_view text, const TextStyle& style, float width, bool* cutsWord) {
  const Plain plain = Split(text, style);
  const Letters letters = Shape(font, plain, style.Size);
  // `IsCut` has no effect here: the size is that of the whole text, with all of its lines.
  const std::vector<Line> lines = Break(letters, style.Wraps ? width : 0);
  if (cutsWord) *cutsWord = std::ranges::any_of(lines, &Line::CutsWord);
  return Measure(lines, style, letters.Pitch);
}

}  // namespace Qel::Engine
