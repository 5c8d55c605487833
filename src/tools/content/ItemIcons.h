// The pictures of all items: three sheets, and tables that name each by its kind and variant.
//
// Blocks are drawn from their own meshes, plants show their tile. What is neither stands in content/icons.txt:
//   icon Iron_Pickaxe = pickaxe | swap oak->iron      a recipe as for any picture
//   icon Dye * = powder | swap pale->{dye}            one for all variants, or for one by its number
#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "items/Item.h"
#include "tools/content/Pixmap.h"

namespace Qel::Quarvo {

class BlockPainter;
class PictureBook;
class TileAtlas;

// One prototype for each picture, in the order of the catalogue. Rockets share theirs by colour.
std::vector<const Item*> ItemsWithIcons();

class ItemIcons {
 public:
  ItemIcons(PictureBook& book, const TileAtlas& tiles, const std::filesystem::path& rules);

  enum class Kind : uint8_t { Flat, Block, Dyed };  // each on a sheet of its own; blocks are 32 pixels wide, others 16
  struct Icon {
    const Quarvo::Item* Item;
    std::string Name;  // "57_2"
    Pixmap Picture;
    ItemIcons::Kind Kind;
  };
  const std::vector<Icon>& All() const { return _icons; }
  const std::vector<std::string>& Missing() const { return _missing; }

  struct Sheet {
    Pixmap Picture;
    std::string Table;
  };
  Sheet Pack(Kind kind) const;

 private:
  using Rules = std::map<std::string, std::string, std::less<>>;  // "Dye", "Dye 3" -> recipe
  static Rules ReadRules(const std::filesystem::path& file);
  Pixmap PaintFlat(PictureBook& book, const TileAtlas& tiles, const Rules& rules, const Item& item);

  std::vector<Icon> _icons;
  std::vector<std::string> _missing;
};

}  // namespace Qel::Quarvo
