/*
 * Checks the functions that turn numbers, times, names and causes of death into short texts for
 * the player. Most tests are plain tables of input and expected text; the one about times also
 * switches the shared clock to virtual time.
 */
#include "shell/localization/DisplayTexts.h"

#include <gtest/gtest.h>

#include "engine/frame/Time.h"
#include "shell/ILocalizationController.h"
#include "shell/localization/FillText.h"

namespace Qel::Quarvo {
namespace {

TEST(DisplayTextsTest, MarksAreFilledOnce) {
  // The inserted "{1}" is not filled again, and {2} stays as it is because there is no third
  // value. D2 pads 7 to 07 but does not cut 123 below.
  EXPECT_EQ(FillText("{1:D2} of {0}, {2}", {"{1}", 7}), "07 of {1}, {2}");
  EXPECT_EQ(FillText("{ {x} {0", {1}), "{ {x} {0");
  EXPECT_EQ(FillText("{0}:{1:D2}", {-1, 123}), "-1:123");
}

TEST(DisplayTextsTest, NumbersAreShort) {
  struct Case {
    int64_t Number;
    const char *Count, *Size;
  };
  // Counts divide by 1000 and sizes by 1024: 1536 is 1.536 thousand, shown as 1.54k, but exactly
  // 1.5KB. A negative number shows as 0.
  constexpr Case CASES[] = {
      {-5, "0", "0"},         {500, "500", "500B"},    {999, "999", "999B"},        {1536, "1.54k", "1.5KB"},
      {15000, "15k", "14KB"}, {99999, "100k", "97KB"}, {1234567, "1.23M", "1.2MB"}, {52428800, "52.4M", "50MB"}};
  for (const Case& c : CASES) {
    EXPECT_EQ(ToHumanReadable(c.Number), c.Count);
    EXPECT_EQ(ToHumanReadable(c.Number, NumberSettings::SizeInBytes), c.Size);
  }
}

// The plain ILocalizationController answers with the names of text ids.
TEST(DisplayTextsTest, AWorldWasPlayedSomeTimeAgo) {
  Engine::Time::UseVirtualClock(0.1f);
  const ILocalizationController texts;
  constexpr int64_t HOUR = 3600 * Engine::Time::TICKS_PER_SECOND;
  struct Case {
    int Hours;
    const char* Text;
  };
  // Units are whole and rounded down: 30 hours make 1 day, 13 days 1 week and 20 days 2 weeks.
  constexpr Case CASES[] = {{5, "LastTimePlayed - Today"},
                            {30, "LastTimePlayed - 1 DayAgo"},
                            {50, "LastTimePlayed - 2 DaysAgo"},
                            {13 * 24, "LastTimePlayed - 1 WeekAgo"},
                            {20 * 24, "LastTimePlayed - 2 WeeksAgo"}};
  for (const Case& c : CASES) EXPECT_EQ(GetLastPlayingTime(texts, Engine::Time::UtcTicks() - c.Hours * HOUR), c.Text);
  const std::string years = GetLastPlayingTime(texts, Engine::Time::UtcTicks() - 3 * 365 * 24 * HOUR);
  EXPECT_NE(years.find("YearsAgo"), std::string::npos) << years;
  Engine::Time::UseVirtualClock(0);
}

TEST(DisplayTextsTest, WordsAreSplit) {
  EXPECT_EQ(SplitCamelCase("SlainByMonster"), "Slain By Monster");
  // The last capital of a run begins the next word. Cyrillic letters take two bytes each in UTF-8,
  // so the split has to go by characters.
  EXPECT_EQ(SplitCamelCase("ABCWord"), "ABC Word");
  EXPECT_EQ(SplitCamelCase("МойДом"), "Мой Дом");
  EXPECT_EQ(FixArgsParam("  \"abc\" "), "abc");
}

TEST(DisplayTextsTest, OnlyAPlayerIsNamedAsKiller) {
  const ILocalizationController texts;
  EXPECT_EQ(GetCauseOfDeath(texts, DamageType::Campfire), "SlainByFire");
  EXPECT_EQ(GetCauseOfDeath(texts, DamageType::Witch, "Bob"), "Slain");
}

}  // namespace
}  // namespace Qel::Quarvo
