// What the game asks for and content/ does not have, one line for each.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace Qel::Quarvo {

class ItemIcons;
class PictureBook;
class TileAtlas;

namespace Checks {

using Problems = std::vector<std::string>;

// After everything has been painted: pictures that are missing, look the same or are shown nowhere.
Problems OfPictures(const PictureBook& book, const TileAtlas& tiles, const ItemIcons& icons);

// Colours that no ramp of the palette holds.
Problems OfColors(const PictureBook& book, const ItemIcons& icons);

// Faces of whole blocks that have no picture, seams where two blocks meet, and declared frames that have none.
Problems OfWholeBlocks(PictureBook& book, const TileAtlas& tiles);

// Ids of screens without an English text, and items without a name.
Problems OfTexts(const std::filesystem::path& texts);

// Assets that the program or a screen names, but that are not there.
Problems OfNames(const std::filesystem::path& source, const std::filesystem::path& content,
                 const std::filesystem::path& assets);

// Colours and measures that stand in the template of a screen, where a change of the styles does not reach them.
Problems OfScreens(const PictureBook& book);

// Bundles without which the game waits for ever, and skins that it could not find or fall back on.
Problems OfSounds(const std::filesystem::path& assets);  // every type of sound has its clips, every biome its tune
Problems OfBundles(const std::filesystem::path& assets);

}  // namespace Checks
}  // namespace Qel::Quarvo
