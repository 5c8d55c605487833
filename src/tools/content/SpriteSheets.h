// Writes what content/sheets.txt lists: textures, materials, views of the land, and sheets of named sprites with their
// tables.
#pragma once

#include <span>
#include <string>
#include <string_view>

namespace Qel::Quarvo {

class AssetFolder;
class AssetTarget;
class PictureBook;
class TileAtlas;
struct Pixmap;

struct SheetSprite {
  std::string Name, Border;  // the border as in the table: left, bottom, right, top
  const Pixmap* Picture;
};
void WriteAtlas(std::string_view path, std::span<const SheetSprite> sprites, AssetTarget& assets);

void WriteSheets(PictureBook& book, const TileAtlas& tiles, AssetFolder& assets);  // std::runtime_error names the line

}  // namespace Qel::Quarvo
