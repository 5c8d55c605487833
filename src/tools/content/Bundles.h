// Writes the asset bundles that content/bundles.txt lists, and the one that lists them.
//
//   bundle skins                                       what follows is packed into a file of that name
//   sounds blocks player                               all clips of these files in content/sounds
//   track Meadow 0 10 12                               a tune of content/music, and the biomes that have it
//   skin boy 0 Milo skin_milo preview_milo oak.1       number, name, texture, picture and colour of the hair
//   look Winter swap grass->snow                       another look of all blocks: its name, and a recipe for each tile
#pragma once

#include <filesystem>

namespace Qel::Quarvo {

class AssetTarget;
class Bodies;
class PictureBook;
class TileAtlas;

// The bundle "entities" gets the looks of all bodies. `sounds`: where soundc has put what it made. `tiles`: those of
// which other looks are made.
void WriteBundles(PictureBook& book, AssetTarget& assets, const std::filesystem::path& sounds,
                  const Bodies* bodies = nullptr,
                  const TileAtlas* tiles = nullptr);  // std::runtime_error names the line

// What each kind of creature cries, beside the bundles: its own cry, or that of the kind which it is like.
void WriteCries(const std::filesystem::path& content, const std::filesystem::path& sounds, AssetTarget& assets);

}  // namespace Qel::Quarvo
