#include "ui/widgets/NameSearch.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "engine/base/Utf8.h"

namespace Qel::Quarvo {

using Engine::SearchText;
using KitloCore::SystemLanguage;
using std::string;
using std::string_view;
using std::u32string;
using std::u32string_view;

namespace {

using Rank = std::array<int, 4>;  // how well a name fits: the smaller, the better

constexpr size_t SHORT = 2;  // letters of a word such as "of" and "de"

constexpr SystemLanguage KIND_FIRST[] = {
    SystemLanguage::Arabic,     SystemLanguage::French,  SystemLanguage::Indonesian, SystemLanguage::Italian,
    SystemLanguage::Portuguese, SystemLanguage::Spanish, SystemLanguage::Thai,       SystemLanguage::Vietnamese};
constexpr SystemLanguage WITHOUT_ENDINGS[] = {SystemLanguage::ChineseSimplified, SystemLanguage::Indonesian,
                                              SystemLanguage::Korean, SystemLanguage::Thai, SystemLanguage::Vietnamese};

template <size_t N>
bool IsOneOf(const SystemLanguage (&languages)[N], SystemLanguage language) {
  return std::ranges::find(languages, language) != std::end(languages);
}

// --- Letters and words

bool IsChinese(char32_t letter) { return letter >= 0x3400 && letter < 0xA000; }  // each is a word, or a part of one

bool IsInWord(char32_t letter) {
  if (letter < 0x80) return std::isalnum(int(letter)) != 0;
  const bool isSign = letter < 0xC0 || (letter >= 0x2000 && letter < 0x2070) || (letter >= 0x3000 && letter < 0x3040);
  return !isSign && letter != U'的';  // Chinese "of"
}

// "Of", or the like: who types another one than the name has still means the same thing.
bool MayMiss(u32string_view word) {
  constexpr char32_t FIRST_SYLLABLE = 0x1100;  // Korean and Chinese say much in two letters
  return word.size() <= SHORT && word.front() < FIRST_SYLLABLE;
}

std::vector<u32string> WordsOf(const string& text) {
  std::vector<u32string> words;
  char32_t last = 0;
  for (size_t at = 0; at < text.size();) {
    const char32_t letter = Engine::TakeLetter(text, at);
    if (IsInWord(letter)) {
      if (!IsInWord(last) || IsChinese(letter) || IsChinese(last)) words.emplace_back();
      words.back() += letter;
    }
    last = letter;
  }
  return words;
}

// Plurals that change so much of a short word that its beginning alone would not tell.
bool IsPlural(u32string_view word, u32string_view of) {
  constexpr std::pair<u32string_view, u32string_view> ENDINGS[] = {
      {U"S", U""}, {U"IES", U"Y"}, {U"VES", U"F"}, {U"OES", U"AO"}, {U"НИ", U"ЕНЬ"}};
  return std::ranges::any_of(ENDINGS, [&](const auto& ending) {
    return word.ends_with(ending.first) && of.ends_with(ending.second) &&
           word.substr(0, word.size() - ending.first.size()) == of.substr(0, of.size() - ending.second.size());
  });
}

// How long the endings of two forms of one word are, such as "ENCHANTING" and "ENCHANTMENT". Nothing: they are two
// words, as "CHAIR" and "CHAIN". The longer their common beginning, the more the endings may differ.
std::optional<int> EndingsOf(u32string_view typed, u32string_view word) {
  constexpr size_t LEAST = 3, SURE = 5;
  constexpr u32string_view VOWELS = U"AEIOUYАЕИОУЫЮЯЬЙ";  // in most languages, the endings of short words
  const size_t same = size_t(std::ranges::mismatch(typed, word).in1 - typed.begin());
  const size_t typedEnding = typed.size() - same, ending = word.size() - same;
  const int both = int(typedEnding + ending);
  if (same < LEAST) return {};
  if (ending == 0) return typedEnding <= LEAST ? std::optional(both) : std::nullopt;
  if (same < SURE && (VOWELS.find(typed[same]) == VOWELS.npos || VOWELS.find(word[same]) == VOWELS.npos)) return {};
  if (std::max(typedEnding, ending) > (same == LEAST ? 1 : (same + 1) / 2)) return {};
  return both;
}

// By how much a typed word differs from one of a name. Nothing: they are not the same.
std::optional<int> DifferenceOf(u32string_view typed, u32string_view word, SystemLanguage language) {
  constexpr u32string_view ARTICLE = U"\u0627\u0644";  // Arabic "al-", written as a part of the word
  if (typed.starts_with(ARTICLE) && typed.size() > ARTICLE.size() + SHORT && !word.starts_with(ARTICLE))
    typed.remove_prefix(ARTICLE.size());
  const size_t place = word.find(typed);
  if (place == 0) return typed.size() == word.size() ? 0 : 1;
  if (typed.size() <= SHORT) return {};
  if (place != word.npos) return word.ends_with(typed) ? 1 : 2;
  if (IsOneOf(WITHOUT_ENDINGS, language)) return {};
  if (IsPlural(typed, word) || IsPlural(word, typed)) return 1;
  if (const auto endings = EndingsOf(typed, word)) return endings;
  if (language == SystemLanguage::German)  // "TÜREN": "EICHENTÜR"
    for (size_t ending = 1; ending <= 2 && typed.size() > SHORT + ending; ++ending)
      if (word.ends_with(typed.substr(0, typed.size() - ending))) return int(ending) + 1;
  return {};
}

// "TUER" is how Germans write "TÜR" where a keyboard has no umlauts.
string WithoutUmlauts(const string& typed) {
  string plain;
  for (const char letter : typed)
    if (letter != 'E' || plain.empty() || string_view("AOU").find(plain.back()) == string_view::npos) plain += letter;
  return plain;
}

// --- Names that hold the text

std::optional<Rank> CompareText(const SearchText& text, const SearchText& typed, SystemLanguage language) {
  // The kind of a thing comes first: "WOOD" finds wood before stairs of it, and in German "TÜR" finds "EICHENTÜR"
  // before "TÜRKIS". Then whole words: "CHEST" finds chests before chestplates.
  enum Match { WHOLE, KIND, PART_OF_KIND, WORD, BEGINNING_OF_KIND, BEGINNING, INSIDE, NONE };
  constexpr size_t LEAST_PART = 3;  // bytes: three letters, or a Chinese or Korean one
  const string &name = text.Plain, &wanted = typed.Plain;
  const auto isEdge = [&name](size_t at) {  // whether a word begins or ends there
    return at >= name.size() || (static_cast<unsigned char>(name[at]) < 0x80 && !std::isalnum(name[at]));
  };
  const bool isForm = name.ends_with(')');  // "OAK PLANKS (SLOPE)"
  const size_t end = isForm ? name.rfind(" (") : name.size();
  const bool isKindLast = !IsOneOf(KIND_FIRST, language);  // "Oak DOOR", but "PORTE en chêne"
  Match best = NONE;
  for (size_t at = name.find(wanted); at != name.npos; at = name.find(wanted, at + 1)) {
    const size_t behind = at + wanted.size();
    const bool begins = at == 0 || isEdge(at - 1), isInKind = isKindLast && name.find(' ', behind) >= end;
    Match match = begins ? BEGINNING : INSIDE;
    if (wanted.size() == name.size())
      match = WHOLE;
    else if (begins && isEdge(behind))
      match = isInKind ? KIND : WORD;
    else if (isInKind && behind == end && wanted.size() >= LEAST_PART)
      match = PART_OF_KIND;
    else if (isInKind && begins)
      match = BEGINNING_OF_KIND;
    best = std::min(best, match);
  }
  if (best == NONE) return {};
  const bool hasAccents = typed.Written != wanted;  // then names with the same ones come first
  return Rank{hasAccents && text.Written.find(typed.Written) == string::npos, best, !name.starts_with(wanted), isForm};
}

// --- Names with similar words

std::optional<Rank> CompareWords(const SearchText& name, const std::vector<u32string>& typed, SystemLanguage language) {
  const std::vector<u32string> words = WordsOf(name.Plain);
  const int further = int(words.size()) - int(typed.size());
  u32string all;
  for (const u32string& word : typed) all += word;
  if (all.empty()) return {};
  for (size_t first = 0; first < words.size() && !MayMiss(all); ++first) {  // with other blanks, or none
    u32string joined;
    for (size_t i = first; i < words.size() && joined.size() < all.size(); ++i) joined += words[i];
    if (joined.starts_with(all)) return Rank{0, joined.size() > all.size(), further};
  }
  int missing = 0, difference = 0;
  bool hasLong = false;
  for (const u32string& each : typed) {
    std::optional<int> least;
    for (const u32string& word : words)
      if (const auto found = DifferenceOf(each, word, language)) least = std::min(least.value_or(*found), *found);
    if (!least && !MayMiss(each)) return {};
    hasLong |= !MayMiss(each);
    least ? difference += *least : ++missing;
  }
  if (!hasLong && missing > 0) return {};
  return Rank{missing, difference, further};
}

}  // namespace

std::vector<size_t> FindNames(const std::vector<const SearchText*>& names, const SearchText& typed,
                              SystemLanguage language) {
  std::vector<SearchText> readings{typed};
  if (language == SystemLanguage::German) readings.emplace_back(WithoutUmlauts(typed.Plain));
  for (const bool byWords : {false, true})
    for (const SearchText& reading : readings) {
      const std::vector<u32string> words = WordsOf(reading.Plain);
      std::vector<std::pair<Rank, size_t>> fitting;
      for (size_t i = 0; i < names.size(); ++i)
        if (const auto rank =
                byWords ? CompareWords(*names[i], words, language) : CompareText(*names[i], reading, language))
          fitting.emplace_back(*rank, i);
      if (fitting.empty()) continue;
      std::ranges::sort(fitting);
      const Rank best = fitting.front().first;
      if (byWords)  // similar words count only without the same
        std::erase_if(fitting, [&best](const auto& each) {
          return each.first[0] > best[0] || (each.first[1] > 0 && best[1] == 0);
        });
      std::vector<size_t> found;
      for (const auto& [rank, place] : fitting) found.push_back(place);
      return found;
    }
  return {};
}

}  // namespace Qel::Quarvo
