#include "engine/text/TextLayout.h"

#include "tests/support/Offscreen.h"

namespace Qel::Engine {
namespace {

class TextLayoutTest : public Testing::Offscreen {
 protected:
  TextLayout Set(std::string_view text, TextStyle style, Vec2 box = Vec2(1000, 100)) {
    TextLayout layout;
    layout.Set(*Font::Default(), text, style, box);
    return layout;
  }
  size_t Letters(std::string_view text) { return Set(text, {}).Quads.size(); }
};

TEST_F(TextLayoutTest, KnownTagsChangeTheLookAndOthersAreShown) {
  EXPECT_EQ(Letters("<color=red>ab</color>c"), 3u);
  EXPECT_EQ(Letters("a<b"), 3u);
  EXPECT_EQ(Letters("<size=3>"), 8u);
  EXPECT_EQ(Letters("<color=#12345>a"), 15u);
  EXPECT_EQ(Letters("a</b>"), 5u);
  TextLayout layout = Set("<color=#FF000080>a</color>b<b>c</b>", {});
  ASSERT_EQ(layout.Quads.size(), 4u);  // bold letters are drawn twice
  EXPECT_EQ(layout.Quads[0].Tint, (Rgba8{255, 0, 0, 128}));
  EXPECT_EQ(layout.Quads[1].Tint, (Rgba8{255, 255, 255, 255}));
}

TEST_F(TextLayoutTest, LinesBreakBetweenWords) {
  TextStyle style;
  float word = MeasureText(*Font::Default(), "word", style).x,
        two = MeasureText(*Font::Default(), "word word", style).x;
  EXPECT_EQ(Set("word word word", style, {two, 0}).Lines, 2);
  EXPECT_EQ(Set("word word word", style, {two - 1, 0}).Lines, 3);
  EXPECT_EQ(Set("wordword", style, {word, 0}).Lines, 2) << "a long word is cut";
  EXPECT_EQ(Set("a\n\nb", style).Lines, 3);
  EXPECT_EQ(Set("天地玄黄", style, {word, 0}).Lines, 2) << "no spaces needed";
  EXPECT_EQ(Set("", style).Lines, 1);
}

TEST_F(TextLayoutTest, CaretsStandBetweenLetters) {
  TextStyle style{.Align = TextAlign::Left, .IsRich = false};
  TextLayout layout = Set("aä<", style);
  ASSERT_EQ(layout.Stops.size(), 4u);
  EXPECT_EQ(layout.Stops[2].Byte, 3u);
  EXPECT_FLOAT_EQ(layout.Stops[3].X, layout.Size.x);
}

}  // namespace
}  // namespace Qel::Engine
