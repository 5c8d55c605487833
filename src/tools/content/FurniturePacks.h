// The furniture packs that the game brings: models drawn as layers of small blocks, their pictures, and their names.
#pragma once

#include <filesystem>

#include "tools/content/Pixmap.h"

namespace Qel::Quarvo {

class AssetTarget;
class PictureBook;
class TileAtlas;

void WriteFurniturePacks(PictureBook& book, const TileAtlas& tiles, AssetTarget& assets);
Pixmap FurnitureSheet(PictureBook& book, const TileAtlas& tiles);  // each model from its four corners

}  // namespace Qel::Quarvo
