/*
 * Reads the palette and the .pix files of a content folder into one map of entries by name, and
 * paints recipes on demand. Pixel maps are complete once they are read, while a recipe is kept as
 * text until Find first asks for it. Find hands the recipe to Paint, which calls Find again for
 * the pictures it is made of, so painting runs down through the recipes and each result is kept in
 * its entry. Find also makes entries for wide and recoloured names that stand in no file.
 */
#include "tools/content/PictureBook.h"

#include <algorithm>
#include <stdexcept>

#include "engine/base/Words.h"
#include "engine/platform/Files.h"
#include "tools/content/Lines.h"
#include "tools/content/Recipes.h"

namespace Qel::Quarvo {
namespace {

namespace fs = std::filesystem;

std::string ReadSource(const fs::path& file) {
  std::optional<std::string> text = Engine::Files::ReadText(file);
  if (!text) throw std::runtime_error("No file " + file.string());
  return *text;
}

// Reads a word like "abc=leaf.1": a is the second shade of the ramp, b the next.
void ReadLegend(std::string_view word, const Palette& colors, std::map<char, Engine::Rgba8>& legend) {
  const size_t sign = word.find('=');
  if (sign == word.npos || sign == 0) throw std::runtime_error("No letters for a colour: " + std::string(word));
  std::string_view letters = word.substr(0, sign), ramp = word.substr(sign + 1);
  const size_t dot = ramp.find('.');
  // Without a dot the letters begin at the darkest shade. "abc=leaf.1" gives a, b and c the shades
  // 1, 2 and 3, while with "leaf.3" the c would find no shade and throw.
  size_t shade = dot == ramp.npos ? 0 : size_t(ReadNumber(ramp.substr(dot + 1)));
  const Palette::Ramp shades = colors.Find(ramp.substr(0, dot));
  for (char letter : letters) {
    if (shade >= shades.size()) throw std::runtime_error("Too many letters for a ramp: " + std::string(word));
    legend[letter] = shades[shade++];
  }
}

}  // namespace

// The palette is read before the body runs, because the legends of the pixel maps look up their
// ramps in it.
PictureBook::PictureBook(const fs::path& content) : _folder(content), _colors(ReadSource(content / "palette.txt")) {
  for (const std::string& file : Engine::Files::List(content / "art", "*.pix")) ReadFamily(content / "art" / file);
}

void PictureBook::ReadFamily(const fs::path& file) {
  const std::string text = ReadSource(file);
  _families.push_back(file.stem().string());
  std::map<char, Engine::Rgba8> legend;
  // It may point into _entries while more are added, since a std::map does not move its elements.
  Entry* map = nullptr;  // the pixel map whose rows are being read
  int number = 0;
  size_t order = 0;
  std::string_view rest = text;
  try {
    while (!rest.empty()) {
      std::string_view line = rest.substr(0, rest.find('\n'));
      // The last line may have no line break, and then size + 1 would be more than what is left.
      rest.remove_prefix(std::min(line.size() + 1, rest.size()));
      ++number;
      // A line with nothing but a comment counts as empty from here on, so it ends a pixel map
      // too.
      line = line.substr(0, line.find('#'));
      const std::vector<std::string_view> words = Engine::Words(line);
      if (words.empty()) {
        map = nullptr;
      } else if (map) {
        Pixmap& picture = map->Picture;
        std::string_view row = words[0];
        // The first row sets the width that the others must have.
        if (picture.Height == 0) picture.Width = int(row.size());
        if (int(row.size()) != picture.Width || words.size() > 1) throw std::runtime_error("A row of another length");
        for (char letter : row) {
          auto color = legend.find(letter);
          if (letter != '.' && color == legend.end()) throw std::runtime_error(std::string("No colour for ") + letter);
          picture.Pixels.push_back(letter == '.' ? Pixmap::CLEAR : color->second);
        }
        ++picture.Height;
      } else {
        Entry entry{.Place = file.filename().string() + ":" + std::to_string(number),
                    .Family = _families.size() - 1,
                    .Order = order++};
        if (words[0] == "map" && words.size() > 1) {
          // Each map has a legend of its own; letters do not carry over from the one before.
          legend.clear();
          for (size_t i = 2; i < words.size(); ++i) ReadLegend(words[i], _colors, legend);
          entry.IsDone = true;
          Add(words[1], std::move(entry));
          // Looked up only now, as the entry was moved into the map: the rows that follow must
          // fill the stored one.
          map = &_entries.find(words[1])->second;
        } else if (words[0] == "pic" && words.size() > 3 && words[2] == "=") {
          entry.Recipe = line.substr(line.find('=') + 1);
          // The recipe is not checked here, so it may name pictures from later lines or files.
          Add(words[1], std::move(entry));
        } else {
          throw std::runtime_error("Neither \"pic NAME = RECIPE\" nor \"map NAME COLOURS\"");
        }
      }
    }
  } catch (const std::runtime_error& error) {
    throw std::runtime_error(file.filename().string() + ":" + std::to_string(number) + ": " + error.what());
  }
}

void PictureBook::Add(std::string_view name, Entry entry) {
  if (!_entries.emplace(name, std::move(entry)).second)
    throw std::runtime_error("There are two pictures " + std::string(name));
}

void PictureBook::Provide(std::string name, Pixmap picture) {
  // A family index of _families.size() is past the last file, which keeps such a picture out of
  // NamesOf. Find uses the same mark for the entries it makes.
  Entry entry{.Place = name, .Recipe = {}, .Picture = std::move(picture), .Family = _families.size(), .Order = 0};
  entry.IsDone = entry.IsUsed = true;
  _entries.insert_or_assign(std::move(name), std::move(entry));
}

const Pixmap& PictureBook::Find(std::string_view name) {
  const bool isWide = name.starts_with(WIDE);
  auto found = _entries.find(name);
  if (found == _entries.end() && isWide) {
    // "wide stone" takes the recipe of "stone" and paints it anew on a larger canvas. A pixel map
    // has no recipe, so it cannot be made wide.
    const auto model = _entries.find(name.substr(WIDE.size()));
    if (model == _entries.end() || model->second.Recipe.empty())
      throw std::runtime_error("No recipe in content/art for a " + std::string(name));
    Entry wide{.Place = model->second.Place, .Recipe = model->second.Recipe, .Family = _families.size(), .Order = 0};
    found = _entries.emplace(name, std::move(wide)).first;
  }
  if (found == _entries.end()) {
    const size_t colon = name.find(':');
    if (colon == name.npos) throw std::runtime_error("No picture " + std::string(name) + " in content/art");
    // "stone:stone->gold" becomes the recipe "stone | swap stone->gold", whose first step fetches
    // the original through Find.
    const std::string model(name.substr(0, colon));
    Entry changed{.Place = model,
                  .Recipe = model + " | swap " + std::string(name.substr(colon + 1)),
                  .Family = _families.size(),
                  .Order = 0};
    found = _entries.emplace(name, std::move(changed)).first;
  }
  Entry& entry = found->second;
  entry.IsUsed = true;
  if (!entry.IsDone) {
    // Paint comes back here for each picture that a recipe names. If a is made of b and b of a,
    // the second call for a finds the flag set, and throws instead of recursing without end.
    if (entry.IsBeingPainted) throw std::runtime_error(entry.Place + ": " + std::string(name) + " is made of itself");
    entry.IsBeingPainted = true;
    try {
      // The canvas starts clear, with 16 pixels on a side, or 16 * 4 = 64 for a wide picture.
      const int size = Pixmap::CELL * (isWide ? WIDE_TILES : 1);
      entry.Picture = Paint(*this, name, entry.Recipe, Pixmap(size, size));
    } catch (const std::runtime_error& error) {
      throw std::runtime_error(entry.Place + ": " + error.what());
    }
    entry.IsDone = true;
  }
  return entry.Picture;
}

std::vector<std::string> PictureBook::Unused() const {
  std::vector<std::string> names;
  for (const auto& [name, entry] : _entries)
    if (!entry.IsUsed) names.push_back(name);
  return names;
}

// Never paints: a recipe that has not been asked for gives null, where Find would start to paint
// it.
const Pixmap* PictureBook::Painted(std::string_view name) const {
  auto found = _entries.find(name);
  return found != _entries.end() && found->second.IsUsed ? &found->second.Picture : nullptr;
}

std::vector<std::string> PictureBook::NamesOf(std::string_view family) const {
  std::vector<std::pair<size_t, std::string>> names;
  for (const auto& [name, entry] : _entries)
    if (entry.Family < _families.size() && _families[entry.Family] == family) names.emplace_back(entry.Order, name);
  // The entries come by name, so the pairs are sorted by their place in the file, which comes
  // first in each pair.
  std::ranges::sort(names);
  std::vector<std::string> sorted;
  for (auto& name : names) sorted.push_back(std::move(name.second));
  return sorted;
}

}  // namespace Qel::Quarvo
