// Outlines of boxes for developers. Main thread.
#pragma once

#include <array>
#include <utility>

#include "engine/gfx/DebugDraw.h"

namespace Qel::Quarvo::DrawHelper {

using Edge = std::pair<Engine::Vec3, Engine::Vec3>;

// `isCenter`: pos is the middle of the box, else its lowest corner.
constexpr std::array<Edge, 12> BoxEdges(Engine::Vec3 pos, Engine::Vec3 size, bool isCenter) {
  if (isCenter) pos -= size * 0.5f;
  auto corner = [&](int x, int y, int z) { return pos + size * Engine::Vec3(x, y, z); };
  std::array<Edge, 12> edges;
  size_t i = 0;
  for (int y : {0, 1}) {
    for (int z : {0, 1}) edges[i++] = {corner(0, y, z), corner(1, y, z)};
    for (int x : {0, 1}) edges[i++] = {corner(x, y, 0), corner(x, y, 1)};
  }
  for (int x : {0, 1})
    for (int z : {0, 1}) edges[i++] = {corner(x, 0, z), corner(x, 1, z)};
  return edges;
}

// For some seconds; 0: in this frame only.
inline void DrawBox(Engine::Vec3 pos, Engine::Color color, bool isCenter, Engine::Vec3 size, int seconds = 0) {
  for (const auto& [from, to] : BoxEdges(pos, size, isCenter)) Engine::DebugDraw::Line(from, to, color, float(seconds));
}
inline void DrawBox(const Engine::Bounds& bounds, Engine::Color color, int seconds = 0) {
  DrawBox(bounds.Center(), color, true, bounds.Size(), seconds);
}

// The cell whose lowest corner is `start`.
inline void DrawVoxel(Engine::Vec3 start, Engine::Color color, int seconds = 0) {
  DrawBox(start, color, false, Engine::Vec3(1), seconds);
}

}  // namespace Qel::Quarvo::DrawHelper
