// The pictures of content/art: pixel maps and painting recipes, painted when they are first asked for.
//
//   pic stone    = grain stone 1..3                steps, parted by "|", each on what the one before has left;
//   pic iron_ore = stone | ore iron                a first step without arguments may name another picture
//                                                  "stone:stone->gold" is a picture in another colour, "wide stone"
//                                                  one of 64 x 64 pixels by the same recipe
//   map poppy 01234=rose abc=leaf.1                rows of pixels up to the next empty line; "." is clear
//
// The recipes, and what they take, stand in Recipes.cpp.
#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "tools/content/Palette.h"
#include "tools/content/Pixmap.h"

namespace Qel::Quarvo {

class PictureBook {
 public:
  static constexpr std::string_view WIDE = "wide ";
  static constexpr int WIDE_TILES = 4;  // on each side

  explicit PictureBook(const std::filesystem::path& content);  // std::runtime_error names file and line

  const std::filesystem::path& Folder() const { return _folder; }
  const Palette& Colors() const { return _colors; }
  Palette& Colors() { return _colors; }
  bool Has(std::string_view name) const { return _entries.contains(name); }
  void Provide(std::string name, Pixmap picture);  // adds a picture that was painted elsewhere; replaces an older one
  const Pixmap& Find(std::string_view name);       // std::runtime_error when there is none or its recipe makes no sense

  const std::vector<std::string>& Families() const { return _families; }  // the files, by name
  std::vector<std::string> NamesOf(std::string_view family) const;        // in the order of their file
  std::vector<std::string> Unused() const;                                // pictures that nobody has asked for
  const Pixmap* Painted(std::string_view name) const;                     // null when nobody has asked for it

 private:
  struct Entry {
    std::string Place;   // file and line, for messages
    std::string Recipe;  // empty for a pixel map
    Pixmap Picture;
    size_t Family, Order;
    bool IsDone = false, IsBeingPainted = false, IsUsed = false;
  };
  void ReadFamily(const std::filesystem::path& file);
  void Add(std::string_view name, Entry entry);

  std::filesystem::path _folder;
  Palette _colors;
  std::vector<std::string> _families;
  std::map<std::string, Entry, std::less<>> _entries;
};

}  // namespace Qel::Quarvo
