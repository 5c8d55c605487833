// Lines in the world for developers: thin, in one colour, hidden by what stands before them. Main thread.
#pragma once
#include "engine/base/Color.h"
#include "engine/base/Geometry.h"
#include "engine/base/Vec.h"

namespace Qel::Engine::DebugDraw {

void Line(Vec3 from, Vec3 to, Color color, float seconds = 0);  // 0: in this frame only
void Box(const Bounds& bounds, Color color, float seconds = 0);

}  // namespace Qel::Engine::DebugDraw
