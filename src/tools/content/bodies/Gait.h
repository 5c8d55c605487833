// How a body walks, measured on its clips: so that feet stand still on the ground while the body moves on.
#pragma once

#include <string_view>

#include "engine/anim/AnimatorGraph.h"
#include "engine/gfx/BodyShape.h"

namespace Qel::Quarvo {

// Blocks that one cycle of that clip should take the body on; 0 when it has no such clip, no feet, or does not walk.
float MeasureStride(const Engine::AnimatorGraph& graph, const Engine::BodyShape& shape, std::string_view clip);
// The most that a planted foot of "Move" slides at that stride, as a share of it.
float MeasureSlide(const Engine::AnimatorGraph& graph, const Engine::BodyShape& shape, float stride);

}  // namespace Qel::Quarvo
