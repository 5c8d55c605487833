// How a body walks, measured on its clips: so that feet stand still on the ground while the body moves on.
#pragma once

#include "engine/anim/AnimatorGraph.h"
#include "engine/gfx/BodyShape.h"

namespace Qel::Quarvo {

// Blocks that one cycle of "Move" should take the body on; 0 when it has no feet or does not walk.
float MeasureStride(const Engine::AnimatorGraph& graph, const Engine::BodyShape& shape);
// The most that a planted foot slides at that stride, as a share of it.
float MeasureSlide(const Engine::AnimatorGraph& graph, const Engine::BodyShape& shape, float stride);

}  // namespace Qel::Quarvo
