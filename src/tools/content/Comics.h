// The pages of the picture story and the cards of the menu, painted from the land and the bodies of the game.
// content/comics.txt explains itself.
#pragma once

namespace Qel::Quarvo {

class AssetFolder;
class Bodies;
class PictureBook;
class TileAtlas;

// Paints all pages. std::runtime_error names the line.
void WriteComics(PictureBook& book, const TileAtlas& tiles, const Bodies& bodies, AssetFolder& assets);

}  // namespace Qel::Quarvo
