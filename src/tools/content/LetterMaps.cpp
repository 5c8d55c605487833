/*
 * Turns drawn letters into the text of a BDF font. ReadLetters first collects pixel maps, marks
 * and recipes from the whole text, then trims the maps, and only then makes the letters that
 * recipes describe, since placing a mark depends on where the drawn rows begin and end. WriteFont
 * takes the finished map and writes one glyph for each entry. Rows are counted downwards from the
 * top of capitals throughout, and are turned into BDF's upward offsets from the base line only
 * when written.
 */
#include "tools/content/LetterMaps.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <functional>
#include <stdexcept>

#include "engine/base/Utf8.h"
#include "engine/base/Words.h"

namespace Qel::Quarvo {
namespace {

// Capitals fill 7 of the 10 rows above the base line, which leaves rows -3 to -1 for accents.
constexpr int CAPITAL = 7, ASCENT = 10, DESCENT = 2;  // rows
constexpr std::string_view BELOW[] = {"below", "comma", "cedilla", "ogonek"};

std::vector<char32_t> Decode(std::string_view text) {
  std::vector<char32_t> letters;
  for (size_t at = 0; at < text.size();) letters.push_back(Engine::TakeLetter(text, at));
  return letters;
}

bool IsDrawn(const std::string& row) { return row.find('x') != row.npos; }

// A letter without its empty rows. Its width stays.
LetterMap Trimmed(LetterMap letter) {
  while (!letter.Rows.empty() && !IsDrawn(letter.Rows.back())) letter.Rows.pop_back();
  while (!letter.Rows.empty() && !IsDrawn(letter.Rows.front())) letter.Rows.erase(letter.Rows.begin()), ++letter.Top;
  return letter;
}

// Puts `mark` on a letter, with its upper left pixel at `x` and `top`.
void Paste(LetterMap& on, const LetterMap& mark, int x, int top) {
  // A mark that sticks out at the left pushes the letter to the right. An ogonek 3 wide on a
  // letter 1 wide has x = -2: two empty columns go in front and the width becomes 3.
  if (x < 0) {
    for (std::string& row : on.Rows) row.insert(0, size_t(-x), '.');
    on.Width -= x;
    x = 0;
  }
  on.Width = std::max(on.Width, x + mark.Width);
  // New rows start out empty and get their length below, so the width and the number of rows must
  // be settled before the resize. Afterwards top - on.Top can't be negative, which the copying
  // relies on.
  for (; on.Top > top; --on.Top) on.Rows.insert(on.Rows.begin(), "");
  while (on.Top + int(on.Rows.size()) < top + int(mark.Rows.size())) on.Rows.emplace_back();
  for (std::string& row : on.Rows) row.resize(size_t(on.Width), '.');
  // Only drawn pixels are copied, so the dots of a mark never wipe out pixels of the letter.
  for (size_t y = 0; y < mark.Rows.size(); ++y)
    for (size_t i = 0; i < mark.Rows[y].size(); ++i)
      if (mark.Rows[y][i] == 'x') on.Rows[size_t(top - on.Top) + y][size_t(x) + i] = 'x';
}

// Expects a trimmed mark: its rows then hold at least one x, which ends the removal of columns
// before a row runs empty. Without those columns a narrow mark would be centred by its strip's
// width instead of its own.
LetterMap Marked(LetterMap letter, std::string_view name, LetterMap mark) {
  while (!mark.Rows.empty() &&
         std::ranges::all_of(mark.Rows, [](const std::string& row) { return row.back() == '.'; })) {
    for (std::string& row : mark.Rows) row.pop_back();  // removes empty columns at the right
    --mark.Width;
  }
  const int height = int(mark.Rows.size()), bottom = letter.Top + int(letter.Rows.size());
  if (name == "beside") {
    Paste(letter, mark, letter.Width + 1, 0);
  } else if (name == "ogonek") {
    Paste(letter, mark, letter.Width - mark.Width, bottom);
  } else if (std::ranges::find(BELOW, name) != std::end(BELOW)) {
    // Adding 1 before halving sends an odd column to the left: a mark 2 wide on a letter 5 wide
    // starts at column 2, with two free columns before it and one after. Only "below" keeps an
    // empty row above itself.
    Paste(letter, mark, (letter.Width - mark.Width + 1) / 2, bottom + (name == "below" ? 1 : 0));
  } else {
    // On a capital (Top 0) a mark of 2 rows with a gap and one of 3 rows without both start at row
    // -3, the highest that the ascent has room for.
    const int gap = letter.Top < 0 || (letter.Top == 0 && height > 2) ? 0 : 1;  // no room for a gap below high accents
    Paste(letter, mark, (letter.Width - mark.Width + 1) / 2, letter.Top - gap - height);
  }
  return letter;
}

}  // namespace

std::map<char32_t, LetterMap> ReadLetters(std::string_view text) {
  std::map<char32_t, LetterMap> letters;
  std::map<std::string, LetterMap, std::less<>> marks;
  struct Recipe {
    std::string Mark;  // "same": a letter that looks like Base
    char32_t Base;
  };
  // Recipes wait until everything is read, so a base may be drawn further down in the text.
  std::map<char32_t, Recipe> recipes;
  // Pointers into both maps stay valid while more entries are added, because std::map doesn't move
  // its nodes.
  std::vector<LetterMap*> strip;  // letters whose rows are being read
  int number = 0;
  auto fail = [&](const std::string& why) {
    throw std::runtime_error("letters:" + std::to_string(number) + ": " + why);
  };
  for (size_t at = 0; at < text.size();) {
    const size_t end = std::min(text.find('\n', at), text.size());
    const std::string_view line = text.substr(at, end - at);
    at = end + 1;
    ++number;
    const std::vector<std::string_view> words = Engine::Words(line);
    // An empty line or a remark ends a strip; without one, the next heading would be taken for a
    // row of pixels.
    if (words.empty() || line.starts_with("# ")) {
      strip.clear();
    } else if (!strip.empty()) {
      if (words.size() != strip.size()) fail("A row for each letter");
      for (size_t i = 0; i < words.size(); ++i) {
        // The first row sets the width of its letter, and the later ones must agree with it.
        if (strip[i]->Rows.empty()) strip[i]->Width = int(words[i].size());
        if (int(words[i].size()) != strip[i]->Width) fail("A row of another length");
        strip[i]->Rows.emplace_back(words[i]);
      }
    } else if (words[0] == "letters" || words[0] == "marks") {
      for (size_t i = 1; i < words.size(); ++i)
        strip.push_back(words[0] == "marks" ? &marks[std::string(words[i])] : &letters[Decode(words[i])[0]]);
    } else {
      for (size_t i = 1; i < words.size(); ++i) {
        const std::vector<char32_t> pair = Decode(words[i]);
        if (pair.size() != 2) fail("No pair: " + std::string(words[i]));
        recipes[pair[0]] = {std::string(words[0]), pair[1]};
      }
    }
  }
  for (auto& letter : letters) letter.second = Trimmed(std::move(letter.second));
  for (auto& mark : marks) mark.second = Trimmed(std::move(mark.second));
  // Added after the trimming; it replaces a drawn mark of the same name.
  marks["beside"] = {{"x", "x"}, 0, 1};
  // Makes a letter after its base, and keeps it in `letters` so that it is made once. Drawn
  // letters win over recipes. Bases may themselves be made by recipes, but the chain has to end at
  // a drawn letter.
  std::function<const LetterMap&(char32_t)> make = [&](char32_t letter) -> const LetterMap& {
    if (auto known = letters.find(letter); known != letters.end()) return known->second;
    auto recipe = recipes.find(letter);
    if (recipe == recipes.end()) fail("No letter " + std::to_string(uint32_t(letter)));
    const LetterMap base = make(recipe->second.Base);
    const std::string& name = recipe->second.Mark;
    if (name != "same" && !marks.contains(name)) fail("No mark " + name);
    return letters[letter] = name == "same" ? base : Marked(base, name, marks[name]);
  };
  for (const auto& recipe : recipes) make(recipe.first);
  // Both spaces have no rows, only a width of 2, and so move the pen by 3 pixels.
  letters[U' '] = letters[U'\u00A0'] = {{}, 0, 2};
  return letters;
}

std::string WriteFont(std::string_view name, const std::map<char32_t, LetterMap>& letters) {
  int widest = 0;
  for (const auto& letter : letters) widest = std::max(widest, letter.second.Width);
  const std::string size = std::to_string(ASCENT + DESCENT);
  std::string out = "STARTFONT 2.1\nFONT -" + std::string(name) + "-" + std::string(name) + "-Medium-R-Normal--" +
                    size + "-" + size + "0-75-75-P-50-ISO10646-1\nSIZE " + size + " 75 75\nFONTBOUNDINGBOX " +
                    std::to_string(widest) + " " + size + " 0 -" + std::to_string(DESCENT) +
                    "\nSTARTPROPERTIES 4\nFONT_ASCENT " + std::to_string(ASCENT) + "\nFONT_DESCENT " +
                    std::to_string(DESCENT) +
                    "\nCHARSET_REGISTRY \"ISO10646\"\nCHARSET_ENCODING \"1\"\nENDPROPERTIES\nCHARS " +
                    std::to_string(letters.size()) + "\n";
  for (const auto& [code, letter] : letters) {
    // A letter 5 wide advances by 6, and its SWIDTH is 6 * 1000 / 12 = 500. The last number of BBX
    // is the lower edge above the base line: 7 rows from Top 2 give 7 - 2 - 7 = -2, two rows below
    // it.
    const int height = int(letter.Rows.size()), advance = letter.Width + 1;
    out += "STARTCHAR U" + std::to_string(uint32_t(code)) + "\nENCODING " + std::to_string(uint32_t(code)) +
           "\nSWIDTH " + std::to_string(advance * 1000 / (ASCENT + DESCENT)) + " 0\nDWIDTH " + std::to_string(advance) +
           " 0\nBBX " + std::to_string(letter.Width) + " " + std::to_string(height) + " 0 " +
           std::to_string(CAPITAL - letter.Top - height) + "\nBITMAP\n";
    for (const std::string& row : letter.Rows) {
      // BDF wants whole bytes with the leftmost pixel in the highest bit, so short rows are filled
      // up with zeros: .xxx. becomes 01110000, written as 70.
      for (size_t byte = 0; byte < row.size(); byte += 8) {
        int bits = 0;
        for (size_t i = 0; i < 8; ++i) bits = bits << 1 | (byte + i < row.size() && row[byte + i] == 'x' ? 1 : 0);
        char hex[3];
        std::snprintf(hex, sizeof hex, "%02X", unsigned(bits));
        out += hex;
      }
      out += '\n';
    }
    out += "ENDCHAR\n";
  }
  return out + "ENDFONT\n";
}

}  // namespace Qel::Quarvo
