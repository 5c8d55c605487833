// Where somebody has pressed last, for screens that must not lie ready for a second press at the same place. Main
// thread.
#pragma once
#include <optional>

#include "engine/base/Vec.h"

namespace Qel::Engine::Ui {

std::optional<Vec2> LastTap();  // in pixels, by a finger or the mouse; none: keys, a swipe or the wheel came after it

}  // namespace Qel::Engine::Ui
