/*
 * Puts short display texts together from numbers, times and the words that an
 * ILocalizationController hands out. The functions keep no state and don't build on one another;
 * FillText fills the marks, DateOf gives calendar days and SplitAt parts words. A cause of death
 * or a difficulty that is in no table gets a default text.
 */
#include "shell/localization/DisplayTexts.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <vector>

#include "core/DebugQel.h"
#include "engine/base/Utf8.h"
#include "engine/base/Words.h"
#include "engine/frame/Calendar.h"
#include "engine/platform/Device.h"
#include "engine/text/UpperCase.h"
#include "shell/ILocalizationController.h"
#include "shell/localization/FillText.h"

namespace Qel::Quarvo {

namespace {

struct Death {
  DamageType Cause;
  UIElement Text;
};
// Several causes may share one text. A cause that isn't listed gets the general UIElement::Slain,
// so a new DamageType works without an entry here.
constexpr Death DEATHS[] = {
    {DamageType::Mob, UIElement::SlainByMonster},
    {DamageType::CursedFrank, UIElement::SlainByMonster},
    {DamageType::Ghost, UIElement::SlainByMonster},
    {DamageType::PumpkinJack, UIElement::SlainByMonster},
    {DamageType::CookieAngry, UIElement::SlainByMonster},
    {DamageType::Creebez, UIElement::SlainByMonster},
    {DamageType::Hunger, UIElement::SlainByHunger},
    {DamageType::Drowning, UIElement::SlainByDrowning},
    {DamageType::Blast, UIElement::SlainByBlast},
    {DamageType::RocketBlast, UIElement::SlainByBlast},
    {DamageType::Cactus, UIElement::SlainByCactus},
    {DamageType::Player, UIElement::SlainByPlayer},
    {DamageType::Falling, UIElement::SlainByFalling},
    {DamageType::Fire, UIElement::SlainByFire},
    {DamageType::AfterBurning, UIElement::SlainByFire},
    {DamageType::Campfire, UIElement::SlainByFire},
    {DamageType::Suffocation, UIElement::SlainBySuffocation},
    {DamageType::Lava, UIElement::SlainByLava},
    {DamageType::Zombie, UIElement::SlainByZombie},
    {DamageType::Spider, UIElement::SlainBySpider},
    {DamageType::Skeleton, UIElement::SlainBySkeleton},
    {DamageType::Lion, UIElement::SlainByLion},
    {DamageType::Scorpion, UIElement::SlainByScorpion},
    {DamageType::PolarBear, UIElement::SlainByPolarBear},
    {DamageType::GrizzlyBear, UIElement::SlainByBear},
    {DamageType::ServerPlayer, UIElement::SlainByServerPlayer},
    {DamageType::AggressiveFish, UIElement::SlainByPiranha},
    {DamageType::Mummy, UIElement::SlainByMummy},
    {DamageType::BlackSkeleton, UIElement::SlainByBlackSkeleton},
    {DamageType::Mantis, UIElement::SlainByMantis},
    {DamageType::Anvil, UIElement::SlainByAnvil},
    {DamageType::Magma, UIElement::SlainByMagma},
    {DamageType::Potion, UIElement::SlainByPotion},
    {DamageType::Wolf, UIElement::SlainByWolf},
    {DamageType::IronGolem, UIElement::SlainByGolem},
    {DamageType::Enderman, UIElement::SlainByEnderman},
    {DamageType::Ghast, UIElement::SlainByGhast},
    {DamageType::Slime, UIElement::SlainBySlime},
    {DamageType::ZombieTrader, UIElement::SlainByZombieTrader},
    {DamageType::EnderPearl, UIElement::SlainByEnderPearl},
    {DamageType::Poison, UIElement::SlainByPoison},
};

std::chrono::year_month_day DateOf(int64_t utcTicks) {
  return std::chrono::floor<std::chrono::days>(Engine::Time::FromTicks(utcTicks));
}

// Splits words: puts a space behind the first letter of each match of the pattern, in which "a" stands for a small
// letter, "A" for anything else. The next search begins behind the letters that one has taken.
std::string SplitAt(std::string_view text, std::string_view pattern) {
  // `letters` and `kinds` keep step: entry i of both is the same letter, however many bytes it
  // takes in UTF-8. So the pattern is compared letter by letter, and no letter is cut in two.
  std::vector<std::string_view> letters;
  std::string kinds;
  for (size_t at = 0; at < text.size();) {
    const size_t start = at;
    kinds += Engine::IsLowerCase(Engine::TakeLetter(text, at)) ? 'a' : 'A';
    letters.push_back(text.substr(start, at - start));
  }
  std::string split;
  for (size_t i = 0, taken = 0; i < letters.size(); ++i) {
    split += letters[i];
    // With "aA", "myTip" has the kinds aaAaa: the match at 1 puts the space behind y, and `taken`
    // becomes 3. Near the end fewer kinds are left than the pattern has, which counts as no match.
    if (i < taken || kinds.compare(i, pattern.size(), pattern) != 0) continue;
    split += ' ';
    taken = i + pattern.size();
  }
  return split;
}

}  // namespace

std::string GetCauseOfDeath(const ILocalizationController& texts, DamageType causeOfDeath, std::string_view enemy) {
  const auto found = std::ranges::find(DEATHS, causeOfDeath, &Death::Cause);
  const std::string text = texts.GetDescription(found == std::end(DEATHS) ? UIElement::Slain : found->Text);
  return causeOfDeath == DamageType::ServerPlayer ? FillText(text, {enemy}) : text;
}

std::string GetDifficultyText(const ILocalizationController& texts, KitloCore::LevelDifficulty level) {
  constexpr UIElement NAMES[] = {UIElement::Peaceful, UIElement::Easy, UIElement::Normal, UIElement::Hard};
  // NAMES follows the numbers of LevelDifficulty. The cast makes a negative level huge, so it
  // falls back to Easy like one beyond the table.
  const UIElement name = size_t(level) < std::size(NAMES) ? NAMES[size_t(level)] : UIElement::Easy;
  return texts.GetDescription(UIElement::Difficulty) + ": " + texts.GetDescription(name);
}

std::string GetLastPlayingTime(const ILocalizationController& texts, int64_t utcTicks) {
  constexpr int64_t DAY = 24 * 3600 * Engine::Time::TICKS_PER_SECOND;
  // Whole spans of 24 hours, not calendar days: 23 hours ago is Today even if midnight lies
  // between. A time ahead of now is Today too.
  const int64_t now = Engine::Time::UtcTicks(), days = (now - utcTicks) / DAY;
  const std::string label = texts.GetDescription(UIElement::LastTimePlayed);
  const auto ago = [&](int64_t count, UIElement one, UIElement many, bool isOne) {
    return FillText("{0} - {1} {2}", {label, count, texts.GetDescription(isOne ? one : many)});
  };
  if (days < 1) return FillText("{0} - {1}", {label, texts.GetDescription(UIElement::Today)});
  if (days < 7) return ago(days, UIElement::DayAgo, UIElement::DaysAgo, days < 2);
  // Weeks are rounded down: 20 days are 2 weeks, and 7 to 13 days take the singular.
  if (days < 28) return ago(days / 7, UIElement::WeekAgo, UIElement::WeeksAgo, days < 14);
  const auto today = DateOf(now), then = DateOf(utcTicks);
  const int months = int(unsigned(today.month())) - int(unsigned(then.month()));
  if (months > 0) return ago(months, UIElement::MonthAgo, UIElement::MonthsAgo, months == 1);
  const int years = int(today.year()) - int(then.year());
  return years > 0 ? ago(years, UIElement::YearAgo, UIElement::YearsAgo, years == 1) : std::string();
}

std::string ToHumanReadable(uint64_t number, const NumberSettings& settings) {
  // The first stage that fits counts, so BaseStages has to run from the largest base to the
  // smallest. A number below all of them is shown in full.
  const auto stage =
      std::ranges::find_if(settings.BaseStages, [number](const auto& each) { return each.IntBase <= number; });
  if (stage == settings.BaseStages.end()) return std::to_string(number);
  // The smallest number with NumberLength digits: 100 for a length of 3. A quotient from there on
  // fills the digits by itself, and its fraction is cut off.
  uint64_t limit = 1;
  for (int i = 1; i < settings.NumberLength; ++i) limit *= 10;
  const uint64_t quotient = number / stage->IntBase;
  if (quotient >= limit) return std::to_string(quotient) + std::string(stage->Symbol);
  const double value = double(float(number) / float(stage->IntBase));
  // Chooses the scale so that whole part and fraction have NumberLength digits together. For a
  // length of 3 and 1500 with base 1000, the value 1.5 is below 100 and 10 but not below 1, so the
  // scale is 100, the parts are 150 and the text is 1.5.
  uint64_t scale = 1;
  for (uint64_t size = limit; value < double(size); size /= 10) scale *= 10;
  // Rounding before the split lets a carry reach the whole part: 9.999 at scale 100 gives 1000
  // parts, thus 10 and no fraction.
  uint64_t parts = uint64_t(value * double(scale) + 0.5), whole = parts / scale, rest = parts % scale;
  std::string text = std::to_string(whole);
  if (rest > 0) {
    text += '.';
    // Ends as soon as `rest` is 0, so zeros at the end are dropped while those in between stay: a
    // rest of 5 at scale 100 gives 05.
    for (uint64_t place = scale / 10; rest > 0; rest %= place, place /= 10) text += char('0' + rest / place);
  }
  return text + std::string(stage->Symbol);
}

// The first pass parts a run of capitals from the word behind it, "NPCName" to "NPC Name"; the
// second splits where a small letter meets a capital or a digit, "Level2" to "Level 2".
std::string SplitCamelCase(std::string_view text) { return SplitAt(SplitAt(text, "AAa"), "aA"); }

std::string FixArgsParam(std::string_view text) {
  std::string fixed(Engine::Trim(text));
  // Comes after Trim, so spaces inside the quotes stay.
  std::erase(fixed, '"');
  return fixed;
}

std::string GetTotalMemory(std::string_view after) {
  const float megabytes = float(Engine::Device::ProcessMemoryBytes()) / 1024 / 1024;
  const std::string text = FillText("Total memory {0} : {1}", {after, std::to_string(megabytes)});
  Core::DebugQel::Log(text);
  return text;
}

}  // namespace Qel::Quarvo
