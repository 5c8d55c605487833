// Contact sheets of bodies, to be looked at before anybody else sees them in the game.
#pragma once

#include <optional>
#include <string_view>

#include "tools/content/Pixmap.h"

namespace Qel::Quarvo {

class Bodies;
class Palette;

// "bodies": every model from the front, the side and at an angle beside a block, its young, and as an outline 24 pixels
// high. "skins": all outfits of players, also in armour. The name of a model: each of its clips in eight frames, and
// all its looks. Nothing for any other group.
std::optional<Pixmap> BodySheet(const Bodies& bodies, const Palette& colors, std::string_view group);

}  // namespace Qel::Quarvo
