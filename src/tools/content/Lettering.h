// Tiny capitals of 3 x 5 pixels: for sheets that somebody looks at, and for stand-ins of missing pictures.
#pragma once

#include <string_view>

#include "tools/content/Pixmap.h"

namespace Qel::Quarvo {

void Write(Pixmap& on, std::string_view text, int x, int y, Engine::Rgba8 color);  // 4 pixels a letter

// A grey plate with the first letters of the name.
Pixmap StandIn(std::string_view name);

}  // namespace Qel::Quarvo
