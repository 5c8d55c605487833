// One finger on the screen, as the game's touch input hears of it. Pixels from the bottom left, seconds of the game's
// clock. `runFrame` takes the time that the gesture lasts and may lengthen it. Main thread.
#pragma once

#include "engine/base/Vec.h"

namespace Qel::Quarvo::PlayTests::Finger {

using RunFrame = void (*)(double& time);

void Hold(Engine::Vec2 position, double time, RunFrame runFrame);
void Drag(Engine::Vec2 start, Engine::Vec2 end, double time, RunFrame runFrame);

}  // namespace Qel::Quarvo::PlayTests::Finger
