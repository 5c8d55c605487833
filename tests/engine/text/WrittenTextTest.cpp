/*
 * Gives CleanText texts with control characters, piled-up marks and damaged bytes, and compares
 * what is left to show.
 */
#include "engine/text/WrittenText.h"

#include <gtest/gtest.h>

#include "engine/base/Utf8.h"

namespace Qel::Engine {
namespace {

TEST(WrittenTextTest, NobodySpoilsTheScreensOfOthers) {
  // The control characters come with their length, 8, because the literal would otherwise end at
  // its zero byte. Of six marks on one letter four remain.
  const struct {
    const char* Name;
    std::string Written, Shown;
  } CASES[] = {
      {"ordinary words", "Hello, wörld! 你好", "Hello, wörld! 你好"},
      {"line breaks and tabs", "a\nb\r\tc\u2028d", "a b  c d"},
      {"control characters", std::string("a\0b\x1b[31m", 8), "ab[31m"},
      {"direction of reading", "a\u202Egnp\u2066", "agnp"},
      {"a tower of marks", "a\u0301\u0301\u0301\u0301\u0301\u0301b", "a\u0301\u0301\u0301\u0301b"},
      {"nothing but spaces", " \u3000\u200B\n ", ""},
      {"spaces around", "  a  ", "a"},
      {"damaged bytes", "a\xFF\xC0\x80\xE2\x82", "a"},
      {"half a letter of other programs", "a\xED\xA0\x80z", "az"},
      {"markup stays as typed", "<color=red>", "<color=red>"},
  };
  for (const auto& c : CASES) EXPECT_EQ(CleanText(c.Written, 100), c.Shown) << c.Name;
  // The limit counts letters, not bytes: three ä take six bytes.
  EXPECT_EQ(CleanText("ääää", 3), "äää");
  EXPECT_EQ(CountLetters(CleanName(std::string(90, 'x'))), MOST_LETTERS_OF_NAME);
}

}  // namespace
}  // namespace Qel::Engine
