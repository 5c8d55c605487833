/*
 * Parses the text files into the collections that the game's localization uses. ForEachLine drops
 * remarks and empty lines, and each parser then cuts its line from the left with TakeUntil, which
 * shortens the view it is given. Columns must therefore be taken in the order in which they stand.
 * Bad lines end in Refuse, whose exception carries the line itself.
 */
#include "tools/content/TextSources.h"

#include <algorithm>
#include <charconv>
#include <functional>
#include <set>
#include <stdexcept>

#include "shell/UIElement.h"

namespace Qel::Quarvo::TextSources {

namespace {

using std::string_view;

constexpr CloneId EDITION = CloneId::Ulbran;

// Cuts off the part before `end` and drops `end` itself. If it does not occur, everything is taken
// and `rest` becomes empty, so a missing column reads as an empty one.
string_view TakeUntil(string_view& rest, char end) {
  const size_t length = std::min(rest.find(end), rest.size());
  const string_view taken = rest.substr(0, length);
  rest.remove_prefix(std::min(length + 1, rest.size()));
  return taken;
}

std::string Unescape(string_view text) {
  std::string result(text);
  for (size_t at = 0; (at = result.find("\\n", at)) != std::string::npos;) result.replace(at, 2, "\n");
  return result;
}

void ForEachLine(string_view lines, const std::function<void(string_view line)>& take) {
  while (!lines.empty()) {
    string_view line = TakeUntil(lines, '\n');
    if (line.ends_with('\r')) line.remove_suffix(1);
    if (!line.empty() && line.front() != '#') take(line);
  }
}

[[noreturn]] void Refuse(string_view why, string_view line) {
  throw std::runtime_error(std::string(why) + ": " + std::string(line));
}

// The whole text must be a number that fits: an empty text, "12a" and an overflow are all refused.
int ToNumber(string_view text, string_view line) {
  int number = 0;
  const char* end = text.data() + text.size();
  if (const auto read = std::from_chars(text.data(), end, number); read.ptr != end || read.ec != std::errc())
    Refuse("This is no number", line);
  return number;
}

}  // namespace

UILocalizedCollection ParseUI(string_view lines) {
  UILocalizedCollection texts;
  std::set<UIElement> known;
  ForEachLine(lines, [&](string_view line) {
    string_view rest = line;
    const auto element = FromName<UIElement>(TakeUntil(rest, '\t'));
    if (!element) Refuse("No text of the screens has this id", line);
    if (!known.insert(*element).second) Refuse("This text is there twice", line);
    texts.Elements.push_back({*element, {{EDITION, Unescape(rest)}}});
  });
  return texts;
}

ItemsLocalizedCollection ParseItems(string_view lines) {
  ItemsLocalizedCollection texts;
  ForEachLine(lines, [&](string_view line) {
    string_view rest = line, id = TakeUntil(rest, '\t');
    const auto item = FromName<ItemId>(TakeUntil(id, ':'));
    uint8_t decor = 0;
    const char* end = id.data() + id.size();
    // "Wool:3" leaves "3" here. Plain "Wool" leaves nothing; from_chars then reports an invalid
    // argument at the end of the text and decor stays 0, which is accepted. "Wool:x" stops before
    // the end, and "Wool:300" is out of range for a byte.
    const auto number = std::from_chars(id.data(), end, decor);
    if (!item || number.ptr != end || number.ec == std::errc::result_out_of_range) Refuse("No item has this id", line);
    auto& variants = texts.Items[*item];
    LocalizedItemText text{Unescape(TakeUntil(rest, '\t')), Unescape(rest)};
    // A variant without a description takes that of variant 0, provided that its line stands
    // further up.
    if (text.ExtendedDescription.empty() && variants.contains(0)) {
      text.ExtendedDescription = variants[0].LocalizedTexts[EDITION].ExtendedDescription;
    }
    const bool isNew = variants.try_emplace(decor, LocalizedItem{{{EDITION, std::move(text)}}}).second;
    if (!isNew) Refuse("This item is there twice", line);
  });
  return texts;
}

std::vector<TipsData> ParseTips(string_view lines, SystemLanguage language) {
  std::vector<TipsData> tips;
  // The id is the position among the lines that count, so inserting a tip renumbers those after
  // it.
  ForEachLine(lines, [&](string_view line) { tips.push_back({int(tips.size()), {{language, Unescape(line)}}}); });
  return tips;
}

std::vector<RandomNames> ParseNames(string_view lines, SystemLanguage language) {
  std::vector<RandomNames> names;
  ForEachLine(lines, [&](string_view line) { names.push_back({{{language, Unescape(line)}}}); });
  return names;
}

std::vector<QuestTexts> ParseQuests(string_view lines, SystemLanguage language) {
  std::vector<QuestTexts> quests;
  ForEachLine(lines, [&](string_view line) {
    string_view rest = line;
    const auto next = [&] {
      if (rest.empty()) Refuse("A task lacks a text", line);
      return std::vector<DescriptionItem>{{EDITION, {{language, Unescape(TakeUntil(rest, '\t')), ""}}}};
    };
    QuestTexts quest{.Id = ToNumber(TakeUntil(rest, '\t'), line)};
    quest.Name = next();
    quest.Description = next();
    // Runs at least once, so a quest without any condition is refused by next.
    do quest.Conditions.push_back(next());
    while (!rest.empty());
    quests.push_back(std::move(quest));
  });
  return quests;
}

std::vector<QuestRewardData> ParseQuestRewards(string_view lines) {
  std::vector<QuestRewardData> rewards;
  ForEachLine(lines, [&](string_view line) {
    string_view rest = line;
    const auto next = [&] { return ToNumber(TakeUntil(rest, '\t'), line); };
    // Declarators are evaluated from left to right, which puts the number before the experience;
    // the coins are read last.
    const int id = next(), experience = next();
    rewards.push_back({id, experience, next()});
  });
  return rewards;
}

}  // namespace Qel::Quarvo::TextSources
