// Linear fog of the whole scene. Main thread.
#pragma once
#include <optional>

#include "engine/base/Color.h"
#include "engine/base/Vec.h"

namespace Qel::Engine::Fog {

void Set(bool on, Color color, float start, float end);  // distances from the camera in blocks

struct Range {
  float Start, End;
};
std::optional<Range> Current();  // none: there is no fog

// How much of a difference in height counts as distance: 1, or less to keep the land in view from high above.
void SetHeightShare(float share);

// (0, 0, -1/(end - start), end/(end - start)): clearness = clamp(distance * z + w). For PropertyBlock::Fog.
Vec4 Vector(float start, float end);

}  // namespace Qel::Engine::Fog
