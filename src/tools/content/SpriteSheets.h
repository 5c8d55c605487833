// Writes what content/sheets.txt lists: textures, and sheets of named sprites with their tables.
#pragma once

namespace Qel::Quarvo {

class AssetFolder;
class PictureBook;

void WriteSheets(PictureBook& book, AssetFolder& assets);  // std::runtime_error names the line

}  // namespace Qel::Quarvo
