// What pictures are painted with. The same recipe gives the same pixels on every machine.
#pragma once

#include <string_view>

#include "tools/content/Pixmap.h"

namespace Qel::Quarvo {

class PictureBook;

// The steps of one recipe, parted by "|", on what `canvas` holds. The name seeds its chance. std::runtime_error when it
// makes no sense.
Pixmap Paint(PictureBook& book, std::string_view name, std::string_view recipe,
             Pixmap canvas = Pixmap(Pixmap::CELL, Pixmap::CELL));

}  // namespace Qel::Quarvo
