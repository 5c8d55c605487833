// Contact sheets: all pictures of a group on one, to be looked at before anybody else sees them in the game.
#pragma once

#include <string_view>

#include "tools/content/Pixmap.h"

namespace Qel::Quarvo {

class ItemIcons;
class PictureBook;

Pixmap ContactSheet(PictureBook& book, std::string_view family);
Pixmap ContactSheet(const ItemIcons& icons, bool isBlocks);

}  // namespace Qel::Quarvo
