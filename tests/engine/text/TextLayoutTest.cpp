/*
 * Lays out short texts with the default font and checks the result by its numbers: how many quads
 * are drawn, how many lines there are and where the stops lie. A stop ties a byte of the text to a
 * place, so the tests can follow the cursor, the direction of reading and the line breaks without
 * looking at a picture. The fixture's Set() does the layout in a wide box unless a test gives a
 * narrower one.
 */
#include "engine/text/TextLayout.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Utf8.h"
#include "engine/gfx/Sprite.h"
#include "engine/gfx/Texture.h"
#include "engine/text/Scripts.h"
#include "tests/support/Offscreen.h"

namespace Qel::Engine {
namespace {

class TextLayoutTest : public Testing::Offscreen {
 protected:
  TextLayout Set(std::string_view text, TextStyle style, Vec2 box = Vec2(1000, 100)) {
    TextLayout layout;
    layout.Set(*Font::Default(), text, style, box, 1);
    return layout;
  }
  size_t Letters(std::string_view text) { return Set(text, {}).Quads.size(); }
};

TEST_F(TextLayoutTest, KnownTagsChangeTheLookAndOthersAreShown) {
  EXPECT_EQ(Letters("<color=red>ab</color>c"), 3u);
  EXPECT_EQ(Letters("a<b"), 3u);
  EXPECT_EQ(Letters("<size=3>"), 8u);
  // Five digits make no colour, so the 14 characters of the tag are shown in front of the a.
  EXPECT_EQ(Letters("<color=#12345>a"), 15u);
  EXPECT_EQ(Letters("a</b>"), 5u);
  TextLayout layout = Set("<color=#FF000080>a</color>b<b>c</b>", {});
  ASSERT_EQ(layout.Quads.size(), 3u);
  // The last two digits are the opacity: 80 in hexadecimal is 128.
  EXPECT_EQ(layout.Quads[0].Tint, (Rgba8{255, 0, 0, 128}));
  EXPECT_EQ(layout.Quads[1].Tint, (Rgba8{255, 255, 255, 255}));
}

TEST_F(TextLayoutTest, WhatOthersHaveWrittenHoldsNoTags) {
  const std::string written = "<b>a</b> <<>";
  const TextLayout shown = Set(PlainInRichText(written), {}), plain = Set(written, {.IsRich = false});
  // Escaped text read as rich text must come out like the raw text read as plain text.
  EXPECT_EQ(shown.Quads.size(), plain.Quads.size());
  EXPECT_EQ(shown.Size, plain.Size);
}

TEST_F(TextLayoutTest, FacesStandBetweenLetters) {
  const Bitmap face(11, 11, {250, 10, 20, 255});
  Font::SetSprites({std::make_shared<Sprite>("Face", Texture::Create(face), Rect{0, 0, 11, 11}, Vec2(0.5f), Border{},
                                             std::make_shared<SheetPixels>(face)),
                    nullptr});
  // The second entry is null, so the ten characters of the tag are shown instead.
  EXPECT_EQ(Letters("<sprite=1>"), 10u) << "there is none";
  const TextStyle red{.Size = 24, .Tint = Color(1, 0, 0, 0.5f), .Outline = WHITE};
  const TextLayout layout = Set("<color=blue>a<sprite=0><sprite=0></color>", red);
  ASSERT_EQ(layout.Quads.size(), 4u) << "outline, letter and two faces";
  // The face ignores both the blue of the tag and the red of the style. It takes over the opacity
  // alone, where 0.5 becomes 128.
  EXPECT_EQ(layout.Quads[2].Tint, (Rgba8{255, 255, 255, 128})) << "its own colours, as clear as the text";
  EXPECT_EQ(layout.Quads[2].Place.Size(), Vec2(22, 22));
  EXPECT_EQ(layout.Quads[3].Place.X - layout.Quads[2].Place.X, 24);
  // Faces stand 24 units apart, so two take 48 of the 50 units and the third goes to a new line.
  EXPECT_EQ(Set("<sprite=0><sprite=0><sprite=0>", {.Size = 24}, {50, 0}).Lines, 2);

  const uint32_t version = Font::SheetVersion();
  // New sizes need new letters in the shared sheet, until it is full and its version changes. The
  // face has to be drawn again after that.
  for (int size = 100; version == Font::SheetVersion() && size < 400; ++size) Set("WMQ@", {.Size = float(size) + 0.3f});
  ASSERT_NE(version, Font::SheetVersion()) << "the sheet never was full";
  EXPECT_EQ(Set("<sprite=0>", {}).Quads.size(), 1u) << "it comes back";
}

TEST_F(TextLayoutTest, LinesBreakBetweenWords) {
  TextStyle style;
  float word = MeasureText(*Font::Default(), "word", style).x,
        two = MeasureText(*Font::Default(), "word word", style).x;
  EXPECT_EQ(Set("word word word", style, {two, 0}).Lines, 2);
  // One unit less than two words need leaves one word to a line.
  EXPECT_EQ(Set("word word word", style, {two - 1, 0}).Lines, 3);
  EXPECT_EQ(Set("wordword", style, {word, 0}).Lines, 2) << "a long word is cut";
  EXPECT_EQ(Set("a\n\nb", style).Lines, 3);
  EXPECT_EQ(Set("天地玄黄", style, {100, 0}).Lines, 2) << "no spaces needed";
  EXPECT_EQ(Set("", style).Lines, 1);
}

TEST_F(TextLayoutTest, CaretsStandBetweenLetters) {
  TextStyle style{.Align = TextAlign::Left, .IsRich = false};
  TextLayout layout = Set("aä<", style);
  // One stop stands before each of the three letters and one at the end.
  ASSERT_EQ(layout.Stops.size(), 4u);
  // The a takes one byte and the ä two, so the third letter starts at byte 3.
  EXPECT_EQ(layout.Stops[2].Byte, 3u);
  EXPECT_FLOAT_EQ(layout.Stops[3].X, layout.Size.x);
}

TEST_F(TextLayoutTest, LettersStandInTheDirectionOfTheirScript) {
  struct Case {
    const char *Text, *FromTheLeft;
    bool FromRight;
  };
  constexpr Case CASES[] = {{"ab 12", "ab 12", false},     {"اب", "با", true},
                            {"اب 12 ج", "ج 12 با", true},  {"اب Quarvo!", "!Quarvo با", true},
                            {"ab اب 1", "ab 1 با", false}, {"لا", "ال", true}};  // the two letters are drawn as one
  for (const Case& c : CASES) {
    TextLayout layout = Set(c.Text, {.IsRich = false}, {500, 48});
    EXPECT_EQ(layout.Stops.front().FromRight, c.FromRight) << c.Text;
    // Text that reads from the right starts at the right edge of the box, which is 500 wide.
    EXPECT_NEAR(layout.Stops.front().X, c.FromRight ? 500 : 0, 0.1f) << c.Text;
    layout.Stops.pop_back();  // the end of the text
    // Stops come in the order of the text. Sorted by their left edge, which is X or End depending
    // on the direction, they give the order on the screen.
    std::ranges::sort(layout.Stops, {}, [](const TextLayout::Stop& stop) { return std::min(stop.X, stop.End); });
    std::string shown;
    for (const TextLayout::Stop& stop : layout.Stops) {
      size_t end = stop.Byte;
      TakeLetter(c.Text, end);
      shown += std::string_view(c.Text).substr(stop.Byte, end - stop.Byte);
    }
    EXPECT_EQ(shown, c.FromTheLeft);
  }
}

TEST(ScriptsTest, LinesEndWhereReadersExpectIt) {
  constexpr std::pair<const char*, const char*> CASES[] = {{"half-way home, she said", "half-|way |home, |she |said"},
                                                           {"天地，玄黄（宇宙）。", "天|地，|玄|黄|（宇|宙）。"},
                                                           {"한국어, 좋은 말2개", "한국어, |좋은 |말2개"},
                                                           {"ภาษาไทยน้ำดี", "ภาษา|ไทย|น้ำดี"},
                                                           {"", ""}};
  for (auto [text, expected] : CASES) {
    // There is one entry per byte. True means that a line may end after that byte, so a bar goes
    // behind it; the end of the text gets none.
    const std::vector<bool> ends = LineEnds(text);
    std::string shown;
    for (size_t i = 0; i < ends.size(); ++i) {
      shown += text[i];
      if (ends[i]) shown += '|';
    }
    EXPECT_EQ(shown, expected);
  }
}

TEST_F(TextLayoutTest, AWordTakesItsLettersFromOneFont) {
  for (const char* word : {"Nhữngᵹ", "방뷁각", "ปู่ซื้อ"}) {  // our own font, or the first with Korean, lacks one of them
    std::vector<Glyph> glyphs;
    Font::Default()->Shape(word, 0, std::string_view(word).size(), false, 48, glyphs);
    for (const Glyph& glyph : glyphs) {
      EXPECT_EQ(glyph.Face, glyphs[0].Face) << word;
      // Glyph 0 is what a font shows for a letter it lacks.
      EXPECT_NE(glyph.Id, 0u) << word;
    }
  }
}

TEST_F(TextLayoutTest, LinesBreakAtTheSameWordInEveryWindow) {
  const std::string_view text = "Größe, ещё и ещё: a text that is long enough to break in many places, 天地玄黄";
  for (float size : {36.0f, 48.0f, 72.0f}) {
    TextStyle style{.Size = size, .IsRich = false};
    TextLayout large, small;
    large.Set(*Font::Default(), text, style, {700, 0}, 1);
    // This one is drawn at 800 / 1440, about 0.56 of the size, in a box of the same 700 units.
    // Equal heights of the stops mean that the lines break at the same letters.
    small.Set(*Font::Default(), text, style, {700, 0}, 800 / 1440.0f);
    ASSERT_EQ(large.Stops.size(), small.Stops.size());
    for (size_t i = 0; i < large.Stops.size(); ++i) EXPECT_EQ(large.Stops[i].Y, small.Stops[i].Y);
  }
}

TEST_F(TextLayoutTest, WhatDoesNotFitEndsInDots) {
  struct Case {
    const char* Text;
    bool Wraps;
    Vec2 Box;
    bool IsCut;
    int Lines;
  };
  // A box 48 high has room for one line here, and one 100 high for two.
  constexpr Case CASES[] = {{"short", false, {500, 48}, false, 1},
                            {"much too long for a box", false, {200, 48}, true, 1},
                            {"four words on lines", true, {150, 100}, true, 2},
                            {"a\nb\nc", true, {150, 100}, true, 2},
                            {"", true, {0, 0}, false, 1}};
  for (const Case& c : CASES) {
    // IsCut in the style allows the cut, and IsCut in the layout tells whether there was one.
    TextLayout layout = Set(c.Text, {.Wraps = c.Wraps, .IsCut = true}, c.Box);
    EXPECT_EQ(layout.IsCut, c.IsCut) << c.Text;
    EXPECT_EQ(layout.Lines, c.Lines) << c.Text;
    EXPECT_LE(layout.Size.x, std::max(c.Box.x, 1.0f)) << c.Text;
  }
}

}  // namespace
}  // namespace Qel::Engine
