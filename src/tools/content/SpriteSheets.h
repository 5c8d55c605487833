// Writes what content/sheets.txt lists: textures, views of the land, and sheets of named
// sprites with their tables.
#pragma once

namespace Qel::Quarvo {

class AssetFolder;
class PictureBook;
class TileAtlas;

void WriteSheets(PictureBook& book, const TileAtlas& tiles, AssetFolder& assets);  // std::runtime_error names the line

}  // namespace Qel::Quarvo
