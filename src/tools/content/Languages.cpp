/*
 * Measures the texts of one language against the English ones. StateOf reads the language's own
 * files through one lambda that also gathers all their letters, so the search for letters without
 * a font has to come after the last of them. Tables are matched by the id before the first tab,
 * tips and blueprints by their position, and names for worlds and players are only counted. A file
 * that can't be read counts as empty and so turns up as lacking lines, not as an error.
 */
#include "tools/content/Languages.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <regex>
#include <set>

#include "engine/base/Utf8.h"
#include "engine/platform/Files.h"
#include "engine/text/Font.h"
#include "shell/localization/LocalizationController.h"

namespace Qel::Quarvo {
namespace {

namespace fs = std::filesystem;
using Language = KitloCore::SystemLanguage;

constexpr size_t WORLD_NAMES = 20, NICKNAMES = 10;

std::vector<std::string> TextLines(const fs::path& file) {  // without comments
  std::vector<std::string> lines;
  const std::string text = Engine::Files::ReadText(file).value_or("");
  for (size_t at = 0; at < text.size();) {
    const size_t end = std::min(text.find('\n', at), text.size());
    if (end > at && text[at] != '#') lines.push_back(text.substr(at, end - at));
    at = end + 1;
  }
  return lines;
}

// A line without a tab is its own id: find gives npos, and substr then takes the whole line.
std::string IdOf(const std::string& line) { return line.substr(0, line.find('\t')); }

// The parts of a text that are filled in while the game runs: {0}, some words, and the signs around words for one
// device.
std::multiset<std::string> Placeholders(const std::string& text) {
  // The multiset ignores order but keeps counts: "{1} of {0}" agrees with "{0} of {1}", but a text
  // with {0} twice doesn't agree with one that has it once.
  static const std::regex words("\\{\\d\\}|[%#|\\[\\]]|NICKNAME|MINIGAME_TYPE|GAME_NAME");
  return {std::sregex_token_iterator(text.begin(), text.end(), words), std::sregex_token_iterator()};
}

auto TabsOf(const std::string& line) { return std::ranges::count(line, '\t'); }

// Whether a text is the name of a language, which is the same in all languages.
bool IsName(const std::string& id) {
  return id == "Thailand" || std::ranges::any_of(LocalizationController::AvailableLanguages(),
                                                 [&](Language some) { return KitloCore::ToString(some) == id; });
}

}  // namespace

LanguageState StateOf(const fs::path& content, Language language) {
  LanguageState state;
  const fs::path english = content / "texts/English", own = content / "texts" / KitloCore::ToString(language);
  std::string all;
  auto read = [&](const char* file) {
    std::vector<std::string> lines = TextLines(own / file);
    for (const std::string& line : lines) all += line;
    return lines;
  };
  // The name of the file goes in once, ahead of its first missing line, so the list can be read as
  // pieces of files.
  auto lacks = [&](const char* file, const std::string& line) {
    const std::string title = std::string("# ") + file;
    if (std::ranges::find(state.Missing, title) == state.Missing.end()) state.Missing.push_back(title);
    state.Missing.push_back(line);
  };
  for (const char* file : {"ui.tsv", "items.tsv", "quests.tsv", "furniture.tsv"}) {
    std::map<std::string, std::string> known;
    for (const std::string& line : read(file)) known[IdOf(line)] = line;
    for (const std::string& line : TextLines(english / file)) {
      const std::string id = IdOf(line);
      const auto found = known.find(id);
      const bool isThing = file[0] == 'i';
      // Only English and Russian have long descriptions of things.
      const bool needsMore =
          found != known.end() && (!isThing || language == Language::Russian) && TabsOf(found->second) < TabsOf(line);
      // Fewer tabs than in English mean a missing column, so the English line is listed although
      // its id is known.
      if ((found == known.end() || needsMore) && !IsName(id)) lacks(file, line);
      if (found != known.end() && !isThing && Placeholders(found->second) != Placeholders(line))
        state.Faults.push_back(std::string(file) + " fills in something else than in English: " + found->second);
    }
  }
  // Here only the number of lines counts: with 10 own lines against 12 English ones, the last two
  // English lines are listed.
  for (const char* file : {"tips.tsv", "blueprints.tsv"}) {
    const std::vector<std::string> lines = TextLines(english / file);
    for (size_t i = read(file).size(); i < lines.size(); ++i) lacks(file, lines[i]);
  }
  if (read("worldnames.tsv").size() < WORLD_NAMES) lacks("worldnames.tsv", "at least 20 names for worlds");
  if (read("nicknames.tsv").size() < NICKNAMES) lacks("nicknames.tsv", "at least 10 names for players");

  for (char32_t letter : Engine::MissingLetters(TextLines(content / "fonts/Default.fonts"), all)) {
    char number[16];
    std::snprintf(number, sizeof number, "U+%04X", unsigned(letter));
    state.Faults.push_back(std::string("No font has the letter ") + number);
  }
  return state;
}

}  // namespace Qel::Quarvo
