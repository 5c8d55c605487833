// Any colour of a marked place can be read: its letters have an outline in the opposite brightness.
#pragma once

#include "engine/base/Color.h"
#include "shell/records/PositionMarker.h"

namespace Qel::Quarvo {

// The place of a death is white until the player chooses a colour. Its record says red, which on screens means wrong.
inline Engine::Color ColorOf(const PositionMarker& marker) {
  constexpr Engine::Color RED{1, 0, 0};
  return marker.MarkerType == PositionMarkerType::Death && marker.Color == RED ? Engine::WHITE : marker.Color;
}

constexpr Engine::Color OutlineOf(Engine::Color c) {
  return c.R * 0.3f + c.G * 0.59f + c.B * 0.11f > 0.35f ? Engine::Color(0.12f, 0.09f, 0.09f) : Engine::Color(1, 1, 1);
}

}  // namespace Qel::Quarvo
